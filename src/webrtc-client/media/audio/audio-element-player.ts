import { ErrorCode, errorText, logger, OrvanaRTCError, removeItem, runMicrotask } from '../../foundation';

const FULL_VOLUME = 100;
/** Browsers don't take every one of them for the user's leave: of a touch only the end. */
const RESUMING_GESTURES = ['touchstart', 'mousedown', 'touchend', 'click', 'keydown'];

const elementVolume = (volume: number) => Math.min(Math.max(volume, 0), FULL_VOLUME) / FULL_VOLUME;

/**
 * Plays audio tracks through media elements, one per track. The browser cancels the echo of what
 * it plays there; what leaves the audio graph for the speakers comes back through the microphone.
 */
export class AudioElementPlayer {
  /** Told once for each start that the browser refuses for want of a gesture. */
  onAutoplayFailed?: () => void;
  private readonly elementMap = new Map<string, HTMLAudioElement>();
  private readonly sinkIdMap = new Map<string, string>();
  private readonly elementsNeedToResume: HTMLAudioElement[] = [];

  constructor() {
    if (document.body) this.resumeOnGesture();
    else window.addEventListener('load', () => this.resumeOnGesture(), { once: true });
  }

  play(track: MediaStreamTrack, trackId: string, volume: number): void {
    if (this.elementMap.has(trackId)) return;
    const element = new Audio();
    element.autoplay = true;
    element.srcObject = new MediaStream([track]);
    this.elementMap.set(trackId, element);
    this.setVolume(trackId, volume);
    void this.useRememberedSink(element, trackId);
    this.start(element, trackId);
  }

  /** Another source for a track that plays. */
  updateTrack(trackId: string, track: MediaStreamTrack): void {
    const element = this.elementMap.get(trackId);
    if (element) element.srcObject = new MediaStream([track]);
  }

  isPlaying(trackId: string): boolean {
    return this.elementMap.has(trackId);
  }

  /** Local tracks go up to 1000, an element can't amplify: it stays at its full volume from 100 on. */
  setVolume(trackId: string, volume: number): void {
    const element = this.elementMap.get(trackId);
    if (element) element.volume = elementVolume(volume);
  }

  /** A device chosen before the track plays is used when it does. */
  async setSinkID(trackId: string, deviceId: string): Promise<void> {
    this.sinkIdMap.set(trackId, deviceId);
    try {
      await this.elementMap.get(trackId)?.setSinkId(deviceId);
    } catch (failure) {
      throw new OrvanaRTCError(ErrorCode.PERMISSION_DENIED, `can not set sink id: ${errorText(failure)}`);
    }
  }

  stop(trackId: string): void {
    this.sinkIdMap.delete(trackId);
    const element = this.elementMap.get(trackId);
    if (!element) return;
    removeItem(this.elementsNeedToResume, element);
    element.srcObject = null;
    element.remove();
    this.elementMap.delete(trackId);
  }

  /** Sound from another device is better than none, also where the browser knows no `setSinkId`. */
  private async useRememberedSink(element: HTMLAudioElement, trackId: string): Promise<void> {
    const deviceId = this.sinkIdMap.get(trackId);
    if (deviceId === undefined) return;
    try {
      await element.setSinkId(deviceId);
    } catch (failure) {
      logger.warning(`[${trackId}] set sink id failed`, errorText(failure));
    }
  }

  private start(element: HTMLAudioElement, trackId: string): void {
    element.play().catch((failure: Error) => {
      logger.warning('audio element play warning', errorText(failure));
      if (this.elementMap.get(trackId) !== element || failure.name !== 'NotAllowedError') return;
      logger.warning('detected audio element autoplay failed');
      this.elementsNeedToResume.push(element);
      runMicrotask(() => this.onAutoplayFailed?.());
    });
  }

  /** The gesture wasn't enough, and the element is still wanted: the next one tries again. */
  private resume(element: HTMLAudioElement): void {
    element.play().then(
      () => logger.debug('Auto resume audio element success'),
      (failure: Error) => {
        logger.warning('Auto resume audio element failed!', errorText(failure));
        if (failure.name === 'NotAllowedError' && element.srcObject) this.elementsNeedToResume.push(element);
      },
    );
  }

  private resumeOnGesture(): void {
    for (const gesture of RESUMING_GESTURES)
      document.body.addEventListener(gesture, () => this.resumeAll(), true);
  }

  private resumeAll(): void {
    for (const element of this.elementsNeedToResume.splice(0)) this.resume(element);
  }
}

let player: AudioElementPlayer | undefined;

/** The page's one player. */
export function getAudioElementPlayer(): AudioElementPlayer {
  player ??= new AudioElementPlayer();
  return player;
}
