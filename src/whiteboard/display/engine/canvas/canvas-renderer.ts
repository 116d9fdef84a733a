import type { ViewScreenContext } from '../screen/screen-context';
import type { ComponentImplement } from '../tree/component';
import type { IsVisible } from '../tree/component-definition';
import type { Context2D } from './canvas-pool';

/** Draws one component on canvases. */
export interface CanvasLeafRenderer {
  /** Scene units by which the picture reaches beyond the component's rectangle. */
  readonly overflow: number;
  updateContext(context: ViewScreenContext): void;
  /** The payload may have changed. */
  refreshPayload(): void;
  /** One unit is one scene unit, and the component's top left corner the origin. */
  paint(context: Context2D): void;
  dispose(): void;
}

export interface CanvasRendererClass {
  new (component: ComponentImplement, context: ViewScreenContext): CanvasLeafRenderer;
  isVisible?: IsVisible;
  /** No cache keeps its picture: it is painted with every frame of its layer, and so is all that it overlaps. */
  disableCache?: boolean;
}
