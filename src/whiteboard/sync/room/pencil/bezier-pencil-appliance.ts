import { RurorozirEventKind as Kind } from '../../../display/engine/input/rurorozir-event';
import type { BezierCurvePainter, CameraStateRecord } from '../../../display/index';
import type { Point } from '../../../primitives';
import type { ApplianceManager, BezierCurveShape, Commit, ModelMouseEvent } from '../../model/index';
import type { PencilOptions } from '../input/pencil-options';
import { CurveFitter } from './curve-fitter';
import { curveRecord, type StrokePoint } from './stroke';

/** Screen pixels that a curve may stray from the pointer's way. */
const fitCurveMaxError = 1;
/** More points than this are not fitted at once. */
const maxSegmentsPointsCount = 350;
/** By which the ink lags behind a pen that rests. Ours ends at the pointer, as one writes best. */
const EXTRA_STEPS = 0;

const directionOf = (from: Point, to: Point): Point | undefined => {
  const length = Math.hypot(to.x - from.x, to.y - from.y);
  return length > 0 ? { x: (to.x - from.x) / length, y: (to.y - from.y) / length } : undefined;
};

/**
 * This member's half of the pencil: it turns the pointer's way into a chain of curves while it is drawn.
 * Only the last curve of the shape still changes.
 */
export class BezierPencilAppliance {
  private paintingShape: BezierCurveShape | undefined;
  /** Where in `points` the shape's last curve begins ... */
  private curveStartIndex = 0;
  /** ... and how it sets out there, so that it doesn't swing while its end moves. */
  private startDirection: Point | undefined;
  private points: StrokePoint[] = [];
  private isFitAwaited = false;

  constructor(
    private readonly model: ApplianceManager,
    private readonly cameraObserver: { readonly cameraState: Pick<CameraStateRecord, 'scale'> },
    private readonly pencilOptions: Pick<PencilOptions, 'shouldCancelPaintingPencil'>,
    /** Keeps the pointer's own track. */
    private readonly bezierCurvePainter: BezierCurvePainter | null,
    private readonly canWrite: () => boolean,
  ) {}

  /** Gives what can be undone. */
  pushRurorozirMouseEvent(kind: Kind, event: ModelMouseEvent): Commit | null {
    switch (kind) {
      case Kind.MouseDown:
      case Kind.SortedTouchStart:
        this.down(event);
        return null;
      case Kind.MouseMove:
      case Kind.SortedTouchMove:
        this.move(event);
        return null;
      case Kind.MouseUp:
      case Kind.SortedTouchEnd:
      case Kind.SortedTouchCancel:
        return this.up(event, kind === Kind.SortedTouchCancel);
      case Kind.MouseLeave:
        return this.paintingShape ? null : this.model.onMouseLeave(event);
      default:
        return null;
    }
  }

  private down({ x, y }: Point): void {
    if (this.paintingShape) return;
    const shape = this.model.createBezierCurve({ x, y });
    if (!shape) return;
    this.paintingShape = shape;
    this.bezierCurvePainter?.startPainting(shape.identifier);
    this.curveStartIndex = 0;
    this.startDirection = undefined;
    this.addPoint({ x, y, distance: 0 });
  }

  private move(event: ModelMouseEvent): void {
    if (!this.paintingShape) return void this.model.onMouseMove(event);
    const { x, y } = event;
    const last = this.points.at(-1)!;
    const way = Math.hypot(x - last.x, y - last.y);
    // A pen also tells of each change of its pressure.
    if (!way) return;
    this.addPoint({ x, y, distance: last.distance + way });
    this.awaitFit();
  }

  private addPoint(point: StrokePoint): void {
    this.bezierCurvePainter?.pushPoint(point.x, point.y);
    this.points.push(point);
  }

  /** A touch that is taken back before it has moved was a palm, and no dot. */
  private up({ x, y }: Point, isTakenBack: boolean): Commit | null {
    const shape = this.paintingShape;
    if (!shape) return null;
    this.fitCurves();
    this.bezierCurvePainter?.completePainting();
    this.points = [];
    this.paintingShape = undefined;
    const isStray = isTakenBack ? shape.isLikePoint() : this.pencilOptions.shouldCancelPaintingPencil(shape);
    if (!isStray) return this.model.completePencilPainting(x, y);
    this.model.cancelPencilPainting(x, y);
    return null;
  }

  /** The browser hands over all points since the last frame at once: they make one action. */
  private awaitFit(): void {
    if (this.isFitAwaited) return;
    this.isFitAwaited = true;
    queueMicrotask(() => this.fitCurves());
  }

  private fitCurves(): void {
    if (!this.isFitAwaited || !this.canWrite()) return;
    this.isFitAwaited = false;
    const tail = this.points.slice(this.curveStartIndex);
    const maxError = fitCurveMaxError / this.cameraObserver.cameraState.scale;
    const fits = CurveFitter.fit(tail, maxError * maxError, this.startDirection);
    const curves = fits.map((fit) => curveRecord(fit, tail));
    const [first] = curves;
    if (curves.length === 1) this.model.updateBezierCurveTail(first!, EXTRA_STEPS);
    else {
      this.model.splitBezierCurveTail(curves, EXTRA_STEPS);
      const { beginIndex, curve } = fits.at(-1)!;
      this.curveStartIndex += beginIndex;
      this.startDirection = directionOf(curve[0], curve[1]);
    }
    while (this.points.length > maxSegmentsPointsCount) this.dropOldestPoint();
  }

  private dropOldestPoint(): void {
    this.bezierCurvePainter?.cleanAndKeepPoints(1);
    if (!this.curveStartIndex) return this.thinOut();
    this.points.shift();
    this.curveStartIndex -= 1;
  }

  /** All points belong to the last curve. Fitted without its beginning, it would leave their way. */
  private thinOut(): void {
    this.points = this.points.filter((_, i, { length }) => i % 2 === 0 || i === length - 1);
  }
}
