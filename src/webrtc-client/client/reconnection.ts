/*
 * Carries a client's media over an interruption of its gateway connection. When the connection is
 * lost, unfinished peer connections are parked and the state of every remote user becomes
 * unconfirmed. When it is back, the settings for remote streams are repeated, the parked local
 * streams are negotiated again, and two timers settle what the gateway hasn't confirmed. Parked
 * remote streams aren't resumed here: they stay in `_remoteStream` until a notice says that the
 * user's stream was added. The remaining functions serve the move to another gateway and the loss
 * of a single peer connection.
 */
import {
  ClientEvent,
  DEFAULT_RETRY_CONFIG,
  ErrorCode,
  errorText,
  logger,
  OrvanaRTCError,
} from '../foundation';
import { chooseServer } from '../signalling/access';
import { gatewayUrls } from '../signalling/gateway';
import type { LocalTrackPublisher, P2PConnection } from '../transport';
import type { ClientEvents } from './client-events';
import { completeDualStream } from './dual-stream';
import { isReceiving, recoverMedia } from './media-recovery';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import { assumeDefaults, dropMissingUsers } from './remote-users';
import { reset } from './reset';

/** Ms after a reconnection until users, and what they send, count as gone when nobody confirmed them. */
const USER_PATIENCE = 3000;
/**
 * The shorter of the two: a user nobody names is first told as unpublished after 1 s and leaves
 * after 3 s.
 */
const STREAM_PATIENCE = 1000;

type StateChange = ClientEvents['connection-state-change'];

export function handleConnectionState(client: OrvanaRTCClient, change: StateChange): void {
  const [state, previous] = change;
  logger.info(`[${client._clientId}] connection state change: ${previous} -> ${state}`);
  // Timers of an earlier connection must not judge a later one. If the connection breaks 2 s after
  // its return, the 3 s timer is still pending and would drop users who had no chance to be
  // confirmed.
  for (const timer of client._confirmationTimers.splice(0)) clearTimeout(timer);
  if (state === 'DISCONNECTED') reset(client);
  if (state === 'RECONNECTING') onReconnecting(client);
  if (state === 'CONNECTED') onConnected(client);
  // Comes last, so a listener finds the client already reset, parked or with its timers running.
  client.emit(ClientEvent.CONNECTION_STATE_CHANGE, ...change);
}

/** Media that flows goes on; what was still being negotiated has lost its answer. */
function onReconnecting(client: OrvanaRTCClient): void {
  // Connected streams are left alone here, unlike in `parkAllMedia`.
  park(client, ({ connectionState }) => connectionState === 'connecting');
  for (const user of client._users) user._distrust();
}

function onConnected(client: OrvanaRTCClient): void {
  repeatSettings(client);
  // Not awaited: the timers below have to start with the connection, however long the negotiation
  // takes.
  void republish(client);
  // They run after a first join too, but find nothing to do for new users, whose trust flags start
  // as true.
  client._confirmationTimers = [
    setTimeout(() => dropMissingUsers(client), USER_PATIENCE),
    setTimeout(() => assumeDefaults(client), STREAM_PATIENCE),
  ];
}

/** The gateway forgets them with the old seat. */
function repeatSettings(client: OrvanaRTCClient): void {
  const { _gateway: gateway, _clientId } = client;
  const warn = (what: string) => (error: unknown) =>
    logger.warning(`[${_clientId}] auto set ${what} failed`, errorText(error));
  // Each setting fails on its own: a refusal is logged and the others are still sent.
  for (const [uid, type] of client._streamFallbackTypeCacheMap)
    gateway.setStreamFallbackOption(uid, type).catch(warn('stream fallback option'));
  for (const [uid, type] of client._remoteStreamTypeCacheMap)
    gateway.setRemoteVideoStreamType(uid, type).catch(warn('remote stream type'));
}

/** The low stream is a copy of what the high one sends, so that one comes first. */
async function republish(client: OrvanaRTCClient): Promise<void> {
  const { _highStream: high, _lowStream: low } = client;
  // When the high stream can't be brought back, the low one isn't tried; `bringBack` has already
  // handed the high one to `recoverMedia`.
  if (high && !(await bringBack(client, high, 'republish high stream error'))) return;
  if (low) await bringBack(client, low, 'republish low stream error');
  else if (client._isDualStreamEnabled) await addLowStream(client);
}

/** What was published while the gateway was away is there now to be copied. */
async function addLowStream(client: OrvanaRTCClient): Promise<void> {
  // `publish` completes the dual stream under this mutex as well, so the two can't do it at the
  // same time.
  const unlock = await client._publishMutex.lock();
  try {
    await completeDualStream(client);
  } catch (reason) {
    complain(client, 'republish low stream error', reason);
  } finally {
    unlock();
  }
}

function complain(client: OrvanaRTCClient, complaint: string, reason: unknown): void {
  logger.error(`[${client._clientId}] ${complaint}`, errorText(reason));
  client.emit(ClientEvent.ERROR, { reason });
}

async function bringBack(
  client: OrvanaRTCClient,
  stream: LocalTrackPublisher,
  complaint: string,
): Promise<boolean> {
  // True means that the caller may go on, not that the stream is connected: one that wasn't
  // waiting for negotiation needs nothing here.
  if (stream.connectionState !== 'connecting') return true;
  try {
    await stream.reconnectPC();
    return true;
  } catch (reason) {
    complain(client, complaint, reason);
    // Recovery goes on in the background, while the caller learns of the failure at once.
    void recoverMedia(client, stream);
    return false;
  }
}

/** The next gateway knows nothing of this client: all media has to be negotiated anew. */
export function parkAllMedia(client: OrvanaRTCClient): void {
  // Connected streams are parked too, since their negotiation belongs to the old gateway. A
  // disconnected one is included only if `isReceiving` says so.
  logger.debug(`[${client._clientId}] start full reconnect`);
  park(
    client,
    (connection) => isReceiving(client, connection) || connection.connectionState !== 'disconnected',
  );
}

function park(client: OrvanaRTCClient, isConcerned: (connection: P2PConnection) => boolean): void {
  const readyToReconnect = (connection: P2PConnection | undefined, name: string) => {
    if (!connection || !isConcerned(connection)) return;
    logger.debug(`[${client._clientId}] ready to reconnect ${name}`);
    connection.readyToReconnectPC();
  };
  // `republish` takes up the high and low streams again, the handler for added streams in
  // remote-users the remote ones.
  readyToReconnect(client._highStream, 'high stream');
  readyToReconnect(client._lowStream, 'low stream');
  for (const [uid, connection] of client._remoteStream) readyToReconnect(connection, `remote stream ${uid}`);
}

/** Whether nothing is left for which the old seat at the gateway is worth keeping. */
export function isMediaGone({ _highStream, _remoteStream, _clientId }: OrvanaRTCClient): boolean {
  // The low stream isn't asked: it alone is no reason to keep the seat.
  const connections = [...(_highStream ? [_highStream] : []), ..._remoteStream.values()];
  const standing = connections.filter(({ connectionState }) => connectionState === 'connected');
  // Also holds for a client without any connection, so one that neither sends nor receives counts
  // as having lost its media.
  if (!standing.length) return true;
  logger.debug(`[${_clientId}] ${standing.map(({ connectionId }) => connectionId).join(',')} is connected`);
  return false;
}

export async function renewGatewayList(client: OrvanaRTCClient): Promise<string[]> {
  const { _joinInfo: joinInfo, _requestCancelSource: source } = client;
  if (!joinInfo) throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'can not recover, no join info');
  const retry = client._config.httpRetryConfig ?? DEFAULT_RETRY_CONFIG;
  const { gatewayInfo } = await chooseServer(joinInfo, source.signal, retry);
  // Changed in place, so whoever holds this join info sees the new answer.
  joinInfo.apResponse = gatewayInfo.res;
  return gatewayUrls(gatewayInfo.gatewayAddrs, joinInfo.proxyServer);
}

/** The gateway has lost a peer connection; its owner makes a new one. */
export function handleP2PLost(client: OrvanaRTCClient, notice: { p2pid: number }): void {
  const tag = `[${client._clientId}]`;
  logger.debug(`${tag} receive p2p lost`, notice);
  const all = [client._highStream, client._lowStream, ...client._remoteStream.values()];
  // A stream that doesn't exist yields undefined here, which equals no number.
  const lost = all.find((connection) => connection?.pc.ID === notice.p2pid);
  if (lost) lost.emit('gateway-p2p-lost', notice.p2pid);
  else logger.warning(`${tag} P2PLost stream not found`, notice);
}
