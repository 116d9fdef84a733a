/*
 * Finds a media gateway by asking access points over HTTP. `chooseServer` runs a primary and a
 * delayed backup race over hosts; each host gets a `GatewayRequest`, whose `ask`, `isUnfit` and
 * `mayRetry` are driven by `runWithRetry`. Failures travel as `OrvanaRTCError`, whose `data.retry`
 * decides whether a refusing host is asked again. The first gateway found ends both races, and
 * whatever is still running is cancelled.
 */
import { type ChooseServerReply, getApErrorInfo, PacketUri } from '../../../wire/rtc';
import type { JoinInfo } from '../../foundation';
import { ErrorCode, OrvanaRTCError } from '../../foundation/errors';
import type { CancelToken } from '../../foundation/http';
import { SdkParameters } from '../../foundation/parameters';
import { reporter } from '../../foundation/reporting/event-reporter';
import { logger } from '../../foundation/reporting/logger';
import {
  type Cancellable,
  firstFulfilled,
  fragmentedRace,
  type RetryConfig,
  runWithRetry,
} from '../../foundation/retry';
import { sleep } from '../../foundation/timing';
import { getAreaCodeString } from './areas';
import { gatewayAddresses } from './edge-address';
import { accessPointUrl, askAccessPoint, firstHosts, withAction } from './request';

/** Ms that the first access points have for themselves before the backup ones are asked. */
const BACKUP_DELAY = 1000;

/** Keys of the reply's `detail`. */
const Detail = { answeringIp: '1', vendor: '8', chooseServerIp: '502' } as const;

export interface GatewayInfo {
  /** "host:port" of each gateway. */
  gatewayAddrs: string[];
  uid: number;
  cid: number;
  vid?: string;
  uni_lbs_ip?: string;
  /** The whole answer: the gateway wants it back. */
  res: ChooseServerReply;
  csIp?: string;
}

export interface AccessPointEntry {
  url: string;
  areaCode: string;
}

/**
 * Needs `gateway_ip`: `uni_lbs_ip` alone yields nothing.
 */
function multiIpDetail({ multiIP }: JoinInfo): string | undefined {
  if (!multiIP?.gateway_ip) return undefined;
  return JSON.stringify({ vocs_ip: [multiIP.uni_lbs_ip], vos_ip: [multiIP.gateway_ip] });
}

/**
 * Built anew for each try, so `ts` is the time of that try. A join without a uid sends 0, and the
 * uid to go on with is the one in the reply.
 */
const requestBody = (joinInfo: JoinInfo, areaCode: string) => ({
  opid: 133,
  flag: 4096,
  ts: Date.now(),
  key: joinInfo.token,
  cname: joinInfo.cname,
  sid: joinInfo.sid,
  detail: { '6': joinInfo.stringUid, '11': areaCode, '5': multiIpDetail(joinInfo) },
  uid: joinInfo.uid || 0,
});

/** An application may name gateways of its own; they take the ticket of the first one found. */
function withConfiguredGateways(reply: ChooseServerReply): ChooseServerReply {
  // Replaces the addresses found but keeps their ticket: with two gateways configured and a first
  // ticket "t", both carry "t". The reply itself is not changed, and a missing list becomes an
  // empty one.
  const configured = SdkParameters.GATEWAY_ADDRESS;
  const addresses = reply.addresses ?? [];
  if (!configured?.length) return { ...reply, addresses };
  logger.debug('gateway addresses are configured:', configured);
  const ticket = addresses[0]?.ticket;
  return { ...reply, addresses: configured.map(({ ip, port }) => ({ ip, port, ticket })) };
}

function gatewayInfoOf(reply: ChooseServerReply, url: string): GatewayInfo {
  const csIp = reply.detail?.[Detail.chooseServerIp];
  // Tested before configured gateways are put in, since those need the ticket of a found one. A
  // reply with another code passes through, for `isUnfit` to refuse.
  if (reply.code === 0 && reply.addresses?.length === 0)
    throw new OrvanaRTCError(ErrorCode.VOID_GATEWAY_ADDRESS, '', { retry: true, csIp });
  const res = withConfiguredGateways(reply);
  return {
    gatewayAddrs: gatewayAddresses(res.addresses, url),
    uid: res.uid,
    cid: res.cid,
    vid: res.detail?.[Detail.vendor],
    uni_lbs_ip: res.detail?.[Detail.answeringIp],
    res,
    csIp,
  };
}

/**
 * Errors that carry their own verdict in `data.retry`. Other codes count as network errors.
 */
const REFUSALS: ErrorCode[] = [ErrorCode.CAN_NOT_GET_GATEWAY_SERVER, ErrorCode.VOID_GATEWAY_ADDRESS];

/** One access point that is asked for a gateway. */
class GatewayRequest {
  /**
   * Taken once per access point, so reports of later tries still carry the time at which the first
   * began.
   */
  private readonly lts = Date.now();

  constructor(
    private readonly entry: AccessPointEntry,
    private readonly joinInfo: JoinInfo,
    private readonly cancelToken: CancelToken,
  ) {}

  /**
   * An arrow function in a field, like the next two, because `runWithRetry` receives it detached
   * and `this` must stay bound.
   */
  readonly ask = async (): Promise<GatewayInfo> => {
    const { url, areaCode } = this.entry;
    const reply = await askAccessPoint<ChooseServerReply>({
      url: withAction(url, 'wrtc_gateway'),
      uri: PacketUri.chooseServer,
      data: requestBody(this.joinInfo, areaCode),
      cancelToken: this.cancelToken,
    });
    return gatewayInfoOf(reply, url);
  };

  /** Throws on a refusal, so that `mayRetry` judges it. */
  readonly isUnfit = ({ res, gatewayAddrs, uid, cid, csIp }: GatewayInfo): false => {
    if (res.code !== 0) {
      const { desc, retry } = getApErrorInfo(res.code);
      throw new OrvanaRTCError(ErrorCode.CAN_NOT_GET_GATEWAY_SERVER, desc, { retry, csIp });
    }
    // Reached only with code 0, so success is reported once the reply is accepted; `false` then
    // tells the retry loop to keep it.
    this.report({ succ: true, ec: null, serverList: gatewayAddrs, uid: String(uid), cid: String(cid), csIp });
    return false;
  };

  readonly mayRetry = (error: unknown): boolean => {
    const { code, message, data } = error as OrvanaRTCError;
    // Comes first, so a cancelled search is neither reported as a failure nor tried again.
    if (code === ErrorCode.OPERATION_ABORTED) return false;
    const tag = `[${this.joinInfo.clientId}]`;
    const isRefusal = REFUSALS.includes(code);
    // A refusal's code says little, so its message is reported; for other errors the code is.
    this.report({ succ: false, ec: isRefusal ? message : code, serverList: null, csIp: data?.csIp });
    if (!isRefusal) {
      logger.warning(`${tag} Choose server network error, retry`, error);
      return true;
    }
    // A refusal without a verdict is final.
    const retry = data?.retry === true;
    logger.warning(`${tag} Choose server ${this.entry.url} failed, message: ${message}, retry: ${retry}`);
    return retry;
  };

  private report(outcome: Omit<Parameters<typeof reporter.joinChooseServer>[1], 'lts' | 'csAddr'>): void {
    const { lts, entry, joinInfo } = this;
    reporter.joinChooseServer(joinInfo.sid, { lts, csAddr: entry.url, ...outcome });
  }
}

/** Asks one access point, again and again, as long as that may help. */
export function requestGatewayAddress(
  entry: AccessPointEntry,
  joinInfo: JoinInfo,
  cancelToken: CancelToken,
  retryConfig: Partial<RetryConfig>,
): Cancellable<GatewayInfo> {
  const request = new GatewayRequest(entry, joinInfo, cancelToken);
  return runWithRetry(request.ask, request.isUnfit, request.mayRetry, retryConfig);
}

/**
 * Finds a gateway: the access points race, and a second later the backup ones join in. Rejects
 * with the errors of both races when neither finds any.
 */
export async function chooseServer(
  joinInfo: JoinInfo,
  cancelToken: CancelToken,
  retryConfig: Partial<RetryConfig>,
): Promise<{ gatewayInfo: GatewayInfo }> {
  // Shared by both races, so that the end of the search reaches the requests of each.
  const started: Cancellable<GatewayInfo>[] = [];
  let isOver = false;
  const race = (hosts: string[], name: string): Promise<GatewayInfo> => {
    // Read when the race starts, so the backup race uses the areas in force a second later.
    const areaCode = getAreaCodeString();
    return fragmentedRace({
      fragementLength: SdkParameters.FRAGEMENT_LENGTH,
      referenceList: hosts.map((host) => ({ url: accessPointUrl(host, joinInfo), areaCode })),
      asyncMapHandler(entry) {
        // A host whose turn comes after the end fails here, before any request is made.
        if (isOver) throw new OrvanaRTCError(ErrorCode.OPERATION_ABORTED);
        logger.debug(`[${joinInfo.clientId}] Connect to ${name}:`, entry.url);
        const request = requestGatewayAddress(entry, joinInfo, cancelToken, retryConfig);
        started.push(request);
        return request;
      },
      // One error stands for the whole race. An empty host list has none, so one is made.
      allFailedhandler([first]) {
        throw first ?? new OrvanaRTCError(ErrorCode.CAN_NOT_GET_GATEWAY_SERVER, `no ${name}`);
      },
    });
  };

  let found: GatewayInfo | undefined;
  // Remembers the result for the backup branch, which looks at it when its delay is over.
  const primary = race(firstHosts(SdkParameters.WEBCS_DOMAIN), 'choose_server').then(
    (info) => (found = info),
  );
  // An answer after 300 ms is simply passed on at 1000, without asking a backup host. A primary
  // race that fails early does not shorten the wait.
  const backup = sleep(BACKUP_DELAY).then(
    () => found ?? race(SdkParameters.WEBCS_DOMAIN_BACKUP_LIST, 'backup choose_server'),
  );
  try {
    // The `await` matters: without it `finally` would run at once and cancel the requests just
    // started.
    return { gatewayInfo: await firstFulfilled([primary, backup]) };
  } finally {
    // The losers would go on asking for ever, and their hosts that still wait for a turn too.
    isOver = true;
    // The winner is in the list too, but its result is already settled.
    for (const request of started) request.cancel();
  }
}
