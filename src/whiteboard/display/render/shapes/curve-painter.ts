import type { Point } from '../../../primitives';

/** The pointer's own track of the stroke that this member is drawing, before curves are fitted to it. */
export class BezierCurvePainter {
  private stroke: { identifier: string; points: Point[] } | undefined;

  constructor(private readonly ratios: readonly number[]) {}

  /**
   * A resting pen takes one step for each ratio. The shape counts them; the ink doesn't wait for them,
   * since a teacher writes best with ink that ends at the pointer.
   */
  get maxExtraSteups(): number {
    return this.ratios.length;
  }

  /** None for a stroke that is finished, or somebody else's. */
  pointsOf(identifier: string): readonly Point[] | undefined {
    return this.stroke?.identifier === identifier ? this.stroke.points : undefined;
  }

  startPainting(identifier: string): void {
    this.stroke = { identifier, points: [] };
  }

  pushPoint(x: number, y: number): void {
    this.stroke?.points.push({ x, y });
  }

  cleanAndKeepPoints(count: number): void {
    this.stroke?.points.splice(0, Math.max(0, this.stroke.points.length - count));
  }

  completePainting(): void {
    this.stroke = undefined;
  }
}
