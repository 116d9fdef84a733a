import {
  checkValidChannelName,
  checkValidString,
  checkValidUid,
  DEFAULT_RETRY_CONFIG,
  ErrorCode,
  errorText,
  logger,
  OrvanaRTCError,
  type JoinInfo,
  type Uid,
} from '../foundation';
import { reporter } from '../foundation/reporting/event-reporter';
import {
  chooseServer,
  configDistribute,
  UPDATE_BITRATE_LIMIT,
  getUserAccount,
  type BitrateLimit,
  type GatewayInfo,
} from '../signalling/access';
import { wrapSecret } from './encryption';
import { onDemand } from './on-demand';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import { reported } from './reported';
import { newSessionId, startSession } from './session';

/** Ms after which a join that still goes on is reported, and how the report counts it. */
const SLOW_JOIN = 5000;
const SLOW_JOIN_SECONDS = 5;
/** Ms; the log of a join follows when the call itself needs the line no more. */
const LOG_UPLOAD_DELAY = 5000;
const MAX_TOKEN_LENGTH = 2047;

export interface JoinRequest {
  appid: string;
  channel: string;
  token: string | null;
  uid?: Uid | null;
  optionalInfo?: string;
}

function checkRequest({ appid, channel, token, uid, optionalInfo }: JoinRequest): void {
  if (!token && token !== null) {
    const advice = 'If you don not use token, set it to null';
    throw new OrvanaRTCError(ErrorCode.INVALID_PARAMS, `Invalid token: ${token}. ${advice}`);
  }
  if (token) checkValidString(token, 'token', 1, MAX_TOKEN_LENGTH);
  if (appid) checkValidString(appid, 'appid', 1, MAX_TOKEN_LENGTH);
  checkValidChannelName(channel);
  if (uid) checkValidUid(uid);
  if (optionalInfo) checkValidString(optionalInfo, 'optionalInfo', 1, MAX_TOKEN_LENGTH);
}

export const joinChannel = (client: OrvanaRTCClient, request: JoinRequest): Promise<number> =>
  reported(client, 'JOIN', [request.appid, request.channel, null, request.uid], async () => {
    checkRequest(request);
    logger.info(`[${client._clientId}] start join channel ${request.channel}`);
    await waitForLeave(client);
    if (client.connectionState !== 'DISCONNECTED') {
      const text = `[${client._clientId}] Client already in connecting/connected state`;
      throw new OrvanaRTCError(ErrorCode.INVALID_OPERATION, text);
    }
    const { signal } = client._requestCancelSource;
    const sid = (client._sessionId ??= newSessionId());
    client._gateway.state = 'CONNECTING';
    const timer = setTimeout(() => reporter.joinChannelTimeout(sid, SLOW_JOIN_SECONDS), SLOW_JOIN);
    try {
      const uid = await Promise.race([enter(client, request, sid, signal), leaving(signal)]);
      onJoined(client, request, uid);
      return uid;
    } catch (failure) {
      throw rollBack(client, failure, signal);
    } finally {
      clearTimeout(timer);
    }
  });

async function waitForLeave({ _leaveMutex, _clientId }: OrvanaRTCClient): Promise<void> {
  if (!_leaveMutex.isLocked) return;
  logger.debug(`[${_clientId}] join: waiting leave operation`);
  const unlock = await _leaveMutex.lock();
  unlock();
  logger.debug(`[${_clientId}] join: continue`);
}

/** Fails as soon as the user leaves: a request for a gateway may be asleep between two attempts. */
const leaving = (cancelToken: AbortSignal): Promise<never> =>
  new Promise((_resolve, reject) => {
    const stop = () => {
      // A gateway that refuses resets the client too; the join then fails with what it said.
      if (cancelToken.reason instanceof OrvanaRTCError) reject(cancelToken.reason);
    };
    cancelToken.addEventListener('abort', stop, { once: true });
  });

/** From the access points to a seat at the gateway. */
async function enter(
  client: OrvanaRTCClient,
  request: JoinRequest,
  sid: string,
  cancelToken: AbortSignal,
): Promise<number> {
  const retry = client._config.httpRetryConfig ?? DEFAULT_RETRY_CONFIG;
  const joinInfo = await describeJoin(client, request, sid);
  checkGoesOn(cancelToken);
  startSession(client, sid, { channel: request.channel, appId: request.appid });
  if (joinInfo.cloudProxyServer !== 'disabled') {
    const { getCloudProxyServer } = await onDemand(client, import('../signalling/access/cloud-proxy'));
    await getCloudProxyServer(joinInfo, cancelToken, retry);
  }
  const { stringUid } = joinInfo;
  if (stringUid && !joinInfo.uid) {
    joinInfo.uid = await getUserAccount(stringUid, joinInfo, cancelToken, retry);
    logger.debug(`getUserAccount Success ${stringUid} => ${joinInfo.uid}`);
  }
  followBitrateLimits(client);
  configDistribute.startGetConfigDistribute(joinInfo, cancelToken);
  const { gatewayInfo } = await chooseServer(joinInfo, cancelToken, retry);
  checkGoesOn(cancelToken);
  addGateway(joinInfo, gatewayInfo);
  client._key = joinInfo.token;
  client._joinInfo = joinInfo;
  const confirmed = await client._gateway.join(joinInfo, joinInfo.token);
  checkGoesOn(cancelToken);
  return confirmed;
}

/** A reset may come between the answer and its taking. */
function checkGoesOn({ aborted }: AbortSignal): void {
  if (aborted) throw new OrvanaRTCError(ErrorCode.OPERATION_ABORTED, 'join abort');
}

async function describeJoin(
  client: OrvanaRTCClient,
  { appid, channel, token, uid, optionalInfo }: JoinRequest,
  sid: string,
): Promise<JoinInfo> {
  return {
    clientId: client._clientId,
    appId: appid,
    sid,
    cname: channel,
    uid: typeof uid === 'number' ? uid : 0,
    turnServer: { ...client._turnServer },
    proxyServer: client._proxyServer,
    token: token ?? appid,
    cloudProxyServer: client._cloudProxyServerMode,
    optionalInfo,
    ...(typeof uid === 'string' && uid && { stringUid: uid }),
    ...(await describeEncryption(client)),
  };
}

async function describeEncryption(client: OrvanaRTCClient) {
  const { _encryptionMode: aesmode, _encryptionSecret: secret, _encryptionSalt: aessalt } = client;
  if (aesmode === 'none' || !secret) return {};
  return { aesmode, aespassword: await wrapSecret(secret), ...(aessalt && { aessalt }) };
}

function addGateway(joinInfo: JoinInfo, { cid, uid, vid, res, uni_lbs_ip, gatewayAddrs }: GatewayInfo): void {
  const found = { cid, vid, apResponse: res, uni_lbs_ip, gatewayAddrs };
  Object.assign(joinInfo, found, { uid: joinInfo.uid || uid });
}

function followBitrateLimits(client: OrvanaRTCClient): void {
  const apply = ({ uplink, low_stream_uplink: low }: BitrateLimit) => {
    const warn = (error: unknown) =>
      logger.warning(`[${client._clientId}] update bitrate limit error`, errorText(error));
    client._highStream?.handleUpdateBitrateLimit(uplink).catch(warn);
    if (!low?.bitrate) return;
    const limit = { max_bitrate: low.bitrate, min_bitrate: low.bitrate };
    client._lowStream?.handleUpdateBitrateLimit(limit).catch(warn);
  };
  configDistribute.on(UPDATE_BITRATE_LIMIT, apply);
  client._undoOnReset.push(() => configDistribute.off(UPDATE_BITRATE_LIMIT, apply));
}

function onJoined(client: OrvanaRTCClient, { channel }: JoinRequest, uid: number): void {
  client._channelName = channel;
  client._uid = uid;
  leaveOnUnload(client);
  logger.info(`[${client._clientId}] Joining channel success: ${channel}`);
  setTimeout(() => logger.startUpload(), LOG_UPLOAD_DELAY);
}

/**
 * Else the others would see the user until the gateway's patience ends. Not at "beforeunload": that
 * also comes with a click on a download link, and before a question that the user answers with "stay".
 */
function leaveOnUnload(client: OrvanaRTCClient): void {
  const leave = ({ persisted }: PageTransitionEvent) => {
    // At a click on "back" the browser may show the page as it was: whoever had left would hear nobody.
    // One that sends is always loaded anew, and the others shouldn't wait for its end.
    if (persisted && !client.localTracks.length) return;
    void client.leave();
    logger.info(`[${client._clientId}] auto leave onpagehide`);
  };
  globalThis.addEventListener?.('pagehide', leave);
  client._undoOnReset.push(() => globalThis.removeEventListener?.('pagehide', leave));
}

/** Leaves an aborted join to the leave that has aborted it. A gateway that ended it has reset the client. */
function rollBack(client: OrvanaRTCClient, failure: unknown, cancelToken: AbortSignal): unknown {
  // All hosts of a race have failed.
  const error: unknown = Array.isArray(failure) ? failure[0] : failure;
  logger.error(`[${client._clientId}] Joining channel failed, rollback`, errorText(error));
  if (cancelToken.reason instanceof OrvanaRTCError) return cancelToken.reason;
  // The change of state resets the client.
  if (!cancelToken.aborted) client._gateway.state = 'DISCONNECTED';
  return error;
}
