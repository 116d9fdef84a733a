import type { Point, Rectangle } from '../../../primitives';
import { grownBy } from '../geometry';
import type { ViewScreenContext } from '../screen/screen-context';
import type { ComponentImplement } from '../tree/component';
import type { Context2D } from './canvas-pool';
import type { CanvasLeafRenderer, CanvasRendererClass } from './canvas-renderer';

/** A component as a canvas layer knows it. */
export class PaintedLeaf {
  /** What it covers in the scene, as last painted. */
  bounds: Rectangle;
  /** Its place in the paint order. */
  order = 0;
  /** Time until which it is painted by itself, above the cached tiles; 0 for a leaf at rest. */
  liveUntil = 0;
  /** Its picture must not be cached. */
  readonly isFloat: boolean;
  private readonly renderer: CanvasLeafRenderer | undefined;
  private origin: Point;
  private hasFailed = false;

  constructor(
    readonly component: ComponentImplement,
    Renderer: CanvasRendererClass,
    context: ViewScreenContext,
    private readonly onError: (error: unknown) => void,
  ) {
    this.isFloat = Renderer.disableCache ?? false;
    this.renderer = this.attempt(() => new Renderer(component, context));
    ({ bounds: this.bounds, origin: this.origin } = this.measure());
  }

  get isLive(): boolean {
    return this.liveUntil > 0;
  }

  refresh(): void {
    this.attempt(() => this.renderer?.refreshPayload());
    ({ bounds: this.bounds, origin: this.origin } = this.measure());
  }

  updateContext(context: ViewScreenContext): void {
    this.attempt(() => this.renderer?.updateContext(context));
  }

  /** How far the component has moved since it was last painted. */
  get way(): Point {
    const { originX, originY } = this.component;
    return { x: originX - this.origin.x, y: originY - this.origin.y };
  }

  /** `left` and `top` are those of the canvas, in pixels of the scene at this scale. */
  paint(context: Context2D, scale: number, left: number, top: number): void {
    if (this.isFloat) return;
    const { x, y } = this.origin;
    context.setTransform(scale, 0, 0, scale, x * scale - left, y * scale - top);
    this.attempt(() => this.renderer?.paint(context));
  }

  /** Onto the screen's canvas, where the component is now. */
  paintDirectly(context: Context2D, scale: number, left: number, top: number): void {
    const { originX, originY } = this.component;
    context.setTransform(scale, 0, 0, scale, originX * scale - left, originY * scale - top);
    this.attempt(() => this.renderer?.paint(context));
  }

  dispose(): void {
    this.renderer?.dispose();
  }

  private measure(): { bounds: Rectangle; origin: Point } {
    const { originX, originY, width, height } = this.component;
    const overflow = this.attempt(() => this.renderer?.overflow) ?? 0;
    return {
      bounds: grownBy({ originX, originY, width, height }, overflow),
      origin: { x: originX, y: originY },
    };
  }

  /** What can't be painted is left out: the shapes around it must not suffer. */
  private attempt<Result>(work: () => Result): Result | undefined {
    try {
      return work();
    } catch (error) {
      if (!this.hasFailed) this.onError(error);
      this.hasFailed = true;
      return undefined;
    }
  }
}
