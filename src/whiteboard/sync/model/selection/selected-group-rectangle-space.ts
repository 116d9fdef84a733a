import type { Point } from '../../../primitives';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { ApplianceComponent } from '../components/appliance-component';
import { declare } from '../schema/declare';

/** The rectangle that a member draws open to select what lies in it. */
export class SelectedGroupRectangleSpace extends ApplianceComponent {
  declare context: AbstractApplianceManager;
  declare protected beginPoint: Point;
  /** Member number. */
  declare belongsToUserId: number;

  constructor(context: AbstractApplianceManager, x: number, y: number, memberId: number) {
    super();
    this.context = context;
    this.beginPoint = { x, y };
    this.belongsToUserId = memberId;
    this.updateEndPoint(x, y);
  }

  override get hitTestingBoxMargin(): number {
    return 0;
  }

  updateEndPoint(x: number, y: number): void {
    this.refreshWithPoints([this.beginPoint, { x, y }]);
  }

  refreshWithPoints([a, b]: readonly [Point, Point]): void {
    this.originX = Math.min(a.x, b.x);
    this.originY = Math.min(a.y, b.y);
    this.width = Math.abs(b.x - a.x);
    this.height = Math.abs(b.y - a.y);
  }
}

declare({ classId: 26, clazz: SelectedGroupRectangleSpace, superClass: ApplianceComponent });
