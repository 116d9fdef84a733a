/*
 * Connects a client with its gateway: every notice is either handed to the module that deals with
 * it or turned into an event for the application. The handlers close over the client and read its
 * fields when a notice arrives, so they work on the current session and streams. Some gateway
 * events are questions, which come with callbacks for the answer. Timeouts and publish
 * confirmations also end up in the reports.
 */
import type { SignalRequestType } from '../../wire/rtc';
import { ClientEvent, ErrorCode, logger, runOncePerKey, TrackHint } from '../foundation';
import { reporter } from '../foundation/reporting/event-reporter';
import { GatewayEvent, SignalEvent, type GatewayClient } from '../signalling/gateway';
import type { LocalTrackPublisher } from '../transport';
import { isMediaBlocked } from './media-way';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import {
  handleConnectionState,
  handleP2PLost,
  isMediaGone,
  parkAllMedia,
  renewGatewayList,
} from './reconnection';
import {
  handleAddStream,
  handleMuteStream,
  handleRemoveStream,
  handleSetStreamLocalEnable,
  handleUserOffline,
  handleUserOnline,
} from './remote-users';
import { reported } from './reported';
import { reset } from './reset';
import { startSession } from './session';

/** Everything that a client hears from its gateway, and who deals with it. */
export function handleGatewayEvents(client: OrvanaRTCClient, gateway: GatewayClient): void {
  // Attached while the client is being set up, before the gateway is returned to it; the handlers
  // therefore use the gateway passed in here.
  handleConnection(client, gateway);
  handleUsers(client, gateway);
  handleNotices(client, gateway);
  handleStatistics(client);
}

function handleConnection(client: OrvanaRTCClient, gateway: GatewayClient): void {
  gateway.on(GatewayEvent.DISCONNECT_P2P, () => parkAllMedia(client));
  gateway.on(GatewayEvent.CONNECTION_STATE_CHANGE, (...change) => handleConnectionState(client, change));
  // A question with two callbacks: the gateway gets the outcome of the renewal through answer or
  // fail, so a rejection doesn't go unhandled here.
  gateway.on(
    GatewayEvent.REQUEST_NEW_GATEWAY_LIST,
    (answer, fail) => void renewGatewayList(client).then(answer, fail),
  );
  // Answered within the same call, without waiting.
  gateway.on(GatewayEvent.IS_P2P_DISCONNECTED, (answer) => answer(isMediaGone(client)));
  gateway.on(GatewayEvent.NEED_RENEW_SESSION, () => startSession(client));
  gateway.on(GatewayEvent.NETWORK_QUALITY, (quality) => {
    // Updated before the event goes out, so that listeners find the flag fresh.
    client._isMediaBlocked = isMediaBlocked(client);
    client.emit(ClientEvent.NETWORK_QUALITY, quality);
  });
  gateway.on(GatewayEvent.STREAM_TYPE_CHANGE, (uid, streamType) => {
    client.emit(ClientEvent.STREAM_TYPE_CHANGED, uid, streamType);
    reported(client, 'STREAM_TYPE_CHANGE', [uid, streamType], () => JSON.stringify({ uid, streamType }));
  });
}

function handleUsers(client: OrvanaRTCClient, { signal }: GatewayClient): void {
  // These handlers do the bookkeeping of remote users. Muting and local enabling are separate
  // notices, each brought down to a kind of media and a boolean.
  signal.on('ON_USER_ONLINE', (user) => handleUserOnline(client, user));
  signal.on('ON_USER_OFFLINE', (user) => handleUserOffline(client, user));
  signal.on('ON_ADD_AUDIO_STREAM', (stream) => handleAddStream(client, 'audio', stream));
  signal.on('ON_ADD_VIDEO_STREAM', (stream) => handleAddStream(client, 'video', stream));
  signal.on('ON_REMOVE_STREAM', (stream) => handleRemoveStream(client, stream));
  signal.on('MUTE_AUDIO', ({ uid }) => handleMuteStream(client, uid, 'audio', true));
  signal.on('UNMUTE_AUDIO', ({ uid }) => handleMuteStream(client, uid, 'audio', false));
  signal.on('MUTE_VIDEO', ({ uid }) => handleMuteStream(client, uid, 'video', true));
  signal.on('UNMUTE_VIDEO', ({ uid }) => handleMuteStream(client, uid, 'video', false));
  signal.on('ENABLE_LOCAL_AUDIO', ({ uid }) => handleSetStreamLocalEnable(client, 'audio', uid, true));
  signal.on('DISABLE_LOCAL_AUDIO', ({ uid }) => handleSetStreamLocalEnable(client, 'audio', uid, false));
  signal.on('ENABLE_LOCAL_VIDEO', ({ uid }) => handleSetStreamLocalEnable(client, 'video', uid, true));
  signal.on('DISABLE_LOCAL_VIDEO', ({ uid }) => handleSetStreamLocalEnable(client, 'video', uid, false));
}

function handleNotices(client: OrvanaRTCClient, gateway: GatewayClient): void {
  const { signal } = gateway;
  const tag = `[${client._clientId}]`;
  signal.on('ON_P2P_LOST', (notice) => handleP2PLost(client, notice));
  signal.on('ON_PUBLISH_STREAM', (notice) => handlePublishConfirmed(client, notice));
  // The notice may come many times; with the session id as key, the application hears of it once
  // per session.
  signal.on('ON_CRYPT_ERROR', () =>
    runOncePerKey(() => {
      logger.warning(`${tag} on crypt error`);
      client.emit(ClientEvent.CRYPT_ERROR);
    }, String(client._sessionId)),
  );
  signal.on('ON_TOKEN_PRIVILEGE_WILL_EXPIRE', () => {
    logger.debug(`${tag} received message onTokenPrivilegeWillExpire`);
    client.emit(ClientEvent.ON_TOKEN_PRIVILEGE_WILL_EXPIRE);
  });
  signal.on('ON_TOKEN_PRIVILEGE_DID_EXPIRE', () => {
    const advice = 'please get new token and join again';
    logger.warning(`${tag} received message onTokenPrivilegeDidExpire, ${advice}`);
    // The client is reset before the event is emitted, so a listener meets a client without its
    // old state. Leaving is started but not awaited, and the event doesn't depend on its end.
    reset(client);
    void gateway.leave(true);
    client.emit(ClientEvent.ON_TOKEN_PRIVILEGE_DID_EXPIRE);
  });
  signal.on('ON_STREAM_FALLBACK_UPDATE', ({ stream_id, stream_type }) => {
    logger.debug(`${tag} stream fallback peerId: ${stream_id}, attr: ${stream_type}`);
    // Only type 1 means fallback; any other value is told as recover.
    client.emit(ClientEvent.STREAM_FALLBACK, stream_id, stream_type === 1 ? 'fallback' : 'recover');
  });
  // A timeout may come without its message; the empty object lets the fields be read all the same.
  signal.on(SignalEvent.REQUEST_TIMEOUT, (type, message) => reportTimeout(client, type, message ?? {}));
}

function handleStatistics(client: OrvanaRTCClient): void {
  const collector = client._statsCollector;
  // These are plain properties with room for one function each: assigning another would replace
  // this one, not add to it.
  collector.onStatsException = (code, msg, uid) => {
    const exception = `code: ${code}, msg: ${msg}, uid: ${uid}`;
    logger.debug(`[${client._clientId}] receive exception msg, ${exception}`);
    client.emit(ClientEvent.EXCEPTION, { code, msg, uid });
  };
  collector.onUploadPublishDuration = (uid, audio, video, subscribeElapse) => {
    const user = client._users.find((each) => each.uid === uid);
    // The user may have left, or the session ended, before the durations come in; then there is
    // nobody to report on.
    if (!user || !client._sessionId) return;
    const durations = { audioPublishDuration: audio, videoPublishDuration: video };
    reporter.peerPublishStatus(client._sessionId, { subscribeElapse, ...durations, peer: user._uintid });
  };
}

/** The gateway's word that a first offer has become a stream. It doesn't say which. */
function handlePublishConfirmed(client: OrvanaRTCClient, notice: { proxy?: string }): void {
  const { _highStream: high, _lowStream: low } = client;
  const extra = JSON.stringify({ proxy: notice.proxy });
  // As the notice names no stream, the high one takes it if it is connected and still waiting;
  // otherwise it counts for the low one, if there is one.
  if (high?._waitingSuccessResponse && high.connectionState === 'connected') {
    high.reportPublishEvent(true, null, extra);
    logger.info(`[${client._clientId}] on publish stream, ${JSON.stringify(notice)}`);
    // The event is emitted only if the notice has the key at all; a key with a falsy value tells
    // the application false.
    if ('proxy' in notice) client.emit(ClientEvent.IS_USING_CLOUD_PROXY, Boolean(notice.proxy));
  } else if (low) low.reportPublishEvent(true, null, extra);
  else logger.warning(`[${client._clientId}] get on_publish_stream message but cannot handle`);
}

/**
 * Reports only two kinds of timed-out request: a publish that carried an offer, and a subscribe.
 * Others, and those without a joined session, pass silently.
 */
function reportTimeout(
  client: OrvanaRTCClient,
  type: SignalRequestType,
  message: Record<string, unknown>,
): void {
  const sid = client._joinInfo?.sid;
  if (!sid) return;
  const media = { audio: Boolean(message.audio), video: Boolean(message.video) };
  const failure = { succ: false, ec: ErrorCode.TIMEOUT, ...media };
  if (type === 'PUBLISH' && message.state === 'offer') {
    // Every type but "high" is taken for the low stream.
    const stream = message.stream_type === 'high' ? client._highStream : client._lowStream;
    if (stream) reporter.publish(sid, { ...failure, ...publishFields(stream) });
  }
  if (type !== 'SUBSCRIBE') return;
  const peerid = message.stream_id as number;
  // The stream id of the request is the key under which the remote stream is kept; if it has been
  // removed since, there is nothing to report.
  const stream = client._remoteStream.get(peerid);
  if (!stream) return;
  const ids = { subscribeRequestid: stream.ID, p2pid: stream.pc.ID };
  reporter.subscribe(sid, { ...failure, lts: stream.startTime, peerid, ...ids });
}

/**
 * Describes a local stream for the publish report. Without a video track screenshare is false and
 * the video's name undefined.
 */
const publishFields = ({ startTime, ID, pc, audioTrack, videoTrack }: LocalTrackPublisher) => ({
  lts: startTime,
  p2pid: pc.ID,
  publishRequestid: ID,
  screenshare: videoTrack?._hints.includes(TrackHint.SCREEN_TRACK) ?? false,
  audioName: audioTrack?.getTrackLabel(),
  videoName: videoTrack?.getTrackLabel(),
});
