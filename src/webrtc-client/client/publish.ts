/*
 * Sends local tracks to the channel and takes them back. Publishing checks the request, waits for
 * the distributed configuration, takes the client's publish mutex, and then adds the tracks to the
 * standing high stream or opens a new one, after which the dual stream is completed. Unpublishing
 * closes the streams when the named tracks are exactly the published ones, and otherwise removes
 * them under the same mutex. Tracks published by the user are also bound to two of their own
 * events, which call back into the client with `isUserAction` false; `_bindEnabledTracks` keeps
 * the function that undoes each binding.
 */
import {
  ErrorCode,
  errorText,
  hasCode,
  logger,
  OrvanaRTCError,
  SdkParameters,
  uniqueItems,
} from '../foundation';
import { LocalTrack, LocalVideoTrack } from '../media';
import { configDistribute } from '../signalling/access';
import { LocalTrackPublisher } from '../transport';
import { closeLowStream, completeDualStream } from './dual-stream';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import { reported } from './reported';
import { checkMayPublish, closeStreams, openStream } from './streams';

const listOf = (tracks: LocalTrack | LocalTrack[]): LocalTrack[] =>
  Array.isArray(tracks) ? tracks : [tracks];

/**
 * Runs before `checkTracks`, so an entry may still be null; `String` makes "null" of it where a
 * method call would throw.
 */
const idsOf = (tracks: readonly (LocalTrack | null | undefined)[]): string[] => tracks.map(String);

export function publish(
  client: OrvanaRTCClient,
  wanted: LocalTrack | LocalTrack[],
  isUserAction: boolean,
): Promise<void> {
  const tracks = listOf(wanted);
  const ids = idsOf(tracks).join(',');
  const tag = `[${client._clientId}]`;
  return reported(client, 'PUBLISH', idsOf(tracks), async () => {
    // Checked inside the callback, so that a refusal passes through `reported` just as a later
    // failure does.
    checkTracks(client, tracks, isUserAction);
    logger.info(`${tag} Publishing tracks, id ${ids}`);
    await configDistribute.awaitConfigDistributeComplete();
    // Comes after the wait because `follow` reads the bitrate limit from the configuration, and
    // before the lock so that a track switched off while it queues is noticed.
    if (isUserAction) for (const track of tracks) follow(client, track);
    const unlock = await client._publishMutex.lock();
    try {
      // Whoever closed or disabled a track while it waited for its turn doesn't want it sent.
      const wanted = tracks.filter((track) => track._enabled && !track._isClosed);
      // With nothing left to send the call still succeeds and still completes the dual stream.
      if (wanted.length) await publishHighStream(client, wanted);
      await completeDualStream(client);
      logger.info(`${tag} Publish success, id ${ids}`);
    } catch (error) {
      // Internal calls keep the binding when they fail, so the track can ask again the next time
      // it is switched on.
      if (isUserAction) stopFollowing(client, tracks);
      logger.error(`${tag} publish error`, errorText(error));
      throw error;
    } finally {
      unlock();
    }
  });
}

function checkTracks(client: OrvanaRTCClient, tracks: LocalTrack[], isUserAction: boolean): void {
  if (!tracks.length) throw new OrvanaRTCError(ErrorCode.INVALID_PARAMS, 'track list is empty');
  if (client._config.mode === 'live' && client._gateway.role === 'audience')
    throw new OrvanaRTCError(ErrorCode.INVALID_OPERATION, 'audience can not publish stream');
  for (const track of tracks) {
    if (!(track instanceof LocalTrack))
      throw new OrvanaRTCError(ErrorCode.INVALID_PARAMS, 'pamameter is not local track');
    // An internal call with a disabled track passes here and is sorted out by the filter in
    // `publish`.
    if (isUserAction && !track._enabled) {
      const text = `can not publish a disabled track: ${track.getTrackId()}`;
      throw new OrvanaRTCError(ErrorCode.TRACK_IS_DISABLED, text);
    }
  }
}

/** From now on the track leaves the channel when it is switched off, and comes back when it is on again. */
function follow(client: OrvanaRTCClient, track: LocalTrack): void {
  // Stands before the early return below, so publishing a bound track again still applies the
  // current limit. A failure is only logged and doesn't stop the publishing.
  const limit = configDistribute.getBitrateLimit();
  if (limit && track instanceof LocalVideoTrack)
    track
      .setBitrateLimit(limit.uplink)
      .catch((error) => logger.warning(`[${client._clientId}] set bitrate limit error`, errorText(error)));
  // A second pair of listeners would publish twice for one event, and its undo function would
  // replace the one that can remove the first pair.
  if (client._bindEnabledTracks.has(track)) return;
  type Answer = () => void;
  type Fail = (error: unknown) => void;
  // The track hears of the outcome through `answer` and `fail`. `false` matters here and in
  // `onDisable`: as a user action, the unpublish would end in `stopFollowing`, and the track could
  // no longer come back.
  const onEnable = (_: unknown, answer: Answer, fail: Fail) =>
    void client.publish(track, false).then(answer, fail);
  const onDisable = (_: unknown, answer: Answer, fail: Fail) =>
    void client.unpublish(track, false).then(answer, fail);
  track.on('@need_add_track', onEnable);
  track.on('@need_remove_track', onDisable);
  client._bindEnabledTracks.set(track, () => {
    track.off('@need_add_track', onEnable);
    track.off('@need_remove_track', onDisable);
  });
}

function stopFollowing(client: OrvanaRTCClient, tracks: LocalTrack[]): void {
  for (const track of tracks) {
    // A track that was never bound, or is listed twice, has no entry here and is passed over.
    client._bindEnabledTracks.get(track)?.();
    client._bindEnabledTracks.delete(track);
  }
}

async function publishHighStream(client: OrvanaRTCClient, tracks: LocalTrack[]): Promise<void> {
  const joinInfo = checkMayPublish(client);
  checkRelays(client);
  logger.debug(`[${client._clientId}] publish high stream`);
  const kept = client._highStream;
  // A stream that is still connecting takes the tracks as well; only a disconnected one is
  // replaced.
  if (kept && kept.connectionState !== 'disconnected') return kept.addTracks(tracks);
  // Of a stream whose reconnection has failed only the tracks are of use.
  const left = client.localTracks;
  if (kept) await closeStreams(client);
  const stream = new LocalTrackPublisher(client._statsCollector, joinInfo, client._config.codec, false);
  // With `left` [a, b] and `tracks` [b, c], b stands in both lists, hence `uniqueItems` on the
  // joined list.
  await openStream(client, 'high', stream, uniqueItems([...left, ...tracks]));
}

function checkRelays({ _turnServer }: OrvanaRTCClient): void {
  const { FORCE_TURN, TURN_ENABLE_TCP, TURN_ENABLE_UDP } = SdkParameters;
  if (_turnServer.mode === 'auto' && FORCE_TURN && !TURN_ENABLE_TCP && !TURN_ENABLE_UDP)
    throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'force TURN With No TURN Configuration');
}

/** Whether both hold the same tracks, each as often as the other. */
function isSameSet(tracks: readonly unknown[], others: readonly unknown[]): boolean {
  // Equal lengths alone don't do: [a, a, b] and [a, b, b] both have three items, but a counts 2
  // against 1. As the lengths agree, checking the items of `others` also rules out strangers in
  // `tracks`. Two empty lists are the same.
  const count = (list: readonly unknown[], item: unknown) => list.filter((each) => each === item).length;
  return (
    tracks.length === others.length && others.every((item) => count(tracks, item) === count(others, item))
  );
}

export async function unpublish(
  client: OrvanaRTCClient,
  wanted: LocalTrack | LocalTrack[] | undefined,
  isUserAction: boolean,
): Promise<void> {
  const tag = `[${client._clientId}]`;
  if (!client._highStream) {
    // The stream has ended when its last track was switched off. That one would bring it back.
    const switchedOff = listOf(wanted ?? []).filter((track) => !track._enabled);
    if (isUserAction) stopFollowing(client, switchedOff);
    return logger.warning(`${tag} Could not find tracks to unpublish`);
  }
  const published = client.localTracks;
  const tracks = wanted ? listOf(wanted) : published;
  // Order doesn't matter: with [a, b] published, [b, a] closes everything. Without `wanted` the
  // list is compared with itself, which gives true too.
  const isClosePC = isSameSet(tracks, published);
  const ids = idsOf(tracks).join(',');
  await reported(client, 'UNPUBLISH', idsOf(tracks), async () => {
    logger.info(`${tag} Unpublish tracks, tracks ${ids}, isClosePC: ${isClosePC}`);
    // Closing everything doesn't queue, so a publish that holds the mutex can't delay it. Removing
    // single tracks has to take its turn.
    const unlock = isClosePC ? undefined : await client._publishMutex.lock();
    try {
      await stopSending(client, tracks, isClosePC, isUserAction);
    } catch (error) {
      // An aborted operation counts as done: the code goes on to unbind the tracks and log
      // success. After any other error the bindings stay.
      if (!hasCode(error, ErrorCode.OPERATION_ABORTED)) {
        logger.error(`${tag} unpublish error`, errorText(error));
        throw error;
      }
      logger.debug(`${tag} ignore unpub operation abort`);
    } finally {
      unlock?.();
    }
    if (isUserAction) stopFollowing(client, tracks);
    logger.info(`${tag} Unpublish success,tracks ${ids}`);
  });
}

async function stopSending(
  client: OrvanaRTCClient,
  tracks: LocalTrack[],
  isClosePC: boolean,
  isUserAction: boolean,
): Promise<void> {
  // Read again, because the stream may have gone while the call waited for the mutex.
  const high = client._highStream;
  if (!high) return logger.warning(`[${client._clientId}] Could not find tracks to unpublish`);
  if (isClosePC) return closeStreams(client);
  if (tracks.some((track) => track.trackMediaType === 'video')) await closeLowStream(client);
  await high.removeTracks(tracks, isUserAction);
  // One that only lost its way keeps its other tracks: the next publish takes them over.
  if (high.connectionState !== 'disconnected' || high.getAllTracks().length) return;
  // During the wait for `removeTracks` another stream may have taken this place; that one mustn't
  // be cleared.
  if (client._highStream !== high) return;
  client._highStream = undefined;
  client._lowStream = undefined;
}
