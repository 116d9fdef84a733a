import type { PluginImplement } from '../display/index';
import { playbackOf, positionAt, type Playback } from './playback';

/** Seconds by which a playing element may be off. A jump is heard, so it is worth some slack. */
const PLAYING_SLACK = 0.6;
/** A still picture should be the very one that the host talks about. */
const STILL_SLACK = 0.05;

/** What a player shows of itself. */
export interface PlayerView {
  isPlaying: boolean;
  /** Seconds; the duration is 0 until it is known. */
  position: number;
  duration: number;
  isMuted: boolean;
  /** The browser wants a click before it makes a sound. */
  isRefused: boolean;
  hasFailed: boolean;
  mayControl: boolean;
}

/** Keeps one media element where the shared playback is: the host's like everybody's. */
export class Follower {
  private isRefused = false;
  private isMuted = false;
  private isStarting = false;
  /** The playback that the element was last brought to. */
  private followed = '';

  constructor(
    private readonly element: HTMLMediaElement,
    private readonly plugin: PluginImplement,
  ) {}

  get view(): PlayerView {
    const { isPlaying, position, duration, isMuted, mayControl } = this;
    const isRefused = this.isRefused && isPlaying;
    return { isPlaying, position, duration, isMuted, isRefused, mayControl, hasFailed: !!this.element.error };
  }

  follow(): void {
    const { element } = this;
    const playback = JSON.stringify(this.playback);
    const isNews = playback !== this.followed;
    this.followed = playback;
    if (element.error) return;
    element.muted = this.isMuted || this.isRefused;
    if (!this.isPlaying) element.pause();
    if (element.readyState < element.HAVE_METADATA) return;
    // An element that waits for data would never get any if it were sent on and on.
    const isWaiting = element.seeking || (!element.paused && element.readyState < element.HAVE_FUTURE_DATA);
    if (isNews || !isWaiting) this.catchUp();
    if (this.isPlaying && element.paused && !element.ended) this.start();
  }

  toggle(): void {
    if (this.isPlaying) this.share(true, this.element.currentTime);
    else this.share(false, this.hasEnded ? 0 : this.position);
  }

  seek(position: number): void {
    this.share(!this.isPlaying, position);
  }

  /** For this member alone. */
  toggleSound(): void {
    this.isMuted = !this.isMuted;
  }

  /** To be called while a click is handled. */
  allowSound(): void {
    this.isRefused = false;
    this.follow();
  }

  reload(): void {
    this.element.load();
  }

  private get playback(): Playback {
    return playbackOf(this.plugin.attributes);
  }

  private get duration(): number {
    return Number.isFinite(this.element.duration) ? this.element.duration : 0;
  }

  private get position(): number {
    return Math.min(positionAt(this.playback, this.plugin.now), this.duration || Infinity);
  }

  private get hasEnded(): boolean {
    return this.duration > 0 && this.position >= this.duration;
  }

  private get isPlaying(): boolean {
    return !this.playback.paused && !this.hasEnded && this.plugin.isPlaying;
  }

  private get mayControl(): boolean {
    return this.plugin.context?.identity === 'host' && this.plugin.isWritable;
  }

  private share(paused: boolean, position: number): void {
    if (this.mayControl) this.plugin.putAttributes({ paused, position, since: this.plugin.now });
  }

  private catchUp(): void {
    const slack = this.isPlaying ? PLAYING_SLACK : STILL_SLACK;
    if (Math.abs(this.element.currentTime - this.position) > slack) this.element.currentTime = this.position;
  }

  /** After a refusal a film goes on without its sound, which browsers allow. */
  private start(): void {
    if (this.isStarting) return;
    this.isStarting = true;
    this.element
      .play()
      .catch((error: Error) => void (this.isRefused ||= error.name === 'NotAllowedError'))
      .finally(() => (this.isStarting = false));
  }
}
