import type { Rectangle } from '../../../contract';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { declare } from '../schema/declare';
import { Editable } from './editable';
import type { StrokeState } from './stroke';

export class RectangleShape extends Editable {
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
    return this.state.strokeWidth / 2;
  }
  override get locked(): boolean {
    return false;
  }

  completePainting(): void {
    this.isPainting = false;
  }

  /** The rectangle is hollow: a selection inside it takes nothing. */
  protected override rectHitTestContent(x: number, y: number, width: number, height: number): boolean {
    const inner = this.innerRectangleTester(this.hitTestingBoxMargin);
    const [right, bottom] = [inner.originX + inner.width, inner.originY + inner.height];
    return x < inner.originX || y < inner.originY || x + width > right || y + height > bottom;
  }

  /** Relative to the shape's own place. */
  private innerRectangleTester(margin: number): Rectangle {
    return {
      originX: margin,
      originY: margin,
      width: this.width - 2 * margin,
      height: this.height - 2 * margin,
    };
  }
}

declare({ classId: 25, clazz: RectangleShape, superClass: Editable });
