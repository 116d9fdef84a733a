import type { Change } from './pose';
import type { Timing } from './timing';

/** The key of a slide's ordinary click sequence. Those of triggers are shape ids, which are numbers. */
export const mainSequenceEventSourceId = 'main';

/** One behaviour on one target. */
export interface Track {
  target: string;
  /** Its containers' timings, the outermost first, and its own last. */
  chain: readonly Timing[];
  change: Change;
  /** Ms from the start of the step. Before and after these it stands still. */
  from: number;
  until: number;
  endsAtNextStep?: boolean;
}

/** What happens once, at a moment of a step, and can't be told from a picture. */
export type Cue = { at: number } & (MediaCommand | SoundCommand);

export interface MediaCommand {
  kind: 'play' | 'pause' | 'toggle' | 'stop';
  spId: string;
  /** Seconds after the trimmed start. Without it "play" goes on from where the player is. */
  from?: number;
}

type SoundCommand = { kind: 'sound'; soundEffectId: string } | { kind: 'silence' };

/** All that one click sets off. */
export interface Step {
  tracks: Track[];
  cues: Cue[];
}

export class Sequence {
  constructor(
    /** The main sequence's key, or the id of the shape whose click moves it on. */
    readonly key: string,
    readonly steps: readonly Step[],
    /** The first step waits for no click. */
    readonly autoPlayFirstSequence: boolean,
  ) {}

  get sequencesCount(): number {
    return this.steps.length;
  }
}

/** For each sequence, how many of its steps have been played. */
export type SequenceSteps = Readonly<Record<string, number | undefined>>;
