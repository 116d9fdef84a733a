import { steadyNow } from '../../base/steady-now';
import {
  BrowserName,
  ErrorCode,
  getBrowserInfo,
  logger,
  OrvanaRTCError,
  startTimerLoop,
} from '../foundation';
import { LocalAudioTrack, LocalVideoTrack, RemoteAudioTrack, RemoteVideoTrack } from '../media';
import { reported } from './reported';

/** Ms. A shorter wait than the least would judge a device before it delivers. */
const DEFAULT_TIMEOUT = 5000;
const LEAST_TIMEOUT = 1000;

/** Ms between two looks at the sound level; silence of an open microphone stays below the range. */
const LEVEL_INTERVAL = 200;
const SILENT_RANGE = 0.0001;

const PICTURES_PER_SECOND = 30;
/** More changes than these: the picture lives. */
const STILL_CHANGES = 4;
const SAMPLE = { width: 160, height: 120 };

type AudioTrack = LocalAudioTrack | RemoteAudioTrack;
type VideoTrack = LocalVideoTrack | RemoteVideoTrack;

const patience = (timeout: number): number => (timeout ? Math.max(timeout, LEAST_TIMEOUT) : timeout);

const labelOf = (track: AudioTrack | VideoTrack): string =>
  'getTrackLabel' in track ? track.getTrackLabel() : 'remote_track';

/** Logs and reports what a check has found. */
function conclude<R extends { result: boolean }>(kind: string, trackId: string, record: R): R {
  logger.info(`[track-${trackId}] check ${kind} track active completed. ${JSON.stringify(record)}`);
  return record;
}

/** Resolves as soon as the sound level moves, else when the time is over. */
function watchLevel(track: AudioTrack, timeout: number): Promise<{ max: number; isActive: boolean }> {
  const start = steadyNow();
  let max = track.getVolumeLevel();
  let min = max;
  return new Promise((resolve) => {
    const timer = setInterval(() => {
      const level = track.getVolumeLevel();
      max = Math.max(max, level);
      min = Math.min(min, level);
      const isActive = max - min > SILENT_RANGE;
      if (!isActive && steadyNow() - start <= timeout) return;
      clearInterval(timer);
      resolve({ max, isActive });
    }, LEVEL_INTERVAL);
  });
}

/** Whether a track carries sound, and not the silence of a muted or broken device. */
export async function checkAudioTrackIsActive(
  track: AudioTrack,
  timeout = DEFAULT_TIMEOUT,
): Promise<boolean> {
  const { result } = await reported(null, 'CHECK_AUDIO_TRACK_IS_ACTIVE', [timeout], async () => {
    if (!(track instanceof LocalAudioTrack || track instanceof RemoteAudioTrack))
      throw new OrvanaRTCError(ErrorCode.INVALID_TRACK, 'the parameter is not a audio track').print();
    const start = steadyNow();
    const { max, isActive } = await watchLevel(track, patience(timeout));
    return conclude('audio', track.getTrackId(), {
      duration: steadyNow() - start,
      deviceLabel: labelOf(track),
      maxVolumeLevel: max,
      result: isActive,
    });
  });
  return result;
}

/** Plays a track where nobody sees it. */
class HiddenPlayer {
  readonly element = document.createElement('video');

  constructor(track: MediaStreamTrack) {
    const { element } = this;
    Object.assign(element, { muted: true, playsInline: true, controls: false, width: 1, height: 1 });
    element.autoplay = true;
    element.srcObject = new MediaStream([track]);
    // Safari decodes only what is on the page.
    if (getBrowserInfo().name === BrowserName.SAFARI) {
      Object.assign(element.style, { opacity: '0.01', position: 'fixed', left: '0', top: '0' });
      document.body.append(element);
    }
    element.play().catch(() => {
      // A track without pictures never starts; the check then finds no change.
    });
  }

  end(): void {
    this.element.pause();
    this.element.remove();
    this.element.srcObject = null;
  }
}

/** Counts how often the picture is another one than at the look before. */
class ChangeCounter {
  count = 0;
  private previous?: Uint8ClampedArray;
  private readonly context: CanvasRenderingContext2D;

  constructor(private readonly source: HTMLVideoElement) {
    const canvas = Object.assign(document.createElement('canvas'), SAMPLE);
    const context = canvas.getContext('2d', { willReadFrequently: true });
    if (!context)
      throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'can not get canvas 2d context.').print();
    this.context = context;
  }

  look(): void {
    const { width, height } = SAMPLE;
    this.context.drawImage(this.source, 0, 0, width, height);
    const { data } = this.context.getImageData(0, 0, width, height);
    if (this.previous && this.differs(data, this.previous)) this.count++;
    this.previous = data;
  }

  /** A third of the picture tells enough, and of that every third byte. */
  private differs(data: Uint8ClampedArray, previous: Uint8ClampedArray): boolean {
    for (let at = 0; at < data.length / 3; at += 3) if (data[at] !== previous[at]) return true;
    return false;
  }
}

/** Resolves with the number of changes: after the one that suffices, else when the time is over. */
function watchPicture(counter: ChangeCounter, timeout: number): Promise<number> {
  return new Promise((resolve) => {
    const end = () => {
      stop();
      clearTimeout(timer);
      resolve(counter.count);
    };
    const timer = setTimeout(end, timeout);
    const stop = startTimerLoop(() => {
      if (counter.count > STILL_CHANGES) end();
      else counter.look();
    }, PICTURES_PER_SECOND);
  });
}

/** Whether a track carries a living picture, and not a still or black one. */
export async function checkVideoTrackIsActive(
  track: VideoTrack,
  timeout = DEFAULT_TIMEOUT,
): Promise<boolean> {
  const { result } = await reported(null, 'CHECK_VIDEO_TRACK_IS_ACTIVE', [timeout], async () => {
    if (!(track instanceof LocalVideoTrack || track instanceof RemoteVideoTrack))
      throw new OrvanaRTCError(ErrorCode.INVALID_TRACK, 'the parameter is not a video track').print();
    const player = new HiddenPlayer(track.getMediaStreamTrack(true));
    const start = steadyNow();
    try {
      const changedPicNum = await watchPicture(new ChangeCounter(player.element), patience(timeout));
      return conclude('video', track.getTrackId(), {
        duration: steadyNow() - start,
        changedPicNum,
        deviceLabel: labelOf(track),
        result: changedPicNum > STILL_CHANGES,
      });
    } finally {
      player.end();
    }
  });
  return result;
}
