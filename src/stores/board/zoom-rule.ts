import { Emitter } from '../../base/emitter';

/** Scales that the zoom buttons step through: a fifth less each way down, a quarter more each way up. */
const DIVIDING_RULE: readonly number[] = Object.freeze([
  ...[10, 9, 8, 7, 6, 5, 4, 3, 2, 1].map((power) => 0.8 ** power),
  1,
  ...[1, 2, 3, 4, 5, 6, 7, 8, 9].map((power) => 1.26 ** power),
  10,
]);
const LAST = DIVIDING_RULE.length - 1;

/** Ms that the last step counts as the current one: meanwhile the camera is still on its way there. */
const SYNC_DURATION = 200;

/** Finds the next scale for a click on a zoom button. */
export class ZoomRuleController extends Emitter<Record<never, unknown[]>> {
  static readonly dividingRule = DIVIDING_RULE;
  static readonly syncDuration = SYNC_DURATION;
  private tempRuleIndex: number | undefined;
  private syncRuleIndexTimer: ReturnType<typeof setTimeout> | undefined;

  /** The scale that it was made with. No step depends on it: each is given the camera's own. */
  constructor(readonly zoomScale = 0) {
    super();
  }

  /** The step nearest to a scale; in the middle between two, the lower one. */
  static readRuleIndexByScale(scale: number): number {
    return DIVIDING_RULE.findIndex((step, i) => i === LAST || scale <= (step + DIVIDING_RULE[i + 1]!) / 2);
  }

  moveRuleIndex(delta: number, scale: number): number {
    const from = this.tempRuleIndex ?? ZoomRuleController.readRuleIndexByScale(scale);
    this.tempRuleIndex = Math.min(Math.max(from + delta, 0), LAST);
    this.delaySyncRuleIndex();
    return DIVIDING_RULE[this.tempRuleIndex]!;
  }

  delaySyncRuleIndex(): void {
    clearTimeout(this.syncRuleIndexTimer);
    this.syncRuleIndexTimer = setTimeout(() => {
      this.syncRuleIndexTimer = undefined;
      this.tempRuleIndex = undefined;
    }, SYNC_DURATION);
  }
}
