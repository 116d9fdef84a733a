import type { MediaCommand } from '../animation';
import type { MediaSurroundings, StepOrigin } from '../slide-context';
import { turnToLead } from './lead';
import type { LocalPlayer } from './local-player';
import type { MediaState, MediaType } from './media-ref';

/** Ms between two writes of the time by the controlling user. */
const SYNC_PERIOD = 1000;
/** Seconds. A follower that is nearer than this plays on: a seek can be heard. */
const MOST_DRIFT = 1.5;
/** Ms without a word, after which the next in turn leads. */
const SILENCE = 3500;
/** Ms, at most, that each waits longer: where no order is known, all are next. */
const SILENCE_SPREAD = 1000;
/** Own writes that are remembered until they come back. A host may drop them all. */
const MOST_UNANSWERED = 10;

export const sameMediaState = (a?: MediaState, b?: MediaState) =>
  a?.playing === b?.playing && a?.currentTime === b?.currentTime;

/**
 * Keeps one player in step with everybody else's. Who acted last controls the shape and writes its
 * time; the others follow what they receive. When nothing comes, the next in turn leads.
 */
export class SharedPlayback {
  /** What is wanted. The player may be held by the host or refused by the browser all the same. */
  playing = false;
  private state?: MediaState;
  private receivedAt = 0;
  private unanswered: MediaState[] = [];
  private loop?: ReturnType<typeof setInterval>;
  private watch?: ReturnType<typeof setInterval>;

  constructor(
    readonly player: LocalPlayer,
    private readonly shapeId: string,
    private readonly mediaType: MediaType,
    private slide: MediaSurroundings,
  ) {
    player.on('played', () => this.slide.onMediaPlay(shapeId, mediaType));
    player.on('paused', () => this.onPaused());
    player.on('failed', (error) => this.slide.onMediaPlayError(shapeId, mediaType, error));
    player.on('allowed', () => this.catchUp());
    if (player.start > 0) player.seek(player.start);
    this.update(slide);
  }

  update(slide: MediaSurroundings): void {
    const wasPausing = this.slide.pausing;
    this.slide = slide;
    const state = slide.mediaStates?.[this.shapeId];
    const isNews = state && !sameMediaState(state, this.state);
    if (isNews) this.receive(state);
    if (slide.pausing !== wasPausing) this.steer();
    if (isNews || slide.pausing !== wasPausing)
      this.watchForSilence(this.state?.playing ? this.tellTime : undefined);
    this.syncPlayTimeLoop();
  }

  onPlayClick(): void {
    this.onSeekClick(this.player.isAtEnd ? this.player.start : undefined);
  }

  onPauseClick(): void {
    this.setPlaying(false);
    this.write();
  }

  onSeekClick(time?: number): void {
    if (time !== undefined) this.player.seek(time);
    this.setPlaying(!this.player.isAtEnd);
    this.write();
  }

  /**
   * Every screen gets an animation's command. The one that clicked carries it out for all, and the one that
   * leads when the slide itself begins. The others go ahead on their own only while there is no state to follow.
   */
  command(command: MediaCommand, origin: StepOrigin): void {
    const carryOut = () => {
      this.obey(command);
      this.write();
    };
    // Whoever leads may have been quicker.
    const isDone = command.kind === 'play' && this.state?.playing;
    const isOpening = origin === 'arrival' && !isDone;
    if (origin === 'here' || (isOpening && this.turn === 0)) carryOut();
    else if (!this.state) {
      this.obey(command);
      this.watchForSilence(this.tellTime);
    } else if (isOpening) this.watchForSilence(carryOut);
  }

  dispose(): void {
    if (this.player.isRunning) this.slide.onMediaPause(this.shapeId, this.mediaType, this.player.time);
    this.stopSyncPlayTime();
    clearInterval(this.watch);
    this.player.dispose();
  }

  /** Also true where there are no users at all, as in the viewer. */
  private get hasControl(): boolean {
    return this.slide.mediaSlideActionUserIds?.[this.shapeId] === this.slide.userId;
  }

  private get turn(): number {
    const { userId, mediaSlideActionUserIds: actors, getWriters } = this.slide;
    return turnToLead({ state: this.state, actorId: actors?.[this.shapeId] }, userId, getWriters?.());
  }

  private receive(state: MediaState): void {
    const before = this.state;
    this.state = state;
    this.receivedAt = performance.now();
    // What comes back of our own writes is older than what the player does now.
    const own = this.hasControl ? this.unanswered.findIndex((one) => sameMediaState(one, state)) : -1;
    this.unanswered = own < 0 ? [] : this.unanswered.slice(own + 1);
    if (own >= 0) return;
    const drift = Math.abs(state.currentTime - this.player.time);
    // A still film should show the very picture that is talked about.
    if (!before?.playing || !state.playing || drift > MOST_DRIFT) this.player.seek(state.currentTime);
    // A follower that is a little ahead has ended; a play would start it from the beginning.
    const playing = state.playing && !this.player.isAtEnd;
    if (playing !== this.playing) this.setPlaying(playing);
  }

  private obey({ kind, from }: MediaCommand): void {
    const plays = kind === 'toggle' ? !this.playing : kind === 'play';
    if (kind === 'stop' || from !== undefined || (plays && this.player.isAtEnd))
      this.player.seek(this.player.start + (from ?? 0));
    this.setPlaying(plays);
  }

  private setPlaying(playing: boolean): void {
    this.playing = playing;
    this.steer();
    this.syncPlayTimeLoop();
  }

  private steer(): void {
    if (this.playing && !this.slide.pausing) this.player.play();
    else this.player.pause();
    this.player.emit('changed');
  }

  private catchUp(): void {
    const since = (performance.now() - this.receivedAt) / 1000;
    if (this.state?.playing) this.player.seek(this.state.currentTime + since);
    this.setPlaying(!this.player.isAtEnd);
  }

  private onPaused(): void {
    const { pausing } = this.slide;
    // The end, the trimmed end, or a key on a headset.
    if (this.playing && !pausing) {
      this.setPlaying(false);
      if (this.hasControl) this.write();
    }
    this.slide.onMediaPause(this.shapeId, this.mediaType, pausing ? undefined : this.player.time);
  }

  private write(): void {
    const state = { playing: this.playing, currentTime: this.player.time };
    this.unanswered = [...this.unanswered, state].slice(-MOST_UNANSWERED);
    this.slide.onMediaChange(state, this.shapeId);
  }

  private syncPlayTimeLoop(): void {
    if (!this.playing || !this.hasControl || this.slide.pausing) return this.stopSyncPlayTime();
    // A player that the browser has refused would hold everybody at its time.
    this.loop ??= setInterval(() => this.player.isRunning && this.write(), SYNC_PERIOD);
  }

  private stopSyncPlayTime(): void {
    clearInterval(this.loop);
    this.loop = undefined;
  }

  /** Does what is due when all who are asked before this user have let their turn pass. */
  private watchForSilence(whatIsDue?: () => void): void {
    clearInterval(this.watch);
    if (!whatIsDue || this.slide.pausing) return;
    let silences = 0;
    const listen = () => {
      if (this.turn > ++silences) return;
      this.watchForSilence(this.tellTime);
      whatIsDue();
    };
    this.watch = setInterval(listen, SILENCE + Math.random() * SILENCE_SPREAD);
  }

  /** A player that waits for its file has no time to give. */
  private readonly tellTime = (): void => {
    if (this.player.isFlowing || !this.playing) this.write();
  };
}
