import type { Rectangle, ViewScreenContext } from '../../../contract';
import { grownBy } from '../geometry';
import type { ComponentImplement } from '../tree/component';
import type { Context2D } from './canvas-pool';
import type { CanvasLeafRenderer, CanvasRendererClass } from './canvas-renderer';

/** A component as a canvas layer knows it. */
export class PaintedLeaf {
  readonly renderer: CanvasLeafRenderer;
  /** What it covers in the scene, as last painted. */
  bounds: Rectangle;
  /** Its place in the paint order. */
  order = 0;
  /** Time until which it is painted by itself, above the cached tiles; 0 for a leaf at rest. */
  liveUntil = 0;

  constructor(
    readonly component: ComponentImplement,
    Renderer: CanvasRendererClass,
    context: ViewScreenContext,
  ) {
    this.renderer = new Renderer(component, context);
    this.bounds = this.measure();
  }

  get isLive(): boolean {
    return this.liveUntil > 0;
  }

  refresh(): void {
    this.renderer.refreshPayload();
    this.bounds = this.measure();
  }

  /** `left` and `top` are those of the canvas, in pixels of the scene at this scale. */
  paint(context: Context2D, scale: number, left: number, top: number): void {
    const { originX, originY } = this.component;
    context.setTransform(scale, 0, 0, scale, originX * scale - left, originY * scale - top);
    this.renderer.paint(context);
  }

  private measure(): Rectangle {
    const { originX, originY, width, height } = this.component;
    return grownBy({ originX, originY, width, height }, this.renderer.overflow);
  }
}
