/*
 * Asks the proxy's access points for edge servers and returns their addresses. Each attempt posts
 * the join's details, unpacks the JSON text nested in the reply and turns a refusal into an error,
 * which is what sets off the next try. Failed attempts are reported one by one from the retry
 * check, the winning answer once after the race.
 */
import { PacketUri } from '../../../../wire/rtc';
import { WorkerCode, WorkerService } from '../../../../wire/rtc-workers';
import type { JoinInfo } from '../../../foundation';
import { ErrorCode, OrvanaRTCError } from '../../../foundation/errors';
import { reporter } from '../../../foundation/reporting/event-reporter';
import { logger } from '../../../foundation/reporting/logger';
import { type Cancellable, runWithRetry } from '../../../foundation/retry';
import { VERSION } from '../../../foundation/version';
import { toEdgeAddress } from '../edge-address';
import { askAccessPoint } from '../request';
import { isAborted, type ProxySearch, raceAccessPoints, reportable } from './step';

interface Reply {
  /** JSON of an `Allocation`. */
  json_body?: string;
}
interface Allocation {
  code?: number;
  reason?: string;
  servers?: { address?: string; tcp?: number }[];
}
interface Found {
  url: string;
  reply: Reply;
  servers: NonNullable<Allocation['servers']>;
}

/**
 * ts is in whole seconds here, while the other requests of the proxy search send milliseconds. The
 * command travels as JSON text inside the outer body, just as the answer comes back in json_body.
 */
function requestBody({ sid, appId, token, uid, cname }: JoinInfo) {
  const ts = Math.floor(Date.now() / 1000);
  const who = { sid, appId, token, uid, cname };
  const request = { command: 'convergeAllocateEdge', ...who, ts, version: VERSION, seq: 0, requestId: 1 };
  return { service_name: WorkerService.proxy, json_body: JSON.stringify(request) };
}

/**
 * Does not throw: text that is no JSON and the JSON value null both become an empty object, which
 * serversOf then refuses for its missing code.
 */
function allocationOf(text: string): Allocation {
  try {
    return (JSON.parse(text) as Allocation | null) ?? {};
  } catch {
    return {};
  }
}

/**
 * Only a missing server list is refused; an empty one passes. Code 200 with servers [] therefore
 * ends the tries and leaves the empty list to the caller, while code 503 throws and may be tried
 * again.
 */
function serversOf(reply: Reply, tag: string): Found['servers'] {
  const refuse = (why: string): never => {
    logger.debug(`${tag} Get proxy server failed: ${why}`);
    throw new OrvanaRTCError(ErrorCode.UNEXPECTED_RESPONSE, reportable(reply));
  };
  if (!reply.json_body) return refuse('no json_body');
  const { code, reason, servers } = allocationOf(reply.json_body);
  if (code !== WorkerCode.ok || !servers) return refuse(`response code [${code}], reason [${reason}]`);
  logger.debug(`${tag} App return server length`, servers.length);
  return servers;
}

function ask(url: string, { joinInfo, cancelToken, retryConfig }: ProxySearch): Cancellable<Found> {
  const lts = Date.now();
  const request = { url, uri: PacketUri.edgeAllocation, data: requestBody(joinInfo), cancelToken };
  const attempt = async () => {
    const reply = await askAccessPoint<Reply>(request);
    return { url, reply, servers: serversOf(reply, `[${joinInfo.clientId}]`) };
  };
  // An abort is neither reported nor retried. For other failures lts is the time at which this
  // access point was first turned to, not that of the failed attempt. A refusal from serversOf
  // carries the reply as its message, already passed through reportable.
  const mayRetry = (error: unknown) => {
    if (isAborted(error)) return false;
    const { code: ec, message: response } = error as OrvanaRTCError;
    const failure = { lts, succ: false, APAddr: url, workerManagerList: null, ec, response };
    reporter.requestProxyAppCenter(joinInfo.sid, failure);
    return true;
  };
  return runWithRetry(attempt, undefined, mayRetry, retryConfig);
}

/** The edge servers of the older modes: worker managers, or in mode "443only" the media relays. */
export async function askAppCenter(search: ProxySearch): Promise<string[]> {
  const lts = Date.now();
  const { url, reply, servers } = await raceAccessPoints(search, (each) => ask(each, search));
  const addresses = servers.map(toEdgeAddress);
  const { sid, cloudProxyServer } = search.joinInfo;
  const found = { APAddr: url, workerManagerList: JSON.stringify(addresses), response: reportable(reply) };
  if (cloudProxyServer !== '443only')
    reporter.requestProxyAppCenter(sid, { lts, succ: true, ec: null, ...found });
  return addresses;
}
