import { steadyNow } from '../../../base/steady-now';
import { errorText, logger, MediaElementStatus } from '../../foundation';
import { FreezeCounter } from './freeze-counter';

/** ms between two looks for the size of a picture that has just begun. */
const DIMENSIONS_INTERVAL = 500;
/** Pixels; browsers show a source without frames as a picture of 2 by 2. */
const EMPTY_PICTURE = 4;

export interface VideoPlayOptions {
  /** "contain" shows the whole picture, "cover" fills the container and crops. */
  fit?: 'contain' | 'cover';
  /** Left and right swapped, as in a looking glass. */
  mirror?: boolean;
}

export interface VideoPlayerConfig extends VideoPlayOptions {
  trackId: string;
  element: HTMLElement;
}

export const blankFrame = () => new ImageData(2, 2);

/** Events that only name the element's new state. */
const STATUS_EVENTS = {
  canplay: MediaElementStatus.CANPLAY,
  stalled: MediaElementStatus.STALLED,
  suspend: MediaElementStatus.SUSPEND,
  waiting: MediaElementStatus.WAITING,
  abort: MediaElementStatus.ABORT,
  emptied: MediaElementStatus.EMPTIED,
  ended: MediaElementStatus.ENDED,
};

/** Shows one video track in an element of the page and watches how it plays. */
export class VideoPlayer {
  onFirstVideoFrameDecoded?: () => void;
  private readonly trackId: string;
  private slot: HTMLElement;
  private videoTrack?: MediaStreamTrack;
  private readonly videoElement = document.createElement('video');
  private _videoElementStatus: MediaElementStatus = MediaElementStatus.NONE;
  private dimensionsTimer?: ReturnType<typeof setTimeout>;
  private readonly freezes = new FreezeCounter();
  private readonly disposed = new AbortController();

  constructor(config: VideoPlayerConfig) {
    this.slot = config.element;
    this.trackId = config.trackId;
    // Sound has elements of its own, and browsers refuse to start a video that may be loud.
    Object.assign(this.videoElement, { autoplay: true, muted: true, playsInline: true });
    Object.assign(this.videoElement.style, { display: 'block', width: '100%', height: '100%' });
    this.listen();
    this.updateConfig(config);
    this.videoElementStatus = MediaElementStatus.INIT;
  }

  get videoElementStatus(): MediaElementStatus {
    return this._videoElementStatus;
  }

  set videoElementStatus(status: MediaElementStatus) {
    if (status === this._videoElementStatus) return;
    logger.debug(
      `[track-${this.trackId}] video-element-status change ${this._videoElementStatus} => ${status}`,
    );
    this._videoElementStatus = status;
  }

  get freezeTimeCounterList(): number[] {
    return this.freezes.freezeTimeCounterList;
  }

  /** Another container counts from the next `play` on. */
  updateConfig({ element, fit = 'contain', mirror = false }: VideoPlayerConfig): void {
    this.slot = element;
    this.videoElement.style.objectFit = fit;
    this.videoElement.style.transform = mirror ? 'scaleX(-1)' : '';
  }

  updateVideoTrack(track: MediaStreamTrack): void {
    if (this.videoTrack === track) return;
    this.videoTrack = track;
    this.videoElement.srcObject = new MediaStream([track]);
  }

  play(): void {
    if (this.videoElement.parentNode !== this.slot) this.slot.append(this.videoElement);
    this.start();
  }

  /** RGBA pixels in the size of the picture; 2 by 2 blank ones before the first frame. */
  getCurrentFrame(): ImageData {
    const { videoWidth: width, videoHeight: height } = this.videoElement;
    const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d');
    if (!context || !width || !height) return blankFrame();
    context.drawImage(this.videoElement, 0, 0);
    return context.getImageData(0, 0, width, height);
  }

  destroy(): void {
    this.disposed.abort();
    clearTimeout(this.dimensionsTimer);
    this.videoElement.srcObject = null;
    this.videoElement.remove();
    this.videoElementStatus = MediaElementStatus.DESTROYED;
  }

  private start(): void {
    this.videoElement.play().catch((failure: Error) => {
      // A new source or `destroy` ends a pending start; the new source starts by itself.
      if (failure.name !== 'NotAllowedError' || this.disposed.signal.aborted) return;
      logger.warning(`[track-${this.trackId}] play warning:`, errorText(failure));
      this.videoElementStatus = MediaElementStatus.ERROR;
      this.startOnGesture();
    });
  }

  /** Phones that save power refuse even silent videos until they are touched. */
  private startOnGesture(): void {
    const options = { once: true, capture: true, signal: this.disposed.signal };
    window.addEventListener('click', () => this.start(), options);
  }

  private on(event: keyof HTMLVideoElementEventMap, handle: () => void): void {
    this.videoElement.addEventListener(event, handle, { signal: this.disposed.signal });
  }

  private listen(): void {
    for (const event of ['play', 'playing'] as const) this.on(event, () => this.handlePlaying());
    for (const [event, status] of Object.entries(STATUS_EVENTS))
      this.on(event as keyof typeof STATUS_EVENTS, () => (this.videoElementStatus = status));
    this.on('loadeddata', () => this.onFirstVideoFrameDecoded?.());
    this.on('pause', () => this.handlePause());
    this.on('timeupdate', () => this.freezes.timeUpdated(steadyNow()));
  }

  private handlePlaying(): void {
    if (this.dimensionsTimer === undefined) this.lookForDimensions();
    this.videoElementStatus = MediaElementStatus.PLAYING;
  }

  /** Browsers pause a video that leaves the page for a moment, and when they save power. */
  private handlePause(): void {
    this.videoElementStatus = MediaElementStatus.PAUSED;
    if (this.videoTrack?.readyState !== 'live') return;
    logger.debug(`[track-${this.trackId}] video element paused, auto resume`);
    this.start();
  }

  private lookForDimensions(): void {
    const { videoWidth, videoHeight } = this.videoElement;
    this.dimensionsTimer = undefined;
    if (videoWidth * videoHeight > EMPTY_PICTURE)
      logger.debug(`[${this.trackId}] current video dimensions:`, videoWidth, videoHeight);
    else this.dimensionsTimer = setTimeout(() => this.lookForDimensions(), DIMENSIONS_INTERVAL);
  }
}
