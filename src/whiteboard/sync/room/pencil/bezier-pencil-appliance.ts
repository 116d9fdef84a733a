import { RurorozirEventKind as Kind } from '../../../display/engine/input/rurorozir-event';
import type { BezierCurvePainter, CameraStateRecord } from '../../../display/index';
import type { Point } from '../../../primitives';
import type { ApplianceManager, BezierCurveShape, Commit, ModelMouseEvent } from '../../model/index';
import type { PencilOptions } from '../input/pencil-options';
import { CurveFitter } from './curve-fitter';
import { Fountain } from './fountain';
import { curveRecord, type StrokePoint } from './stroke';

/** Screen pixels that a curve may stray from the pointer's way. */
const fitCurveMaxError = 1;
/** More points than this are not fitted at once. */
const maxSegmentsPointsCount = 350;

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
  private extraSteups = 0;
  /** Where in `points` the shape's last curve begins ... */
  private curveStartIndex = 0;
  /** ... and how it sets out there, so that it doesn't swing while its end moves. */
  private startDirection: Point | undefined;
  private points: StrokePoint[] = [];
  private isFitAwaited = false;
  private readonly fountain = new Fountain(() => this.gush());

  constructor(
    private readonly model: ApplianceManager,
    private readonly cameraObserver: { readonly cameraState: Pick<CameraStateRecord, 'scale'> },
    private readonly pencilOptions: Pick<PencilOptions, 'shouldCancelPaintingPencil'>,
    /** Keeps the pointer's own track, and says how many steps a resting pen takes. */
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
    if (!this.paintingShape) {
      const shape = this.model.createBezierCurve({ x, y });
      if (!shape) return;
      this.paintingShape = shape;
      this.bezierCurvePainter?.startPainting(shape.identifier);
      this.extraSteups = 0;
      this.curveStartIndex = 0;
      this.startDirection = undefined;
      this.addPoint({ x, y, distance: 0 });
    }
    this.touchFountain();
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
    this.touchFountain();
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
    this.fountain.stop();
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
    const extra = Math.min(this.extraSteups, 1);
    this.extraSteups -= extra;
    const [first] = curves;
    if (curves.length === 1) this.model.updateBezierCurveTail(first!, extra);
    else {
      this.model.splitBezierCurveTail(curves, extra);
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

  private touchFountain(): void {
    if (this.bezierCurvePainter?.maxExtraSteups) this.fountain.touch();
  }

  /** Counts one more step of a pointer that rests. Without a line, its rest is no part of the stroke. */
  private gush(): void {
    if (!this.canWrite()) return this.fountain.stop();
    this.model.addBezierCurveExtraSteups();
    this.extraSteups += 1;
    if (this.extraSteups >= (this.bezierCurvePainter?.maxExtraSteups ?? 0)) this.fountain.stop();
  }
}
