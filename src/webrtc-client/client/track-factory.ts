/*
 * Creates the local tracks of a client from a camera, a microphone, the screen, a sound file or a
 * MediaStreamTrack that the application already has. The factories that must wait run inside
 * `creating`, which opens a report, awaits the work and closes the report with the new ids or the
 * error. A capture draws its track id first, asks the browser, checks that the wanted kind arrived
 * and then wraps the track with its options. The custom factories have nothing to wait for, so
 * they return at once and report afterwards. Nothing is kept here between calls.
 */
import {
  ErrorCode,
  errorText,
  logger,
  OrvanaRTCError,
  resolveAudioEncoderConfig,
  resolveScreenEncoderConfig,
  resolveSvcConfig,
  SvcPresets,
  TrackHint,
  type AudioEncoderConfiguration,
  type OptimizationMode,
  type SvcConfig,
  type VideoEncoderConfiguration,
} from '../foundation';
import { ApiTag } from '../foundation/reporting/api-invoke';
import { ApiName } from '../foundation/reporting/api-names';
import { reporter } from '../foundation/reporting/event-reporter';
import {
  buildCameraConstraints,
  buildMicrophoneConstraints,
  CameraVideoTrack,
  captureScreen,
  getUserMediaWithRetry,
  LocalAudioTrack,
  LocalVideoTrack,
  MicrophoneAudioTrack,
  newTrackId,
  onDemand,
  type BufferSourceAudioTrack,
  type BufferSourceConfig,
  type CameraOptions,
  type MicrophoneOptions,
  type ScreenAudioChoice,
} from '../media';

export interface CustomVideoConfig {
  mediaStreamTrack: MediaStreamTrack;
  /** Kbps. */
  bitrateMin?: number;
  bitrateMax?: number;
  optimizationMode?: OptimizationMode;
  /** A record, or the name of a preset. */
  scalabiltyMode?: SvcConfig | string;
}

export interface CustomAudioConfig {
  mediaStreamTrack: MediaStreamTrack;
  /** A record, or the name of a preset. */
  encoderConfig?: AudioEncoderConfiguration | string;
}

export interface ScreenVideoConfig {
  /** A record, or the name of a screen encoder preset. */
  encoderConfig?: VideoEncoderConfiguration | string;
}

/** A new record each time: a track writes into its options the device that it is switched to. */
const defaultCamera = (): CameraOptions => ({ encoderConfig: '480p_1' });

/** What the browser's encoder is told to care for in the picture. */
const CONTENT_HINTS: Record<OptimizationMode, string> = { motion: 'motion', detail: 'detail', balanced: '' };

/**
 * Without a mode the preset 1SL1TL applies, so a track is built with a resolved record and not
 * with a bare preset name.
 */
const layersOf = (mode?: SvcConfig | string): SvcConfig => resolveSvcConfig(mode ?? SvcPresets['1SL1TL']);

/** Runs one of the factories. Its report names the new tracks instead of holding them. */
async function creating<T>(
  name: keyof typeof ApiName,
  options: unknown[],
  create: () => Promise<T>,
  idsOf: (made: T) => unknown,
): Promise<T> {
  // Opened before `create` runs, so that a failed attempt shows up in the reports too.
  const report = reporter.reportApiInvoke(null, { name: ApiName[name], options, tag: ApiTag.TRACER });
  try {
    // The await has to stay inside the try: returning the bare promise would let a rejection slip
    // past the catch, and the report would get no outcome.
    const made = await create();
    report.onSuccess(idsOf(made));
    return made;
  } catch (error) {
    report.onError(error);
    // Thrown on unchanged, so the caller sees the same error as the report.
    throw error;
  }
}

/**
 * Builds the error for a stream that lacks a wanted kind, and first stops the tracks that did
 * arrive. Without that a device would stay in use though nobody holds its track. It only returns
 * the error; throwing it is up to the caller.
 */
function missing(stream: MediaStream, message: string): OrvanaRTCError {
  for (const track of stream.getTracks()) track.stop();
  return new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, message).print();
}

/**
 * The argument list that both wrappers below share. They spread it into their parameters, so its
 * order is the order in which they are called.
 */
type Captured<T> = [track: MediaStreamTrack, options: T, trackId: string];

function toCameraTrack(...[track, options, trackId]: Captured<CameraOptions>): CameraVideoTrack {
  const { optimizationMode, scalabiltyMode } = options;
  // Only a given mode touches the hint; without one the track keeps what it came with.
  if (optimizationMode) track.contentHint = CONTENT_HINTS[optimizationMode];
  const layers = layersOf(scalabiltyMode);
  // Derived from the same options as the capture request. If the two calls drifted apart, the
  // track would hold other constraints than those it was captured with.
  const constraints = buildCameraConstraints(options);
  return new CameraVideoTrack(track, options, constraints, layers, optimizationMode, trackId);
}

/**
 * The options are handed on as the caller's own record; no copy is made here.
 */
const toMicrophoneTrack = (...[track, options, trackId]: Captured<MicrophoneOptions>): MicrophoneAudioTrack =>
  new MicrophoneAudioTrack(track, options, buildMicrophoneConstraints(options), trackId);

/**
 * The report gets a shallow copy of the options, because the original goes into the track, which
 * may later write another device into it.
 */
export const createCameraVideoTrack = (options = defaultCamera()): Promise<CameraVideoTrack> =>
  creating(
    'CREATE_CAM_VIDEO_TRACK',
    [{ ...options }],
    async () => {
      // Drawn before the capture, so that one id links the log lines, the request and the finished
      // track, even when the request fails.
      const trackId = newTrackId();
      logger.info('start create camera video track with config', JSON.stringify(options), 'trackId', trackId);
      const stream = await getUserMediaWithRetry({ video: buildCameraConstraints(options) }, trackId);
      // Takes the first video track; an empty list leaves `track` undefined, which the next line
      // turns into an error.
      const [track] = stream.getVideoTracks();
      if (!track) throw missing(stream, 'can not find track in media stream');
      const created = toCameraTrack(track, options, trackId);
      logger.info('create camera video success, trackId:', trackId);
      return created;
    },
    (track) => track.getTrackId(),
  );

export const createMicrophoneAudioTrack = (options: MicrophoneOptions = {}): Promise<MicrophoneAudioTrack> =>
  creating(
    'CREATE_MIC_AUDIO_TRACK',
    [options],
    async () => {
      const trackId = newTrackId();
      const config = JSON.stringify(options);
      logger.info('start create microphone audio track with config', config, 'trackId', trackId);
      const stream = await getUserMediaWithRetry({ audio: buildMicrophoneConstraints(options) }, trackId);
      const [track] = stream.getAudioTracks();
      if (!track) throw missing(stream, 'can not find track in media stream');
      const created = toMicrophoneTrack(track, options, trackId);
      logger.info('create microphone audio track success, trackId:', trackId);
      return created;
    },
    (track) => track.getTrackId(),
  );

/** One question of the browser to the user instead of two. */
export const createMicrophoneAndCameraTracks = (
  microphoneOptions: MicrophoneOptions = {},
  cameraOptions = defaultCamera(),
): Promise<[MicrophoneAudioTrack, CameraVideoTrack]> =>
  creating(
    'CREATE_MIC_AND_CAM_TRACKS',
    [microphoneOptions, cameraOptions],
    async () => {
      // One id for each track, although a single request serves both.
      const [audioId, videoId] = [newTrackId(), newTrackId()];
      const names = `create camera video track(${videoId}) and microphone audio track(${audioId})`;
      const configs = `audio: ${JSON.stringify(microphoneOptions)}, video: ${JSON.stringify(cameraOptions)}`;
      logger.info(`start ${names} with config, ${configs}`);
      const request = {
        audio: buildMicrophoneConstraints(microphoneOptions),
        video: buildCameraConstraints(cameraOptions),
      };
      // The request is known by both ids: a and b are passed as `a-b`.
      const stream = await getUserMediaWithRetry(request, `${audioId}-${videoId}`);
      const [[audio], [video]] = [stream.getAudioTracks(), stream.getVideoTracks()];
      // Both or nothing: if only the microphone came, `missing` stops it before the error is
      // thrown, so no half result stays captured.
      if (!audio || !video) throw missing(stream, 'can not find tracks in media stream');
      const microphone = toMicrophoneTrack(audio, microphoneOptions, audioId);
      const camera = toCameraTrack(video, cameraOptions, videoId);
      logger.info(`${names} success`);
      // The microphone comes first, as in the parameters, and the reported ids keep that order.
      return [microphone, camera];
    },
    (tracks) => tracks.map((track) => track.getTrackId()),
  );

/** What the user picks in the browser's own dialog. Both tracks end when he stops sharing. */
export function createScreenVideoTrack(
  config: ScreenVideoConfig,
  audioChoice: 'enable',
): Promise<[LocalVideoTrack, LocalAudioTrack]>;
/**
 * Leaving the choice out means "disable", hence the single track.
 */
export function createScreenVideoTrack(
  config?: ScreenVideoConfig,
  audioChoice?: 'disable',
): Promise<LocalVideoTrack>;
/**
 * For a choice that is known only at run time: the caller has to tell a lone track from a pair,
 * for instance with `Array.isArray`.
 */
export function createScreenVideoTrack(
  config?: ScreenVideoConfig,
  audioChoice?: ScreenAudioChoice,
): Promise<LocalVideoTrack | [LocalVideoTrack, LocalAudioTrack]>;
export function createScreenVideoTrack(
  config: ScreenVideoConfig = {},
  audioChoice: ScreenAudioChoice = 'disable',
): Promise<LocalVideoTrack | [LocalVideoTrack, LocalAudioTrack]> {
  const create = async () => {
    const trackId = newTrackId();
    // A preset name or a record becomes one record here, which serves the capture as well as the
    // track. As this runs inside `create`, an error thrown by it is reported too.
    const encoderConfig = resolveScreenEncoderConfig(config.encoderConfig ?? '1080p');
    logger.info('start create screen video track with config', config, 'trackId', trackId);
    const screen = await captureScreen(encoderConfig, audioChoice, trackId);
    // The screen config has no field for layers or optimization, so the default layers apply and
    // the mode stays undefined.
    const video = new LocalVideoTrack(screen.video, encoderConfig, layersOf(), undefined, trackId);
    // Marked before the track is handed out, so no caller gets a screen track without the hint.
    video._hints.push(TrackHint.SCREEN_TRACK);
    logger.info('create screen video track success, trackId:', trackId);
    // Decided by what the capture delivered and not by `audioChoice`: the result is a pair only
    // when there is audio to put in it.
    if (!screen.audio) return video;
    // The cast keeps this a tuple; the bare literal would be inferred as an array of mixed tracks
    // and not fit the declared result.
    return [video, new LocalAudioTrack(screen.audio, {})] as [LocalVideoTrack, LocalAudioTrack];
  };
  return creating('CREATE_SCREEN_VIDEO_TRACK', [config, audioChoice], create, (made) =>
    Array.isArray(made) ? made.map((track) => track.getTrackId()) : made.getTrackId(),
  );
}

/** A track that plays a sound file. */
export const createBufferSourceAudioTrack = (config: BufferSourceConfig): Promise<BufferSourceAudioTrack> =>
  creating(
    'CREATE_BUFFER_AUDIO_TRACK',
    [{ ...config }],
    async () =>
      (await onDemand(import('../media/buffer-source/open-buffer-source'))).openBufferSource(config),
    (track) => track.getTrackId(),
  );

/** From now on the others don't hear through the microphone what this element of the page plays. */
export function processExternalMediaAEC(element: HTMLMediaElement): void {
  // Loaded on first use. The caller gets no promise, so a failed load or start shows only in the
  // log.
  import('../media/echo/external-media')
    .then(({ cancelEchoOf }) => cancelEchoOf(element))
    .catch((error) => logger.error('can not start echo cancellation', errorText(error)));
}

/**
 * Wraps a track that exists already, so no promise is needed. The report comes last; an error
 * thrown while resolving the layers reaches the caller without one.
 */
export function createCustomVideoTrack(config: CustomVideoConfig): LocalVideoTrack {
  const { mediaStreamTrack, bitrateMax, bitrateMin, optimizationMode, scalabiltyMode } = config;
  const layers = layersOf(scalabiltyMode);
  // The bitrate bounds are all that the encoder settings hold here; a bound that wasn't given is
  // present as undefined.
  const encoderConfig = { bitrateMax, bitrateMin };
  const track = new LocalVideoTrack(mediaStreamTrack, encoderConfig, layers, optimizationMode, newTrackId());
  reportCustomTrack('CREATE_CUSTOM_VIDEO_TRACK', 'video', config, track);
  return track;
}

export function createCustomAudioTrack(config: CustomAudioConfig): LocalAudioTrack {
  // A missing config is resolved from an empty record, so the track gets a resolved result either
  // way.
  const encoderConfig = resolveAudioEncoderConfig(config.encoderConfig ?? {});
  const track = new LocalAudioTrack(config.mediaStreamTrack, encoderConfig, newTrackId());
  reportCustomTrack('CREATE_CUSTOM_AUDIO_TRACK', 'audio', config, track);
  return track;
}

/**
 * Runs once the track exists, so the report is opened and closed as a success in one step.
 */
function reportCustomTrack(
  name: keyof typeof ApiName,
  kind: string,
  config: CustomAudioConfig | CustomVideoConfig,
  track: LocalAudioTrack | LocalVideoTrack,
): void {
  const trackId = track.getTrackId();
  const request = { name: ApiName[name], options: [config], tag: ApiTag.TRACER };
  reporter.reportApiInvoke(null, request).onSuccess(trackId);
  logger.info(`create custom ${kind} track success with config`, config, 'trackId', trackId);
}
