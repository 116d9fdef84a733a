import { phaseOf, PressPhase, type EngineEvent } from './engine-event';
import { RurorozirEventKind as Kind } from './rurorozir-event';

const CANCELS: Partial<Record<Kind, Kind>> = {
  [Kind.MouseDown]: Kind.MouseUp,
  [Kind.MouseMove]: Kind.MouseUp,
  [Kind.SortedTouchStart]: Kind.SortedTouchCancel,
  [Kind.SortedTouchMove]: Kind.SortedTouchCancel,
};

/** Lets only whole presses through: each has one beginning and one end, however it ends. */
export class ContinuityNode {
  /** Latest event of the press in progress. */
  private pressed: EngineEvent | undefined;
  /** After a cancelled press, until the pointer is up. */
  private isMuted = false;
  private isDisabled = false;

  constructor(private readonly onCancel: (event: EngineEvent) => void) {}

  get disable(): boolean {
    return this.isDisabled;
  }
  /** Nobody would hear the end of a press that input was switched off in. */
  set disable(disable: boolean) {
    if (disable) this.cancel();
    this.isDisabled = disable;
  }

  /** The event to pass on, or nothing. */
  interruptEvent(event: EngineEvent): EngineEvent | undefined {
    const phase = phaseOf(event);
    if (phase === PressPhase.Down) this.isMuted = false;
    const isMuted = this.isMuted && phase !== undefined;
    if (phase === PressPhase.Up) this.isMuted = false;
    if (this.isDisabled || isMuted) return undefined;
    if (phase === PressPhase.Up && !this.pressed) return undefined;
    if (phase === PressPhase.Down || (phase === PressPhase.Move && this.pressed)) this.pressed = event;
    if (phase === PressPhase.Up) this.pressed = undefined;
    return event;
  }

  cancel(): void {
    const event = this.pressed;
    if (!event) return;
    this.pressed = undefined;
    this.isMuted = true;
    this.onCancel({ ...event, kind: CANCELS[event.kind]! });
  }
}
