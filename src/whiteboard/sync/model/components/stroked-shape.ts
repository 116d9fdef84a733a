/*
 * Gives the rectangle, the line and the arrow their common start: a box of no size at the first
 * point, the stroke state, and a painting flag that keeps them from being selected until
 * completePainting.
 */
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { Editable } from './editable';
import type { StrokeState } from './stroke';

/** What shapes have in common that a drag draws open with the member's colour and width. */
export abstract class StrokedShape extends Editable {
  declare state: StrokeState;
  declare protected isPainting: boolean;

  constructor(context: AbstractApplianceManager, x: number, y: number, state: StrokeState) {
    super(context);
    this.originX = x;
    this.originY = y;
    this.width = 0;
    this.height = 0;
    this.state = state;
    this.isPainting = true;
  }

  override get selectable(): boolean {
    return !this.isPainting;
  }
  override get hitTestingBoxMargin(): number {
    // Subclasses use this as half the thickness of their line, so a stroke of 6 is tested 3 to
    // each side.
    return this.state.strokeWidth / 2;
  }
  override get locked(): boolean {
    return false;
  }

  completePainting(): void {
    this.isPainting = false;
  }
}
