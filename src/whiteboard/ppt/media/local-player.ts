import { Emitter } from '../../../base/emitter';
import { reloadUntilItComes } from '../../../base/missing-files';
import type { MediaSettings } from '../animation';
import { clamp } from '../style';
import type { MediaRef } from './media-ref';
import type { AudioMixer } from './mixer';
import { withSource } from './source';

/** Seconds. A player that has ended may stand a hair before its duration. */
const END_SLACK = 0.05;

/** What makes a browser give up its refusal to play. */
const GESTURES = ['click', 'touchend', 'keydown'];

interface Events {
  played: [];
  paused: [];
  failed: [error: unknown];
  /** It should run, and can again: its file is asked for anew, or the user has touched the page. */
  allowed: [];
  /** Anything that the control bar shows. */
  changed: [];
}

/** One media element, with the trim, the mix and the browser's refusals. It knows nothing of other users. */
export class LocalPlayer extends Emitter<Events> {
  /** The browser won't play before the user has touched the page. */
  refused = false;
  private wanted = false;
  private readonly life = new AbortController();

  constructor(
    private readonly element: HTMLMediaElement,
    private readonly media: MediaRef & { resURL: string },
    settings?: MediaSettings,
    private readonly mixer?: AudioMixer,
  ) {
    super();
    withSource(element, media.resURL);
    element.volume = clamp(settings?.volume ?? 1, 0, 1);
    element.loop = settings?.loops ?? false;
    this.listen(element, ['play'], () => this.emit('played'));
    // The event comes later than its cause; by then the player may run again. A file that fails is nobody's pause.
    this.listen(element, ['pause'], () => element.paused && !element.error && this.onPaused());
    this.listen(element, ['timeupdate'], () => this.keepWithinTrim());
    this.listen(element, ['timeupdate', 'durationchange'], () => this.emit('changed'));
    reloadUntilItComes(element, this.life.signal, () => this.reload());
    this.listen(element.ownerDocument, GESTURES, () => this.refused && this.emit('allowed'));
  }

  get time(): number {
    return this.element.currentTime;
  }

  /** 0 until it is known. */
  get duration(): number {
    return Number.isFinite(this.element.duration) ? this.element.duration : 0;
  }

  get start(): number {
    return this.media.startTime ?? 0;
  }

  get isRunning(): boolean {
    return !this.element.paused;
  }

  /** It runs, and isn't waiting for its file. */
  get isFlowing(): boolean {
    return this.isRunning && this.element.readyState >= this.element.HAVE_FUTURE_DATA;
  }

  get isAtEnd(): boolean {
    return this.duration > 0 && this.time >= this.duration - (this.media.endTime ?? 0) - END_SLACK;
  }

  seek(time: number): void {
    if (Number.isFinite(time)) this.element.currentTime = Math.max(this.start, time);
    this.mixer?.moveTo(this.time);
  }

  play(): void {
    this.wanted = true;
    if (this.mixer) this.mixer.mixAudio(this.time, () => this.playLocally());
    else this.playLocally();
  }

  pause(): void {
    this.wanted = false;
    this.setRefused(false);
    this.element.pause();
    this.mixer?.stopMixAudio();
  }

  dispose(): void {
    this.removeAllListeners();
    this.life.abort();
    this.pause();
    // Otherwise the element holds on to its download and its decoder.
    this.element.removeAttribute('src');
    this.element.load();
  }

  private reload(): void {
    const { time } = this;
    this.element.load();
    this.seek(time);
    this.goOn();
    // The file may take long, and the others go on meanwhile.
    this.element.addEventListener('canplay', this.goOn, { once: true, signal: this.life.signal });
  }

  private readonly goOn = (): void => {
    if (this.wanted) this.emit('allowed');
  };

  private playLocally(): void {
    if (!this.wanted) return this.pause();
    this.element.play().then(
      () => this.setRefused(false),
      (error: unknown) => this.onFailure(error),
    );
  }

  private onFailure(error: unknown): void {
    const name = error instanceof DOMException ? error.name : undefined;
    // Our own pause has overtaken the start.
    if (name === 'AbortError' || !this.wanted) return;
    this.mixer?.stopMixAudio();
    this.setRefused(name === 'NotAllowedError');
    this.emit('failed', error);
  }

  private onPaused(): void {
    this.mixer?.stopMixAudio();
    this.emit('paused');
  }

  private keepWithinTrim(): void {
    if (!this.isRunning) return;
    const over = !!this.media.endTime && this.isAtEnd;
    if (over && !this.element.loop) this.pause();
    else if (over || this.time < this.start - END_SLACK) this.seek(this.start);
  }

  private setRefused(refused: boolean): void {
    this.refused = refused;
    this.emit('changed');
  }

  private listen(target: EventTarget, types: string[], listener: () => void): void {
    for (const type of types)
      target.addEventListener(type, listener, { capture: true, signal: this.life.signal });
  }
}
