import type { Point } from '../../../primitives';
import { phaseOf, PressPhase, type EngineEvent } from './engine-event';
import { RurorozirEventKind as Kind } from './rurorozir-event';

/** Moves the board by dragging: while a key is held, or while the hand is the chosen tool. */
export class HandTool {
  key: string | undefined;
  private isActive = false;
  private isKeyHeld = false;
  /** Whether the press in progress began under the held key. A stroke begun before stays a stroke. */
  private ownsPress = false;
  private isPressed = false;
  private previousPoint: Point | undefined;

  constructor(private readonly onActiveChanged: (active: boolean) => void) {}

  get active(): boolean {
    return this.isActive;
  }
  set active(active: boolean) {
    if (active === this.isActive) return;
    this.isActive = active;
    this.onActiveChanged(active);
  }

  isKeyEvent({ kind, nativeEvent }: EngineEvent): boolean {
    const isKey = kind === Kind.KeyDown || kind === Kind.KeyUp;
    const { key, code } = (nativeEvent ?? {}) as Partial<KeyboardEvent>;
    return isKey && this.key !== undefined && (key === this.key || code === this.key);
  }

  handleKeyEvent({ kind }: EngineEvent): void {
    this.isKeyHeld = kind === Kind.KeyDown;
    this.active = this.isKeyHeld;
  }

  willInterruptEvent(event: EngineEvent): boolean {
    const phase = phaseOf(event);
    if (phase === PressPhase.Down) this.ownsPress = this.isKeyHeld;
    if (phase === PressPhase.Move) return this.isKeyHeld ? !this.isPressed || this.ownsPress : this.isActive;
    return phase !== undefined && this.ownsPress;
  }

  /** How far the board was dragged since the event before; nothing while no button is down. */
  dragOf(event: EngineEvent): Point | undefined {
    const { x, y } = event.pointOnScreen;
    if (!this.isPressed || !this.previousPoint || phaseOf(event) !== PressPhase.Move) return undefined;
    return { x: x - this.previousPoint.x, y: y - this.previousPoint.y };
  }

  handlePreviousEvent(event: EngineEvent | undefined): void {
    const phase = event && phaseOf(event);
    if (phase === undefined) return;
    if (phase === PressPhase.Down) this.isPressed = true;
    if (phase === PressPhase.Up) this.isPressed = this.ownsPress = false;
    this.previousPoint = event!.pointOnScreen;
  }
}
