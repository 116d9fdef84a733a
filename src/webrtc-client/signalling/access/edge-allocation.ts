/*
 * Asks access points for edge workers, either for live streaming or for relaying media into other
 * channels. An answer has two layers: an outer code and, as JSON text inside, the code and servers
 * of the allocation; `readAllocation` unpacks both and turns the servers into websocket URLs. Live
 * streaming goes through the access points one by one and reports how each attempt went, while the
 * relay asks them in parallel and keeps the first success. In both, `mayRetry` decides from the
 * error whether another attempt makes sense.
 */
import { PacketUri } from '../../../wire/rtc';
import { WorkerService } from '../../../wire/rtc-workers';
import { wsBase } from '../../../wire/scheme';
import type { JoinInfo } from '../../foundation';
import { ErrorCode, type ErrorData, OrvanaRTCError } from '../../foundation/errors';
import type { CancelToken } from '../../foundation/http';
import { SdkParameters } from '../../foundation/parameters';
import { reporter } from '../../foundation/reporting/event-reporter';
import { firstFulfilled, type RetryConfig, runWithRetry } from '../../foundation/retry';
import { VERSION } from '../../foundation/version';
import { certifiedHost } from './edge-address';
import { accessPointUrl, type AccessRequest, askAccessPoint, firstHosts } from './request';

const ALLOCATED = 200;

/** Edge workers for a task beside the call. */
export interface WorkerAllocation {
  /** Websocket URLs. */
  addressList: string[];
  /** The workers expect it. */
  workerToken: string;
  vid: number | string;
  /** Ms; only of live streaming. */
  responseTime?: number;
}

interface AllocationReply {
  code: number;
  /** JSON of an `Allocation`. */
  json_body: string;
}
interface Allocation {
  code: number;
  reason?: string;
  servers?: { address: string; wss: number }[];
  workerToken: string;
  vid: number | string;
}

/** Both kinds of allocation number their requests, each from 1. */
const lastSequence = { liveStreaming: 1, crossChannel: 0 };

/**
 * Typed `never`, so that returning its result adds nothing to the type a caller returns.
 */
const refuse = (message: string, data?: ErrorData): never =>
  new OrvanaRTCError(ErrorCode.UNEXPECTED_RESPONSE, message, data).throw();

/** `responseTime`: only of live streaming, whose reports tell it. */
function readAllocation(reply: AllocationReply, task: string, responseTime?: number) {
  const time = responseTime === undefined ? undefined : { responseTime };
  // A failure in the outer layer is marked for retry. The refusals further down lack that mark, so
  // `mayRetry` ends the attempts there.
  if (reply.code !== 0) return refuse(`${task} ap error, code${reply.code}`, { retry: true, ...time });
  const { code, reason, servers = [], workerToken, vid } = JSON.parse(reply.json_body) as Allocation;
  const details = time && { code, ...time };
  if (code !== ALLOCATED)
    return refuse(`${task} app center error, code: ${code}, reason: ${reason}`, details);
  if (!servers.length) return refuse(`${task} app center empty server`, details);
  const addressList = servers.map(({ address, wss }) => `${wsBase(certifiedHost(address))}:${wss}`);
  return { addressList, workerToken, vid };
}

const allocationUrls = (joinInfo: JoinInfo): string[] =>
  firstHosts(SdkParameters.UAP_AP).map((host) => accessPointUrl(host, joinInfo, 'uap'));

/**
 * An abort is final. An unexpected response is tried again only with the `retry` mark; other
 * errors, such as the SyntaxError of a malformed `json_body`, are tried again.
 */
function mayRetry(error: unknown): boolean {
  const { code, data } = error as OrvanaRTCError;
  if (code === ErrorCode.OPERATION_ABORTED) return false;
  return code !== ErrorCode.UNEXPECTED_RESPONSE || data?.retry === true;
}

function liveStreamingBody(serviceName: string, { sid, appId, cname }: JoinInfo) {
  // Raised before use, so the first request is number 2; the relay's counter starts one lower and
  // gives 1.
  const sequence = ++lastSequence.liveStreaming;
  const request = {
    sid,
    command: 'convergeAllocateEdge',
    // The service knows this client by that number, whoever asks.
    uid: '666',
    appId,
    ts: Math.floor(Date.now() / 1000),
    seq: sequence,
    requestId: sequence,
    version: VERSION,
    cname,
  };
  return { service_name: serviceName, json_body: JSON.stringify(request) };
}

async function askForWorkers(
  serviceName: string,
  request: AccessRequest,
): Promise<Required<WorkerAllocation>> {
  const sent = Date.now();
  const reply = await askAccessPoint<AllocationReply>(request);
  const responseTime = Date.now() - sent;
  const allocation = readAllocation(reply, 'live streaming', responseTime);
  // The parameter may hold one address or a list; empty entries are dropped. What remains replaces
  // the allocated addresses and gets no query, while the token and `vid` still come from the
  // allocation.
  const configured = [SdkParameters.LIVE_STREAMING_ADDRESS].flat().filter(Boolean);
  const query = `?serviceName=${encodeURIComponent(serviceName)}`;
  const addressList = configured.length
    ? configured
    : allocation.addressList.map((address) => address + query);
  return { ...allocation, addressList, responseTime };
}

/** Workers for live streaming. Each retry goes to the next access point. */
export function requestEdgeAllocation(
  serviceName: string,
  joinInfo: JoinInfo,
  cancelToken: CancelToken,
  retryConfig: Partial<RetryConfig>,
): Promise<WorkerAllocation> {
  const urls = allocationUrls(joinInfo);
  // Wraps around: with two URLs, attempts 0, 1 and 2 go to the first, the second and the first
  // again.
  const urlOf = (attempt: number): string => urls[attempt % urls.length] ?? '';
  const request = {
    uri: PacketUri.edgeAllocation,
    data: liveStreamingBody(serviceName, joinInfo),
    cancelToken,
  };
  const report = (attempt: number, success: boolean, sc: number, fields: object) =>
    reporter.apworkerEvent(joinInfo.sid, { success, sc, serviceName, serverIp: urlOf(attempt), ...fields });

  // Picks the URL of each call. It has to keep step with the `attempt` of the callbacks below, or
  // a report would name another server than the one asked.
  let next = 0;
  return runWithRetry(
    () => askForWorkers(serviceName, { ...request, url: urlOf(next++) }),
    ({ addressList, responseTime }, attempt) => {
      const responseDetail = JSON.stringify(addressList);
      report(attempt, true, ALLOCATED, { responseDetail, firstSuccess: attempt === 0, responseTime });
      return false;
    },
    (error, attempt) => {
      const { data } = error as OrvanaRTCError;
      report(attempt, false, data?.code ?? ALLOCATED, { responseTime: data?.responseTime });
      return mayRetry(error);
    },
    retryConfig,
  );
}

function relayBody({ sid, appId, token, cname, uid }: JoinInfo) {
  const sequence = ++lastSequence.crossChannel;
  const request = {
    command: 'convergeAllocateEdge',
    sid,
    appId,
    token,
    ts: Date.now(),
    version: VERSION,
    cname,
    uid: String(uid),
    requestId: sequence,
    seq: sequence,
  };
  return { service_name: WorkerService.relay, json_body: JSON.stringify(request) };
}

/** Workers that relay media into other channels. All access points are asked at once. */
export async function requestCrossChannelEdge(
  joinInfo: JoinInfo,
  cancelToken: CancelToken,
  retryConfig: Partial<RetryConfig>,
): Promise<WorkerAllocation> {
  // Every URL gets its own body, hence its own sequence number, and its own series of retries.
  const requests = allocationUrls(joinInfo).map((url) => {
    const request = { url, uri: PacketUri.edgeAllocation, data: relayBody(joinInfo), cancelToken };
    const ask = async () => readAllocation(await askAccessPoint(request), 'cross channel');
    return runWithRetry(ask, undefined, mayRetry, retryConfig);
  });
  try {
    // The `await` matters: without it `finally` would run at once and cancel requests that are
    // still under way.
    return await firstFulfilled(requests);
  } catch (errors) {
    // The rejection is a list of errors; the caller gets the first one alone.
    throw (errors as unknown[])[0];
  } finally {
    // Once one has won, the others are of no use and could go on retrying.
    for (const request of requests) request.cancel();
  }
}
