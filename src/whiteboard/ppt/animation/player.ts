import { Emitter } from '../../../base/emitter';
import { clamp } from '../style';
import {
  addAfterAnimationsInvoker,
  addAnimation,
  removeAfterAnimationsInvoker,
  removeAnimation,
} from './frames';
import { AnimationManager } from './manager';
import type { PlacedTrack } from './merger';
import { mainSequenceEventSourceId, type Cue, type Sequence, type SequenceSteps } from './sequence';
import type { SlideAnimations } from './slide-animations';

/** Ms. A gap shorter than this is sat out with frames; a timer would wake too late. */
const SHORTEST_SLEEP = 50;
/** Ms. A browser's timer runs over at about 25 days, and fires at once. */
const LONGEST_SLEEP = 2 ** 31 - 1;

/** Where one sequence stands. */
interface Position {
  step: number;
  /** When the present step began; none when it was reached without being played. */
  began?: number;
  /** For each step that is reached, since when its endless effects run. */
  since: number[];
  /** Cues of the present step that haven't fired. */
  cues: Cue[];
  timer?: ReturnType<typeof setTimeout>;
}

/**
 * Plays one slide. The picture is a function of the steps and of the time since the last of them
 * began: nothing is carried from frame to frame, so every way to a step ends in the same picture.
 */
export class SlidePlayer {
  readonly manager: AnimationManager;
  private readonly events = new Emitter<{ cue: [cue: Cue, sequence: string] }>();
  private readonly positions = new Map<string, Position>();
  /** The tracks that haven't come to rest. */
  private live: PlacedTrack[] = [];
  private now = performance.now();
  private alarm?: ReturnType<typeof setTimeout>;

  constructor(
    readonly animations: SlideAnimations,
    steps: SequenceSteps,
    /** Without it, every step is shown as it ends. */
    private readonly animates: boolean,
  ) {
    for (const sequence of animations.sequences.values()) {
      const step = stepIn(steps, sequence);
      const since = Array.from({ length: step }, () => this.now);
      this.positions.set(sequence.key, { step, since, cues: [] });
    }
    this.manager = new AnimationManager(animations.mergers, (track) => this.timeOf(track));
  }

  /** Going forward, the last step is played and those before it end at once. Going back, nothing is played. */
  moveTo(steps: SequenceSteps): void {
    this.now = performance.now();
    for (const sequence of this.animations.sequences.values()) this.move(sequence, stepIn(steps, sequence));
    const tracks = [...this.animations.mergers.values()].flatMap((merger) => merger.tracks);
    this.live = tracks.filter((track) => this.isLive(track));
    this.manager.update();
    this.manager.tell();
    this.schedule();
  }

  /** Tells of sounds and media commands as their moment comes. Gives the way to stop listening. */
  onCue(listener: (cue: Cue, sequence: string) => void): () => void {
    this.events.on('cue', listener);
    return () => this.events.off('cue', listener);
  }

  /** Leaves no frame and no timer behind. `moveTo` takes up again where it was. */
  stop(): void {
    this.live = [];
    this.schedule();
    for (const position of this.positions.values()) clearTimeout(position.timer);
  }

  private move({ key, steps }: Sequence, step: number): void {
    const position = this.positions.get(key)!;
    const from = position.step;
    if (step !== from) {
      const passed = [...position.cues, ...steps.slice(from, step - 1).flatMap(({ cues }) => cues)];
      const plays = this.animates && step > from;
      position.step = step;
      position.began = plays ? this.now : undefined;
      position.since = Array.from({ length: step }, (_, at) => position.since[at] ?? this.now);
      position.cues = plays ? [...steps[step - 1]!.cues] : [];
      // A quick hand skips sounds, but a film that a skipped step starts has to run.
      if (plays) for (const cue of passed) if (cue.kind !== 'sound') this.events.emit('cue', cue, key);
      if (step < from && key === mainSequenceEventSourceId)
        this.undo(steps.slice(step, from).flatMap(({ cues }) => cues));
    }
    this.fireCues(key, position);
  }

  /** A step that is taken back takes its sound and its film with it. */
  private undo(cues: Cue[]): void {
    if (!this.animates) return;
    for (const cue of cues) {
      const back: Cue | false =
        cue.kind === 'sound'
          ? { at: 0, kind: 'silence' }
          : cue.kind === 'play' && { at: 0, kind: 'stop', spId: cue.spId };
      if (back) this.events.emit('cue', back, mainSequenceEventSourceId);
    }
  }

  /** By timers, because a page in the background gets no frames, and is heard all the same. */
  private fireCues(key: string, position: Position): void {
    clearTimeout(position.timer);
    const time = performance.now() - (position.began ?? 0);
    while (position.cues[0] && position.cues[0].at <= time)
      this.events.emit('cue', position.cues.shift()!, key);
    const [next] = position.cues;
    if (next) position.timer = after(next.at - time, () => this.fireCues(key, position));
  }

  private timeOf(track: PlacedTrack): number | undefined {
    const { step, began, since } = this.positions.get(track.sequence)!;
    if (track.step > step || (track.step < step && track.endsAtNextStep)) return undefined;
    if (track.step === step && began !== undefined) return this.now - began;
    return track.until === Infinity && this.animates ? this.now - since[track.step - 1]! : Infinity;
  }

  private isLive(track: PlacedTrack): boolean {
    return (this.timeOf(track) ?? Infinity) < track.until;
  }

  private readonly frame = (now: number): void => {
    this.now = now;
    const begun = this.live.filter((track) => this.timeOf(track)! >= track.from);
    this.manager.update(new Set(begun.map(({ target }) => target)));
    this.live = this.live.filter((track) => this.isLive(track));
  };

  private readonly afterFrame = (): void => {
    this.manager.tell();
    this.schedule();
  };

  private schedule(): void {
    clearTimeout(this.alarm);
    const wait = this.live.reduce(
      (least, track) => Math.min(least, track.from - this.timeOf(track)!),
      Infinity,
    );
    if (wait < SHORTEST_SLEEP) return this.wake();
    removeAnimation(this.frame);
    removeAfterAnimationsInvoker(this.afterFrame);
    if (wait < Infinity) this.alarm = after(wait, () => this.wake());
  }

  private wake(): void {
    addAnimation(this.frame);
    addAfterAnimationsInvoker(this.afterFrame);
  }
}

const stepIn = (steps: SequenceSteps, { key, sequencesCount }: Sequence) =>
  clamp(Math.trunc(steps[key] ?? 0) || 0, 0, sequencesCount);

const after = (wait: number, then: () => void) => setTimeout(then, Math.min(wait, LONGEST_SLEEP));
