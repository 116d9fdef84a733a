/*
 * Finds the worker manager that will serve a join in mode "normal". The edge addresses are asked
 * side by side, each with its own retries, and a reply counts only if it carries a serverResponse.
 * The first such reply supplies the ports and credentials for the relay, and the requests still
 * running are cancelled.
 */
import { httpBase } from '../../../../wire/scheme';
import type { JoinInfo } from '../../../foundation';
import { ErrorCode, OrvanaRTCError } from '../../../foundation/errors';
import { postJson } from '../../../foundation/http';
import { reporter } from '../../../foundation/reporting/event-reporter';
import { firstFulfilled, runWithRetry } from '../../../foundation/retry';
import { type CloudProxyResult, giveUp, isAborted, type ProxySearch, reportable } from './step';

const MANAGER_PORT = 4000;
/** The worker managers know this client by that version. */
const KNOWN_VERSION = '2.3.1';

type Reply = Partial<Pick<CloudProxyResult, 'serverResponse'>>;

/** A server that was named by a host name brings its own port. */
function urlOf(address: string): string {
  // A full URL is used as it is, without the path added below. Otherwise a.example gets port 4000
  // and a.example:5000 keeps its own, both followed by /v2/machine.
  if (/^https?:\/\//.test(address)) return address;
  return `${httpBase(/:\d+$/.test(address) ? address : `${address}:${MANAGER_PORT}`)}/v2/machine`;
}

/**
 * A uid that is missing or 0 goes out as an empty string, others as decimal text.
 */
function requestBody({ appId, cname, uid: number, sid }: JoinInfo) {
  const uid = number ? String(number) : '';
  return {
    command: 'request',
    gatewayType: 'http',
    appId,
    cname,
    uid,
    sdkVersion: KNOWN_VERSION,
    sid,
    seq: 1,
    ts: Date.now(),
    requestId: 3,
    clientRequest: { appId, cname, uid, sid },
  };
}

function ask(address: string, { joinInfo, cancelToken, retryConfig }: ProxySearch) {
  const lts = Date.now();
  const data = requestBody(joinInfo);
  const attempt = async () => {
    const reply = await postJson<Reply | null>(urlOf(address), { data, cancelToken });
    // A null reply or one without serverResponse is made an error, so that it passes through
    // mayRetry like a failed request.
    if (reply?.serverResponse) return { address, reply, serverResponse: reply.serverResponse };
    const text = 'requeet worker manager server failed: serverResponse is undefined';
    throw new OrvanaRTCError(ErrorCode.UNEXPECTED_RESPONSE, text);
  };
  // Except for an abort, each failed attempt is reported by itself, so one address can leave
  // several failures before its success.
  const mayRetry = (error: unknown) => {
    if (isAborted(error)) return false;
    const { code: ec, message: response } = error as OrvanaRTCError;
    const failure = { lts, succ: false, workerManagerAddr: address, ec, response };
    reporter.requestProxyWorkerManager(joinInfo.sid, failure);
    return true;
  };
  return runWithRetry(attempt, undefined, mayRetry, retryConfig);
}

/** The first one to answer is both the proxy and the media relay. */
export async function askWorkerManagers(search: ProxySearch, addresses: string[]): Promise<CloudProxyResult> {
  const lts = Date.now();
  // With an empty address list no request goes out, and the search ends in giveUp.
  const requests = addresses.map((address) => ask(address, search));
  // The cancelling sits in finally so that it happens whether or not a manager answered; without
  // it the losers would go on with their retries.
  const { address, reply, serverResponse } = await firstFulfilled(requests)
    .catch(() => giveUp(search, 'can not get worker manager after trying several times'))
    .finally(() => requests.forEach((request) => request.cancel()));
  // The report gets the reply without username and password, while the caller receives
  // serverResponse with both.
  const success = { lts, succ: true, workerManagerAddr: address, ec: null, response: reportable(reply) };
  reporter.requestProxyWorkerManager(search.joinInfo.sid, success);
  return { addresses: [address], serverResponse };
}
