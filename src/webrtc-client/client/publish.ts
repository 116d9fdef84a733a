import {
  CapabilityFlags,
  ErrorCode,
  errorText,
  logger,
  OrvanaRTCError,
  SdkParameters,
  uniqueItems,
  type JoinInfo,
  type LocalTrackPublisherFace,
  type LowStreamParameter,
} from '../foundation';
import { reporter } from '../foundation/reporting/event-reporter';
import { LocalTrack, LocalVideoTrack } from '../media';
import { configDistribute } from '../signalling/access';
import { LocalTrackPublisher } from '../transport';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import { watchMedia } from './reconnection';
import { reported } from './reported';

/** Kbps in `bitrate`. */
const DEFAULT_LOW_STREAM = { width: 160, height: 120, framerate: 15, bitrate: 50 };

const listOf = (tracks: LocalTrack | LocalTrack[]): LocalTrack[] =>
  Array.isArray(tracks) ? tracks : [tracks];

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
    checkTracks(client, tracks, isUserAction);
    logger.info(`${tag} Publishing tracks, id ${ids}`);
    await configDistribute.awaitConfigDistributeComplete();
    if (isUserAction) for (const track of tracks) follow(client, track);
    const unlock = await client._publishMutex.lock();
    try {
      await publishStreams(client, tracks);
      logger.info(`${tag} Publish success, id ${ids}`);
    } catch (error) {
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
    if (isUserAction && !track._enabled) {
      const text = `can not publish a disabled track: ${track.getTrackId()}`;
      throw new OrvanaRTCError(ErrorCode.TRACK_IS_DISABLED, text);
    }
  }
}

/** From now on the track leaves the channel when it is switched off, and comes back when it is on again. */
function follow(client: OrvanaRTCClient, track: LocalTrack): void {
  const limit = configDistribute.getBitrateLimit();
  if (limit && track instanceof LocalVideoTrack)
    track
      .setBitrateLimit(limit.uplink)
      .catch((error) => logger.warning(`[${client._clientId}] set bitrate limit error`, errorText(error)));
  if (client._bindEnabledTracks.has(track)) return;
  type Answer = () => void;
  type Fail = (error: unknown) => void;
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
    client._bindEnabledTracks.get(track)?.();
    client._bindEnabledTracks.delete(track);
  }
}

async function publishStreams(client: OrvanaRTCClient, tracks: LocalTrack[]): Promise<void> {
  const high = await publishHighStream(client, tracks);
  const video = videoOf(high);
  if (client._isDualStreamEnabled && video && !client._lowStream) await publishLowStream(client, video);
}

const videoOf = (stream: LocalTrackPublisherFace): LocalVideoTrack | undefined =>
  stream.videoTrack as LocalVideoTrack | undefined;

function checkJoined({ _joinInfo, connectionState }: OrvanaRTCClient): JoinInfo {
  const refuse = (text: string) => new OrvanaRTCError(ErrorCode.INVALID_OPERATION, text);
  if (!_joinInfo) throw refuse("Can't publish stream, haven't joined yet!");
  if (connectionState !== 'CONNECTED' && connectionState !== 'RECONNECTING')
    throw refuse(`can not publish stream in ${connectionState} state`);
  return _joinInfo;
}

function checkRelays({ _turnServer }: OrvanaRTCClient): void {
  const { FORCE_TURN, TURN_ENABLE_TCP, TURN_ENABLE_UDP } = SdkParameters;
  if (_turnServer.mode === 'auto' && FORCE_TURN && !TURN_ENABLE_TCP && !TURN_ENABLE_UDP)
    throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'force TURN With No TURN Configuration');
}

async function publishHighStream(
  client: OrvanaRTCClient,
  tracks: LocalTrack[],
): Promise<LocalTrackPublisherFace> {
  const joinInfo = checkJoined(client);
  checkRelays(client);
  logger.debug(`[${client._clientId}] publish high stream`);
  const kept = client._highStream;
  if (kept && kept.connectionState !== 'disconnected') {
    await kept.addTracks(tracks);
    return kept;
  }
  const all = kept ? uniqueItems([...(await abandon(kept)), ...tracks]) : tracks;
  const { _statsCollector, _config } = client;
  const stream = new LocalTrackPublisher(_statsCollector, joinInfo, _config.codec, false);
  client._highStream = stream;
  try {
    await stream.addTracks(all);
    await client._gateway.publish(stream, 'high');
  } catch (error) {
    if (client._highStream === stream) client._highStream = undefined;
    await stream.closeP2PConnection();
    throw error;
  }
  watchMedia(client, stream);
  return stream;
}

/** Of a stream whose reconnection has failed only the tracks are of use. */
async function abandon(stream: LocalTrackPublisherFace): Promise<LocalTrack[]> {
  const tracks = stream.getAllTracks() as LocalTrack[];
  await stream.closeP2PConnection();
  return tracks;
}

async function publishLowStream(client: OrvanaRTCClient, video: LocalVideoTrack): Promise<void> {
  const joinInfo = checkJoined(client);
  const { _clientId, _highStream: high, _statsCollector, _config } = client;
  if (high?.connectionState !== 'connected')
    throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'Could not find high stream');
  if (client._lowStream) {
    const text = `[${_clientId}] Can't publish low stream when stream already publish`;
    throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, text);
  }
  logger.debug(`[${_clientId}] publish low stream`);
  const stream = new LocalTrackPublisher(_statsCollector, joinInfo, _config.codec, true);
  client._lowStream = stream;
  capLowStream(client);
  stream.lowStreamParameter = client._lowStreamParameter;
  try {
    await stream.addTracks([video]);
    await client._gateway.publish(stream, 'low');
  } catch (error) {
    if (client._lowStream === stream) client._lowStream = undefined;
    await stream.closeP2PConnection();
    throw error;
  }
  high.lowStreamConnection = stream;
  watchMedia(client, stream);
}

/** The service may allow the low stream less than the application wants. */
function capLowStream(client: OrvanaRTCClient): void {
  const allowed = configDistribute.getLowStreamConfigDistribute()?.bitrate;
  if (!allowed) return;
  const parameter = client._lowStreamParameter ?? { ...DEFAULT_LOW_STREAM };
  const { bitrate = DEFAULT_LOW_STREAM.bitrate } = parameter;
  client._lowStreamParameter = { ...parameter, bitrate: Math.min(bitrate, allowed) };
}

async function closeLowStream(client: OrvanaRTCClient): Promise<void> {
  const low = client._lowStream;
  if (!low) return;
  await low.closeP2PConnection();
  client._lowStream = undefined;
  if (client._highStream) client._highStream.lowStreamConnection = undefined;
}

/** Whether both hold the same tracks, each as often as the other. */
function isSameSet(tracks: readonly unknown[], others: readonly unknown[]): boolean {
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
  if (!client._highStream) return logger.warning(`${tag} Could not find tracks to unpublish`);
  const published = client.localTracks;
  const tracks = wanted ? listOf(wanted) : published;
  const isClosePC = isSameSet(tracks, published);
  const ids = idsOf(tracks).join(',');
  await reported(client, 'UNPUBLISH', idsOf(tracks), async () => {
    logger.info(`${tag} Unpublish tracks, tracks ${ids}, isClosePC: ${isClosePC}`);
    const unlock = isClosePC ? undefined : await client._publishMutex.lock();
    try {
      await stopSending(client, tracks, isClosePC, isUserAction);
    } catch (error) {
      if (!(error instanceof OrvanaRTCError) || error.code !== ErrorCode.OPERATION_ABORTED) {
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
  const high = client._highStream;
  if (!high) return logger.warning(`[${client._clientId}] Could not find tracks to unpublish`);
  if (tracks.some((track) => track.trackMediaType === 'video')) await closeLowStream(client);
  if (isClosePC) await high.closeP2PConnection();
  else await high.removeTracks(tracks, isUserAction);
  // One that only lost its way keeps its other tracks: the next publish takes them over.
  if (high.connectionState !== 'disconnected' || high.getAllTracks().length) return;
  if (client._highStream !== high) return;
  client._highStream = undefined;
  client._lowStream = undefined;
}

export const setLowStreamParameter = (client: OrvanaRTCClient, parameter: LowStreamParameter): void =>
  reported(client, 'SET_LOW_STREAM_PARAMETER', [parameter], () => {
    client._lowStreamParameter = { ...parameter };
  });

function reportSwitch({ _sessionId }: OrvanaRTCClient, isdual: boolean, succ: boolean): void {
  if (_sessionId) reporter.streamSwitch(_sessionId, { isdual, succ });
}

export const enableDualStream = (client: OrvanaRTCClient): Promise<void> =>
  reported(client, 'ENABLE_DUAL_STREAM', undefined, async () => {
    if (!CapabilityFlags.supportDualStream) {
      reportSwitch(client, true, false);
      throw new OrvanaRTCError(ErrorCode.NOT_SUPPORTED, 'Your browser is not support dual stream');
    }
    if (client._isDualStreamEnabled)
      throw new OrvanaRTCError(ErrorCode.INVALID_OPERATION, 'Dual stream is already enabled');
    const high = client._highStream;
    const video = high?.connectionState === 'connected' && videoOf(high);
    try {
      if (video) await publishLowStream(client, video);
    } catch (error) {
      reportSwitch(client, true, false);
      throw error;
    }
    client._isDualStreamEnabled = true;
    reportSwitch(client, true, true);
    logger.info(`[${client._clientId}] enable dual stream`);
  });

export const disableDualStream = (client: OrvanaRTCClient): Promise<void> =>
  reported(client, 'DISABLE_DUAL_STREAM', undefined, async () => {
    try {
      await closeLowStream(client);
    } catch (error) {
      reportSwitch(client, false, false);
      throw error;
    }
    client._isDualStreamEnabled = false;
    reportSwitch(client, false, true);
    logger.info(`[${client._clientId}] disable dual stream`);
  });
