/*
 * Starts and stops receiving the media of remote users, and sets which video stream and which
 * fallback the gateway uses for them. Each user has at most one registered connection in
 * `_remoteStream`, shared by his audio and video, so a second kind changes that connection instead
 * of opening another. Subscribing and unsubscribing take a lock for each uid, and so never alter
 * the same connection at once. A subscription then waits, outside the lock, until a connection in
 * progress is there. `reset` replaces the connections and the locks, so code that has awaited
 * looks them up again.
 */
import {
  checkValidEnum,
  ErrorCode,
  errorText,
  hasCode,
  logger,
  OrvanaRTCError,
  PromiseMutex,
  type JoinInfo,
  type MediaKind,
  type Uid,
} from '../foundation';
import type { RemoteAudioTrack, RemoteVideoTrack } from '../media';
import type { RemoteStreamType } from '../signalling/gateway';
import { RemoteTrackSubscriber, type SubscribeOptions } from '../transport';
import { recoverMedia, watchMedia } from './media-recovery';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import type { RemoteUser } from './remote-user';
import { reported } from './reported';
import { checkJoined } from './session';

const KINDS = ['audio', 'video'] as const;
/** Ms after which the other stream's first picture is there, and with it a new size. */
const SWITCH_TIME = 2000;

type RemoteTrack = RemoteAudioTrack | RemoteVideoTrack;

/**
 * Checks the join and the user, changes the connection under the user's lock, then waits for the
 * connection and takes the track from the user. The reported work returns only the track's id; the
 * track itself leaves through the outer variable.
 */
export async function subscribe(
  client: OrvanaRTCClient,
  user: RemoteUser,
  mediaType: MediaKind,
): Promise<RemoteTrack> {
  checkValidEnum(mediaType, 'mediaType', KINDS);
  const tag = `[${client._clientId}]`;
  const what = `user ${user.uid}, mediaType: ${mediaType}`;
  let track: RemoteTrack | undefined;
  await reported(client, 'SUBSCRIBE', [user.uid, mediaType], async () => {
    const joinInfo = checkJoined(client, "Can't subscribe stream, not joined", "Can't subscribe stream");
    // A hopeless call fails here without waiting for the lock. The wait can outdate the answer,
    // hence the second look below.
    checkPublished(client, user, mediaType);
    const unlock = await lockOf(client, user.uid).lock();
    logger.info(`${tag} subscribe ${what}`);
    try {
      // Whoever waited for the lock may find that the user has gone.
      if (!client._users.includes(user) || !user._has(mediaType)) throw aborted();
      await receive(client, joinInfo, user, mediaType);
    } catch (error) {
      logger.error(`${tag} subscribe user ${user.uid} error`, errorText(error));
      throw error;
    } finally {
      unlock();
    }
    // The lock is free by now, so another change for this user needn't wait until the connection
    // is up.
    await waitForGateway(client, user);
    logger.info(`${tag} subscribe success ${what}`);
    track = mediaType === 'audio' ? user.audioTrack : user.videoTrack;
    if (track) return track.getTrackId();
    throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'can not find remote track in user object');
  });
  // Set whenever the work succeeds, because a missing track throws above.
  return track as RemoteTrack;
}

const aborted = () => new OrvanaRTCError(ErrorCode.OPERATION_ABORTED, 'subscribe abort');

/**
 * Compares the object, not the uid: a user who left and came back is a new object, and the old one
 * is refused.
 */
function checkPresent(client: OrvanaRTCClient, user: RemoteUser, what: string): void {
  if (client._users.includes(user)) return;
  logger.error(`[${client._clientId}] can not ${what} ${user.uid}, this user is not in the channel`);
  throw new OrvanaRTCError(ErrorCode.INVALID_REMOTE_USER, 'user is not in the channel');
}

function checkPublished(client: OrvanaRTCClient, user: RemoteUser, mediaType: MediaKind): void {
  checkPresent(client, user, 'subscribe');
  const complaint = `[${client._clientId}] can not subscribe ${user.uid}`;
  // Tells a user who publishes nothing from one who merely lacks the wanted kind; the two get
  // different error codes.
  if (!user.hasAudio && !user.hasVideo) {
    logger.error(`${complaint}, user is not published`);
    throw new OrvanaRTCError(ErrorCode.INVALID_REMOTE_USER, 'user is not published');
  }
  if (user._has(mediaType)) return;
  logger.error(`${complaint} with mediaType ${mediaType}, remote track is not published`);
  throw new OrvanaRTCError(ErrorCode.REMOTE_USER_IS_NOT_PUBLISHED);
}

/** One change at a time for each user. */
function lockOf({ _subscribeMutex }: OrvanaRTCClient, uid: Uid): PromiseMutex {
  // Made at first use and kept after the work is done, so that later callers queue at the same
  // lock.
  const lock = _subscribeMutex.get(uid) ?? new PromiseMutex(`sub-${uid}`);
  _subscribeMutex.set(uid, lock);
  return lock;
}

/** All kinds of one user come over one connection. */
async function receive(
  client: OrvanaRTCClient,
  joinInfo: JoinInfo,
  user: RemoteUser,
  mediaType: MediaKind,
): Promise<void> {
  const kept = client._remoteStream.get(user.uid);
  const wanted: SubscribeOptions = { audio: mediaType === 'audio', video: mediaType === 'video' };
  if (kept) {
    // The options name everything that is wanted, not just what is new. If audio is kept and video
    // is asked for, both become true; video alone would end the audio.
    wanted.audio ||= kept.wantedOptions.audio;
    wanted.video ||= kept.wantedOptions.video;
    // A connection that is up or on its way needs only new options.
    if (kept.connectionState !== 'disconnected') return client._gateway.subscribeChange(kept, wanted);
    // If reviving gives false, the code goes on to a new connection that replaces the kept one in
    // the map.
    if (await revive(client, kept, wanted)) return;
  }
  const stream = new RemoteTrackSubscriber(user, client._statsCollector, joinInfo, wanted);
  // Entered before the gateway answers, so that a `reset` meanwhile finds the connection and
  // closes it.
  client._remoteStream.set(user.uid, stream);
  try {
    await client._gateway.subscribe(stream);
  } catch (error) {
    // After a `reset` the map is another one and may hold a newer connection for this uid, which
    // has to stay.
    if (client._remoteStream.get(user.uid) === stream) client._remoteStream.delete(user.uid);
    await stream.closeP2PConnection();
    throw error;
  }
  watchMedia(client, stream);
}

/**
 * The last reconnection has failed. A new one keeps the user's track objects: whoever hears him goes on
 * hearing him while his picture is asked for. False for a connection that was given up for good.
 */
async function revive(
  client: OrvanaRTCClient,
  stream: RemoteTrackSubscriber,
  wanted: SubscribeOptions,
): Promise<boolean> {
  // Comes before the reconnection, so that the new attempt already asks for the added kind.
  await stream.setSubscribeOptions(wanted);
  try {
    await stream.reconnectPC();
  } catch (error) {
    // Recovery goes on in the background, while the caller learns at once that this attempt
    // failed.
    void recoverMedia(client, stream);
    throw error;
  }
  return stream.connectionState !== 'disconnected';
}

/** During a reconnection the subscription waits for the gateway, and the caller for his track. */
async function waitForGateway(client: OrvanaRTCClient, user: RemoteUser): Promise<void> {
  const stream = client._remoteStream.get(user.uid);
  try {
    if (stream?.connectionState === 'connecting') await stream.createWaitConnectionConnectedPromise();
  } catch {
    // Closed: looked at below.
  }
  // One of the two has left meanwhile; the other may even be back, as a new user.
  if (stream?.user !== user || stream.connectionState === 'disconnected') throw aborted();
}

/**
 * Without a media type both kinds end. Someone who isn't subscribed gets a warning in the log and
 * no error.
 */
export async function unsubscribe(
  client: OrvanaRTCClient,
  user: RemoteUser,
  mediaType?: MediaKind,
): Promise<void> {
  if (mediaType) checkValidEnum(mediaType, 'mediaType', KINDS);
  const { uid } = user;
  const tag = `[${client._clientId}]`;
  await reported(client, 'UNSUBSCRIBE', [uid, mediaType], async () => {
    checkPresent(client, user, 'unsubscribe');
    logger.info(`${tag} unsubscribe uid: ${uid}, mediaType: ${mediaType}`);
    const unlock = await lockOf(client, uid).lock();
    try {
      await stopReceiving(client, uid, mediaType);
    } catch (error) {
      // An aborted operation counts as success here. Other errors are logged and reach the caller.
      if (!hasCode(error, ErrorCode.OPERATION_ABORTED)) {
        logger.error(`${tag} unsubscribe user ${uid} error`, errorText(error));
        throw error;
      }
      logger.debug(`${tag} ignore unsub operation abort`);
    } finally {
      unlock();
    }
    logger.info(`${tag} unsubscribe success uid: ${uid}, mediaType: ${mediaType}`);
  });
}

async function stopReceiving(client: OrvanaRTCClient, uid: Uid, mediaType?: MediaKind): Promise<void> {
  const stream = client._remoteStream.get(uid);
  if (!stream) return logger.warning(`[${client._clientId}]: you have not subscribe the remote user ${uid}`);
  const { audio, video } = stream.wantedOptions;
  // What remains afterwards. With both kinds wanted, 'video' leaves audio true and video false, so
  // the connection is only changed. With audio alone wanted, 'audio' leaves nothing; without a
  // media type both are false. In these cases the connection is given up.
  const rest = { audio: audio && mediaType === 'video', video: video && mediaType === 'audio' };
  // Video is no longer wanted, so the statistics must not go on taking it for ready.
  if (!rest.video) stream.pc._statsFilter.setVideoIsReady(false);
  if (rest.audio || rest.video) return client._gateway.subscribeChange(stream, rest);
  // Forgotten before the gateway answers: even if the request fails, the next subscription opens a
  // new connection.
  client._remoteStream.delete(uid);
  await client._gateway.unsubscribe(stream);
}

export async function setRemoteVideoStreamType(
  client: OrvanaRTCClient,
  uid: Uid,
  streamType: RemoteStreamType,
): Promise<void> {
  checkValidEnum(streamType, 'streamType', [0, 1]);
  const tag = `[${client._clientId}]`;
  await reported(client, 'SET_REMOTE_VIDEO_STREAM_TYPE', [uid, streamType], async () => {
    try {
      await client._gateway.setRemoteVideoStreamType(uid, streamType);
    } catch (error) {
      logger.error(`${tag} set remote video stream type error`, errorText(error));
      throw error;
    }
    // Starts once the gateway has agreed. The user is looked up only when the time is over, as he
    // may have left or have another track by then.
    setTimeout(() => {
      const user = client._users.find((each) => each.uid === uid);
      user?.videoTrack?.updateMediaStreamTrackResolution();
    }, SWITCH_TIME);
    logger.info(`${tag} set remote ${uid} video stream type to ${streamType}`);
    // Remembered only after success, and forgotten by `reset`.
    client._remoteStreamTypeCacheMap.set(uid, streamType);
  });
}

/**
 * Like the stream type, the choice is remembered only once the gateway has accepted it, so a
 * failed call leaves the earlier one.
 */
export async function setStreamFallbackOption(
  client: OrvanaRTCClient,
  uid: Uid,
  fallbackType: 0 | 1 | 2,
): Promise<void> {
  checkValidEnum(fallbackType, 'fallbackType', [0, 1, 2]);
  const tag = `[${client._clientId}]`;
  await reported(client, 'SET_STREAM_FALLBACK_OPTION', ['too long to show', fallbackType], async () => {
    try {
      await client._gateway.setStreamFallbackOption(uid, fallbackType);
    } catch (error) {
      logger.error(`${tag} set stream fallback option`, errorText(error));
      throw error;
    }
    logger.info(`${tag} set remote ${uid} stream fallback type to ${fallbackType}`);
    client._streamFallbackTypeCacheMap.set(uid, fallbackType);
  });
}
