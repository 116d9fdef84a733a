/**
 * The sockets of the workers beside a call: live streaming, and the relay into other channels. The
 * first frame is a `Greeting`, answered with a code alone; then come requests, their answers, and
 * reports that nobody asked for.
 */

/** What an edge allocation is asked for. */
export const WorkerService = {
  raw: 'raw_streaming',
  transcode: 'mix_streaming',
  inject: 'inject_streaming',
  relay: 'tele_channel',
  proxy: 'webrtc_proxy',
} as const;

/** Codes of answers. */
export const WorkerCode = {
  ok: 200,
  malformed: 400,
  notAuthorized: 401,
  notFound: 404,
  conflict: 409,
  noTranscoding: 415,
  failed: 500,
  notOffered: 501,
} as const;

export interface Greeting {
  command: 'authorize';
  workerToken: string;
  appId: string;
  cname: string;
  uid: string;
  sid: string;
}

export interface WorkerAnswer {
  requestId: number;
  code: number;
  reason?: string;
  /** Of the relay: `command` names the step. */
  serverResponse?: { command?: string; [field: string]: unknown };
}

export interface WorkerReport {
  /** Only of live streaming. */
  event?: 'publish' | 'inject';
  code?: number;
  reason?: string;
  uid?: number | string;
  /** Live streaming names the task's `url`, the relay the status as `command`. */
  serverStatus?: { url?: string; command?: string };
}

/** Reports of the relay. `ended` has a `RelayFailure` as its reason. */
export const RelayStatus = {
  stopped: 'Normal Quit',
  source: 'SetSourceChannelStatus',
  destinations: 'SetDestChannelStatus',
  ended: 'RelayEnded',
} as const;

export type RelayFailure =
  | 'SRC_TOKEN_EXPIRED'
  | 'DEST_TOKEN_EXPIRED'
  | 'SRC_CHANNEL_LOST'
  | 'DEST_CHANNEL_LOST';

/** `flag` of a request for the proxy's media relays: plain ones, or those that speak TLS. */
export const ProxyFlag = { plain: 2 ** 20, secure: 2 ** 22 } as const;
