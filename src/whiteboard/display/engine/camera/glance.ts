import type { Point } from '../../../primitives';
import { CameraAnimation } from './camera-animation';
import type { CameraStateRecord } from './camera-state';

/** How far a screen's own user looks past its camera, which others may share. In scene units. */
export class Glance {
  private offset: Point = { x: 0, y: 0 };
  private readonly animation: CameraAnimation;

  constructor(onMove: (isTransition: boolean) => void) {
    const straight = { centerX: 0, centerY: 0, scale: 1 };
    this.animation = new CameraAnimation(straight, ({ centerX: x, centerY: y }, isTransition) => {
      this.offset = { x, y };
      onMove(isTransition);
    });
  }

  /** Where it will come to rest. */
  get target(): Point {
    const { centerX: x, centerY: y } = this.animation.target;
    return { x, y };
  }

  moveTo({ x, y }: Point): void {
    const { target } = this;
    if (x !== target.x || y !== target.y) this.animation.moveTo({ centerX: x, centerY: y, scale: 1 }, false);
  }

  past({ centerX, centerY, scale }: CameraStateRecord): CameraStateRecord {
    return { centerX: centerX + this.offset.x, centerY: centerY + this.offset.y, scale };
  }
}
