/*
 * Gets the media relays straight from the access points, with no worker manager in between. In
 * ask, isUnfit turns a reply with a code other than 0 into an error, and mayRetry decides from
 * that error whether to go on; each reports the outcome it sees. The list of the winning reply
 * becomes a CloudProxyResult, and an empty list ends the search.
 */
import { getApErrorInfo, PacketUri } from '../../../../wire/rtc';
import { ProxyFlag } from '../../../../wire/rtc-workers';
import type { JoinInfo } from '../../../foundation';
import { ErrorCode, OrvanaRTCError } from '../../../foundation/errors';
import { reporter } from '../../../foundation/reporting/event-reporter';
import { logger } from '../../../foundation/reporting/logger';
import { type Cancellable, runWithRetry } from '../../../foundation/retry';
import { getAreaCodeString } from '../areas';
import { askAccessPoint } from '../request';
import {
  type CloudProxyResult,
  giveUpEmpty,
  isAborted,
  type ProxySearch,
  raceAccessPoints,
  TLS_PORT,
} from './step';

interface Reply {
  code: number;
  addresses?: { ip: string; port?: number }[];
}

const requestBody = (
  { cloudProxyServer, token, cname, sid, stringUid, uid }: JoinInfo,
  areaCode: string,
) => ({
  opid: 133,
  flag: cloudProxyServer === 'proxy5' ? ProxyFlag.secure : ProxyFlag.plain,
  ts: Date.now(),
  key: token,
  cname,
  sid,
  detail: { '6': stringUid, '11': areaCode },
  uid: uid || 0,
});

function ask(url: string, { joinInfo, cancelToken, retryConfig }: ProxySearch): Cancellable<Reply> {
  const about = { lts: Date.now(), apServerAddr: url, eventType: joinInfo.cloudProxyServer };
  const data = requestBody(joinInfo, getAreaCodeString());
  // "sucess" is spelt as the report service spells it.
  const report = (errorCode: string | null, turnServerAddrList: string | null) =>
    reporter.joinWebProxyAP(joinInfo.sid, {
      ...about,
      sucess: errorCode ? 0 : 1,
      turnServerAddrList,
      errorCode,
    });
  // Accepts code 0 even with an empty address list, which askProxyAccessPoints then turns into a
  // failure without another try. For other codes it throws instead of returning true, so that the
  // retry flag belonging to the code reaches mayRetry in the error's data.
  const isUnfit = ({ code, addresses }: Reply) => {
    const { desc, retry } = getApErrorInfo(code);
    if (code !== 0) throw new OrvanaRTCError(ErrorCode.CAN_NOT_GET_GATEWAY_SERVER, desc, { retry });
    report(null, (addresses ?? []).map(({ ip }) => ip).join(','));
    return false;
  };
  // An abort stops at once and unreported. The error thrown by isUnfit is retried only if its data
  // says retry: true, and errors with other codes, such as a failed request, are retried.
  const mayRetry = (error: unknown) => {
    if (isAborted(error)) return false;
    const { code, message, data } = error as OrvanaRTCError;
    report(code, null);
    if (code !== ErrorCode.CAN_NOT_GET_GATEWAY_SERVER) return true;
    const retry = data?.retry === true;
    logger.warning(
      `[${joinInfo.clientId}] proxy ap server ${url} failed, message: ${message}, retry: ${retry}`,
    );
    return retry;
  };
  const request = { url, uri: PacketUri.chooseServer, data, cancelToken };
  return runWithRetry(() => askAccessPoint<Reply>(request), isUnfit, mayRetry, retryConfig);
}

/** The access points of the newer modes name the media relays themselves. */
export async function askProxyAccessPoints(search: ProxySearch): Promise<CloudProxyResult> {
  const { addresses } = await raceAccessPoints(search, (url) => ask(url, search));
  if (!addresses?.[0]) return giveUpEmpty(search);
  // The result has room for one set of ports, so the first relay's port stands for them all. Port
  // 7 gives TCP 7 and UDP 7; without a port TCP becomes 443, while UDP stays undefined and is
  // filled in from the default relay by relayOf.
  const { port } = addresses[0];
  return {
    addresses: addresses.map(({ ip }) => ip),
    serverResponse: { tcpport: port || TLS_PORT, udpport: port },
  };
}
