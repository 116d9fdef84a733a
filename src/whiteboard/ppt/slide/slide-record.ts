import { mainSequenceEventSourceId as MAIN, type SequenceSteps } from '../animation';
import type { SlideData } from '../document';
import type { StepOrigin } from '../slide-context';
import { clamp } from '../style';
import { stepsEdit, type Edit } from './edits';
import { slideKeyOf, type PptState, type SlideKey } from './ppt-state';

/** Ms after which a write that hasn't come back counts as dropped, or as overwritten by another user's. */
const ANSWER_TIME = 3000;

type SlideOfDeck = Pick<SlideData, 'uuid' | 'index' | 'animations'>;

/**
 * One slide's view of the shared record. What is drawn comes from the host alone. What is written
 * builds on the writes that are still on their way: else the second of two quick clicks would repeat
 * the first, and a film's time would undo a step.
 */
export class SlideRecord {
  readonly key: SlideKey;
  /** All that the host has handed over, key by key. */
  mirror: PptState;
  /** The slide was stored at step 0 and has gone on to its opening step, which the others must be told. */
  readonly openedFromZero: boolean;
  /** The slide has just been reached, and its opening step is still to be seen. */
  readonly playsOpening: boolean;
  private given: PptState | undefined;
  private unanswered: { edit: Edit; at: number }[] = [];
  private readonly origins = new Map<string, StepOrigin>();

  constructor(
    private readonly slide: SlideOfDeck,
    given: PptState | undefined,
  ) {
    this.key = slideKeyOf(slide.uuid, slide.index);
    this.given = given;
    const stored = given?.[this.key]?.sequenceSteps?.[MAIN];
    const opens = slide.animations.sequences.get(MAIN)?.autoPlayFirstSequence ?? false;
    this.openedFromZero = opens && stored === 0 && given?.disableAutoPlay === false;
    this.playsOpening = this.openedFromZero || (opens && (stored ?? 1) === 1);
    const steps = { ...this.stepsIn(given ?? {}), ...(this.openedFromZero && { [MAIN]: 1 }) };
    this.mirror = stepsEdit(slide, steps).applyTo(given ?? {});
  }

  /** The steps to draw. */
  get steps(): SequenceSteps {
    return this.stepsIn(this.mirror);
  }

  /** The record as it will be when our writes have arrived. */
  get latest(): PptState {
    return this.withUnanswered(this.given ?? {});
  }

  get latestSteps(): SequenceSteps {
    return this.stepsIn(this.withUnanswered(this.mirror));
  }

  /** The same record may be handed over any number of times. */
  receive(given: PptState | undefined): void {
    if (given === this.given) return;
    const before = this.steps;
    this.given = given;
    this.mirror = { ...this.mirror, ...given };
    this.forgetOverdue();
    if (!this.unanswered.some(({ edit }) => edit.movesSteps)) this.disown(before);
    this.forgetAnswered(true);
    this.forgetAnswered(false);
  }

  /** Hands the new record to `publish`. When that throws, nothing was written. */
  write(edit: Edit, publish: (state: PptState) => void): void {
    const state = edit.applyTo(this.latest);
    const entry = { edit, at: performance.now() };
    this.unanswered.push(entry);
    try {
      publish(state);
    } catch (error) {
      this.unanswered = this.unanswered.filter((other) => other !== entry);
      throw error;
    }
  }

  noteClick(sequence: string): void {
    this.origins.set(sequence, 'here');
  }

  originOfStep(sequence: string): StepOrigin {
    return this.origins.get(sequence) ?? (sequence === MAIN ? 'arrival' : 'elsewhere');
  }

  /** A trigger's rewind from 0 belongs to the click before it, whoever writes it. */
  private disown(before: SequenceSteps): void {
    for (const [id, step] of Object.entries(this.steps))
      if (step !== before[id] && (id === MAIN || before[id] !== 0)) this.origins.set(id, 'elsewhere');
  }

  private withUnanswered(state: PptState): PptState {
    this.forgetOverdue();
    return this.unanswered.reduce((so, { edit }) => edit.applyTo(so), state);
  }

  /** The host may skip records, so an answer to one write answers the earlier ones of its kind. */
  private forgetAnswered(movesSteps: boolean): void {
    const isOfKind = (edit: Edit) => edit.movesSteps === movesSteps;
    const last = this.unanswered.findIndex(({ edit }) => isOfKind(edit) && edit.isIn(this.mirror));
    this.unanswered = this.unanswered.filter(({ edit }, at) => at > last || !isOfKind(edit));
  }

  private forgetOverdue(): void {
    this.unanswered = this.unanswered.filter(({ at }) => performance.now() - at < ANSWER_TIME);
  }

  /** Every sequence has a step, also when the record names only the main one. */
  private stepsIn(state: PptState): SequenceSteps {
    const stored = state[this.key]?.sequenceSteps;
    const steps: Record<string, number> = {};
    for (const sequence of this.slide.animations.sequences.values()) {
      const { key, sequencesCount } = sequence;
      const step = stored?.[key] ?? (sequence.autoPlayFirstSequence ? 1 : 0);
      const counted = key === MAIN && step < 0 ? sequencesCount + 1 + step : step;
      steps[key] = clamp(counted, 0, sequencesCount + 1) || 0;
    }
    return steps;
  }
}
