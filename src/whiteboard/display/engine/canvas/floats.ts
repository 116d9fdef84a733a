import type { Rectangle } from '../../../primitives';
import { overlaps } from '../geometry';
import type { Context2D } from './canvas-pool';
import type { PaintedLeaf } from './painted-leaf';
import { clipTo, type Viewport } from './tile';

/** A leaf that is carried along with many others keeps its old bounds until they rest. */
const placeOf = ({ bounds, way }: PaintedLeaf): Rectangle => ({
  ...bounds,
  originX: bounds.originX + way.x,
  originY: bounds.originY + way.y,
});

/**
 * Paints the leaves that no cache holds onto the finished picture. What lies under and over one is painted
 * again with it, so that it keeps its place in the order. `leaves` are all, in paint order.
 */
export function paintFloats(
  context: Context2D,
  floats: Iterable<PaintedLeaf>,
  leaves: readonly PaintedLeaf[],
  vision: Rectangle,
  { scale, left, top }: Viewport,
): void {
  for (const float of floats) {
    const region = placeOf(float);
    if (!overlaps(region, vision)) continue;
    context.save();
    clipTo(context, region, scale, left, top);
    for (const leaf of leaves)
      if (overlaps(placeOf(leaf), region)) leaf.paintDirectly(context, scale, left, top);
    context.restore();
  }
}
