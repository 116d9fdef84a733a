import type { Rectangle } from '../../../primitives';
import { Synced, withFields } from '../../engine/index';
import { overlaps } from '../geometry/rectangle-testing';
import { declare } from '../schema/declare';

/** What a component can be made again from. */
export type ComponentSnapshot = Record<string, unknown>;

interface Box extends Rectangle {
  /** Scene units around the box that still belong to the component: half its stroke, for instance. */
  hitTestingBoxMargin: number;
}

/** Whatever stands in a scene. */
export class ApplianceComponent extends withFields<Box>()(Synced) {
  get key(): string {
    return this.identifier;
  }

  /** Whether a selection of this rectangle, in scene units, takes the component. */
  rectHitTest(x: number, y: number, width: number, height: number): boolean {
    const box = this.rectangleTester(this.hitTestingBoxMargin);
    const [right, bottom] = [box.originX + box.width, box.originY + box.height];
    if (!overlaps(x, x + width, box.originX, right) || !overlaps(y, y + height, box.originY, bottom))
      return false;
    const holds = x <= box.originX && y <= box.originY && x + width >= right && y + height >= bottom;
    return (
      holds ||
      this.rectHitTestContent(x - this.originX, y - this.originY, width, height, this.width, this.height)
    );
  }

  /** The same for a rectangle that covers the box in part; its place is relative to the component's. */
  protected rectHitTestContent(
    _x: number,
    _y: number,
    _width: number,
    _height: number,
    _ownWidth: number,
    _ownHeight: number,
  ): boolean {
    return true;
  }

  protected rectangleTester(margin: number): Rectangle {
    return {
      originX: this.originX - margin,
      originY: this.originY - margin,
      width: this.width + 2 * margin,
      height: this.height + 2 * margin,
    };
  }
}

declare({ classId: 5, clazz: ApplianceComponent });
