/*
 * Keeps the client's list of remote users in step with the gateway's notices and tells the
 * application who comes, goes, sends or stops sending. The handlers for streams, mutes and devices
 * look up the user, mark the matter as confirmed and set a flag; a published or unpublished event
 * follows only when `_has(kind)` differs before and after. Subscriptions are resumed, narrowed or
 * closed along the way. After a reconnection, `assumeDefaults` and `dropMissingUsers` send what
 * wasn't confirmed through the same handlers, so the application sees the usual events.
 */
import { ClientEvent, errorText, logger, type MediaKind, type Uid } from '../foundation';
import { reporter } from '../foundation/reporting/event-reporter';
import { ReportEventId } from '../foundation/reporting/report-items';
import type { UserInfoUpdate } from './client-events';
import { recoverMedia } from './media-recovery';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import { RemoteUser } from './remote-user';

interface StreamNotice {
  uid: Uid;
  uint_id?: number;
}

/**
 * A missing or zero `uint_id` falls back to the uid. A uid such as "bob" gives NaN, which is
 * falsy, so `||=` in `handleAddStream` can still put in a number that comes later.
 */
const numberOf = ({ uid, uint_id }: StreamNotice): number => uint_id || Number(uid);

/**
 * Compares strictly: 3 and "3" are two users.
 */
const find = (client: OrvanaRTCClient, uid: Uid): RemoteUser | undefined =>
  client._users.find((user) => user.uid === uid);

export function handleUserOnline(client: OrvanaRTCClient, notice: StreamNotice): void {
  const { uid } = notice;
  if (client.isStringUID && typeof uid !== 'string')
    logger.error(`[${client._clientId}] StringUID is Mixed with UintUID`);
  const known = find(client, uid);
  // The object and its flags are kept, so a user named again after a reconnection isn't told as
  // joined a second time.
  if (known) {
    known._trust_in_room_ = true;
    return;
  }
  const user = new RemoteUser(uid, numberOf(notice));
  client._users.push(user);
  logger.debug(`[${client._clientId}] user online`, uid);
  client.emit(ClientEvent.USER_JOINED, user);
}

export function handleUserOffline(client: OrvanaRTCClient, notice: { uid: Uid; reason?: string }): void {
  const { uid, reason } = notice;
  const user = find(client, uid);
  if (!user) return;
  // Must come before the user leaves the list, because it looks him up there. It also puts the
  // unpublished events ahead of the one for leaving.
  handleRemoveStream(client, notice);
  // The list is the application's too, as `remoteUsers`: one that it holds has to stay true.
  client._users.splice(client._users.indexOf(user), 1);
  // Otherwise the next reconnection would repeat settings for somebody who is gone.
  client._remoteStreamTypeCacheMap.delete(uid);
  client._streamFallbackTypeCacheMap.delete(uid);
  logger.debug(`[${client._clientId}] user offline`, uid, 'reason:', reason);
  client.emit(ClientEvent.USER_LEAVED, user, reason);
}

export function handleAddStream(client: OrvanaRTCClient, kind: MediaKind, notice: StreamNotice): void {
  const { uid } = notice;
  const tag = `[${client._clientId}]`;
  const user = find(client, uid);
  if (!user) return logger.error(`${tag} can not find target user!(on_add_stream)`);
  logger.debug(`${tag} stream added with uid ${uid}, type ${kind}`);
  // Taken before the flag changes. For a muted user the stream is added but `_has` stays false, so
  // the event waits until he is unmuted.
  const had = user._has(kind);
  user._uintid ||= numberOf(notice);
  user._trust_stream_added_state_ = true;
  user[`_${kind}_added_`] = true;
  if (!had && user._has(kind)) tellPublished(client, user, kind);
  report(client, kind === 'video' ? 'ON_ADD_VIDEO_STREAM' : 'ON_ADD_AUDIO_STREAM', notice);
  // Needed even when no event was due: after a reconnection `had` can be true while the connection
  // still waits to be resumed.
  resubscribe(client, uid);
}

/** The gateway sends the user again, so a connection that waited for it can go on. */
function resubscribe(client: OrvanaRTCClient, uid: Uid): void {
  const stream = client._remoteStream.get(uid);
  // A connection that wasn't parked, or is no longer waiting, is left alone.
  if (!stream?.readyToReconnect || stream.connectionState !== 'connecting') return;
  stream.reconnectPC().catch((error) => {
    logger.error(`[${client._clientId}] resubscribe error`, errorText(error));
    return recoverMedia(client, stream);
  });
}

export function handleRemoveStream(client: OrvanaRTCClient, notice: StreamNotice): void {
  const { uid } = notice;
  const tag = `[${client._clientId}]`;
  const user = find(client, uid);
  if (!user) return logger.warning(`${tag} can not find target user!(on_remove_stream)`);
  logger.debug(`${tag} stream removed with uid ${uid}`);
  // Noted before the flags are cleared. A muted kind isn't among them, as it doesn't count as
  // published.
  const ended = (['audio', 'video'] as const).filter((kind) => user._has(kind));
  user._trust_stream_added_state_ = true;
  user._audio_added_ = false;
  user._video_added_ = false;
  closeSubscription(client, uid);
  report(client, 'ON_REMOVE_STREAM', notice);
  // Told only after both flags are down and the subscription is closed, so a listener for the
  // audio event already finds `hasVideo` false too.
  for (const kind of ended) tellUnpublished(client, user, kind, `${kind} track`);
}

/** The user has switched a device on or off. */
export function handleSetStreamLocalEnable(
  client: OrvanaRTCClient,
  kind: MediaKind,
  uid: Uid,
  enabled: boolean,
): void {
  const tag = `[${client._clientId}]`;
  const user = find(client, uid);
  if (!user) return logger.error(`${tag} can not find target user!(disable_local)`);
  logger.debug(`${tag} local ${kind} ${enabled ? 'enabled' : 'disabled'} with uid ${uid}`);
  // Set even if the state turns out unchanged: `changeUser` returns early then, but the notice has
  // still confirmed it.
  user[`_trust_${kind}_enabled_state_`] = true;
  const message = `${enabled ? 'enable' : 'disable'}-local-${kind}` as const;
  changeUser(client, user, kind, message, `_${kind}_enabled_`, enabled);
}

/** The user pauses a kind, or goes on with it. */
export function handleMuteStream(client: OrvanaRTCClient, uid: Uid, kind: MediaKind, muted: boolean): void {
  const tag = `[${client._clientId}]`;
  logger.debug(`${tag} receive mute message`, uid, kind, muted);
  const user = find(client, uid);
  if (!user) return logger.warning(`${tag} can not find remote user, ignore mute event, uid: ${uid}`);
  user[`_trust_${kind}_mute_state_`] = true;
  const message = `${muted ? 'mute' : 'unmute'}-${kind}` as const;
  // A pause isn't a frozen picture.
  if (muted && kind === 'video' && user.hasVideo)
    client._remoteStream.get(uid)?.pc._statsFilter.setVideoIsReady(false);
  changeUser(client, user, kind, message, `_${kind}_muted_`, muted);
}

function changeUser(
  client: OrvanaRTCClient,
  user: RemoteUser,
  kind: MediaKind,
  message: UserInfoUpdate,
  flag: `_${MediaKind}_${'muted' | 'enabled'}_`,
  value: boolean,
): void {
  // A repeated notice ends here without any event.
  if (user[flag] === value) return;
  const had = user._has(kind);
  user[flag] = value;
  // Whoever searches the logs knows both spellings.
  const change = message.endsWith('local-audio') ? 'user-info-updated' : 'user-info-update';
  logger.debug(`[${client._clientId}] ${change}, uid: ${user.uid}, msg: ${message}`);
  client.emit(ClientEvent.USER_INFO_UPDATED, user.uid, message);
  // The info event goes out for each changed flag, this part only for a changed result. If a user
  // with his device off unmutes, `_has` is false before and after, and nothing more is told.
  if (user._has(kind) === had) return;
  if (!had) return tellPublished(client, user, kind);
  narrowSubscription(client, user);
  tellUnpublished(client, user, kind);
}

/** Receives no more than the user sends. What is being subscribed meanwhile counts already. */
function narrowSubscription(client: OrvanaRTCClient, user: RemoteUser): void {
  const stream = client._remoteStream.get(user.uid);
  if (!stream) return;
  const { audio, video } = stream.wantedOptions;
  const rest = { audio: audio && user.hasAudio, video: video && user.hasVideo };
  // If audio and video are wanted and the user pauses video, audio remains and the options are
  // narrowed. If only video was wanted, nothing remains and the connection is closed.
  if (!rest.audio && !rest.video) return closeSubscription(client, user.uid);
  stream
    .setSubscribeOptions(rest)
    .catch((error) => logger.debug(`[${client._clientId}] narrow subscription`, errorText(error)));
}

function closeSubscription(client: OrvanaRTCClient, uid: Uid): void {
  const stream = client._remoteStream.get(uid);
  // Removed before the closing ends, so a lookup meanwhile doesn't find a connection on its way
  // out. Without a stream the whole chain below is skipped, `catch` included.
  client._remoteStream.delete(uid);
  stream
    ?.closeP2PConnection()
    .catch((error) => logger.warning(`[${client._clientId}] close sub pc error`, errorText(error)));
}

function tellPublished(client: OrvanaRTCClient, user: RemoteUser, kind: MediaKind): void {
  logger.info(`[${client._clientId}] remote user ${user.uid} published ${kind}`);
  client.emit(ClientEvent.USER_PUBLISHED, user, kind);
}

function tellUnpublished(
  client: OrvanaRTCClient,
  user: RemoteUser,
  kind: MediaKind,
  what: string = kind,
): void {
  logger.info(`[${client._clientId}] remote user ${user.uid} unpublished ${what}`);
  client.emit(ClientEvent.USER_UNPUBLISHED, user, kind);
}

type StreamReport = 'ON_ADD_AUDIO_STREAM' | 'ON_ADD_VIDEO_STREAM' | 'ON_REMOVE_STREAM';

function report({ _sessionId }: OrvanaRTCClient, event: StreamReport, notice: StreamNotice): void {
  const peer = notice.uint_id || notice.uid;
  // Without a session id nothing is reported.
  if (_sessionId) reporter.onGatewayStream(_sessionId, ReportEventId[event], event, { peer });
}

/** After a reconnection: whoever the gateway didn't name has left meanwhile. */
export function dropMissingUsers(client: OrvanaRTCClient): void {
  // `filter` makes a list of its own, which matters because `handleUserOffline` takes users out of
  // `_users` during the loop.
  for (const { uid } of client._users.filter((user) => !user._trust_in_room_)) {
    logger.debug(`[${client._clientId}] user offline timeout, emit user offline ${uid}`);
    handleUserOffline(client, { uid });
  }
}

/** After a reconnection: what the gateway didn't say of a user is as with somebody new. */
export function assumeDefaults(client: OrvanaRTCClient): void {
  const note = (what: string, uid: Uid) => logger.debug(`[${client._clientId}] auto dispatch ${what} ${uid}`);
  for (const user of client._users) {
    const { uid } = user;
    for (const kind of ['audio', 'video'] as const) {
      // An unconfirmed mute is lifted through the ordinary handler, which also sets the trust
      // flag. If the user wasn't muted, no event results.
      if (user[`_trust_${kind}_mute_state_`]) continue;
      note(`${kind} unmute event`, uid);
      handleMuteStream(client, uid, kind, false);
    }
    for (const kind of ['audio', 'video'] as const) {
      // A camera that was off is more likely to be off still.
      if (user[`_trust_${kind}_enabled_state_`] || (kind === 'video' && !user._video_enabled_)) continue;
      note(`enable local ${kind}`, uid);
      handleSetStreamLocalEnable(client, kind, uid, true);
    }
    // Flags for muting and devices fall back to sending, but an unconfirmed stream counts as
    // removed: its subscription is closed, and any kind still counted as sent is told as
    // unpublished.
    if (user._trust_stream_added_state_) continue;
    note('stream remove', uid);
    handleRemoveStream(client, { uid, uint_id: user._uintid });
  }
}
