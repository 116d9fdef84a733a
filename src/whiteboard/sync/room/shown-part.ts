import type { CameraStateRecord } from '../../display/engine/camera/camera-state';
import type { Rectangle, Size } from '../../primitives';

/** Along one axis. */
interface Span {
  from: number;
  to: number;
}

interface Page {
  ppt?: Size | undefined;
  components: readonly (Rectangle & { hitTestingBoxMargin: number })[];
}

/** What of somebody's view is to be seen on other screens. */
export interface ShownPart {
  /** In the middle of them, as far as that leaves everything in sight. */
  middle: Rectangle;
  all: Rectangle;
}

const clamp = (value: number, least: number, most: number): number => Math.min(Math.max(value, least), most);
const lengthOf = ({ from, to }: Span): number => to - from;
const columnsOf = ({ originX, width }: Rectangle): Span => ({ from: originX, to: originX + width });
const rowsOf = ({ originY, height }: Rectangle): Span => ({ from: originY, to: originY + height });
const rectangleOf = (x: Span, y: Span): Rectangle => ({
  originX: x.from,
  originY: y.from,
  width: lengthOf(x),
  height: lengthOf(y),
});

/** The slide without the margins beside it. It keeps its length while it is moved out of sight: nothing zooms. */
function slideIn(view: Span, slide: number): Span {
  const length = Math.min(lengthOf(view), slide);
  const from = clamp(-slide / 2, view.from, view.to - length);
  return { from, to: from + length };
}

const clipped = (span: Span, { from, to }: Span): Span => ({
  from: Math.max(span.from, from),
  to: Math.min(span.to, to),
});
const around = (a: Span, b: Span): Span => ({ from: Math.min(a.from, b.from), to: Math.max(a.to, b.to) });

/** A part of a view, and what stands beside it in the view. */
export function withNeighbours(part: Rectangle, view: Rectangle, components: Page['components']): Rectangle {
  const [columns, rows] = [columnsOf(view), rowsOf(view)];
  let [x, y] = [columnsOf(part), rowsOf(part)];
  for (const component of components) {
    // A slide is a component too, and so are the frames of selections.
    if (!('selectable' in component)) continue;
    const { originX, originY, width, height, hitTestingBoxMargin: margin } = component;
    const right = clipped({ from: originX - margin, to: originX + width + margin }, columns);
    const down = clipped({ from: originY - margin, to: originY + height + margin }, rows);
    if (lengthOf(right) < 0 || lengthOf(down) < 0) continue;
    [x, y] = [around(x, right), around(y, down)];
  }
  return rectangleOf(x, y);
}

/**
 * A slide rarely has the proportions of a board, and the empty margins beside it would make it smaller on every
 * other board. They count only where something stands in them.
 */
export function shownPartOf(view: Rectangle, { ppt, components }: Page): ShownPart {
  if (!ppt) return { middle: view, all: view };
  const middle = rectangleOf(slideIn(columnsOf(view), ppt.width), slideIn(rowsOf(view), ppt.height));
  return { middle, all: withNeighbours(middle, view, components) };
}

/** The largest picture with all of it. What is in sight anyhow moves nothing. */
export function cameraShowing({ middle, all }: ShownPart, { width, height }: Size): CameraStateRecord {
  const scale = Math.min(width / all.width, height / all.height);
  const centerOf = (own: Span, { from, to }: Span, seen: number) =>
    clamp((own.from + own.to) / 2, to - seen / 2, from + seen / 2);
  return {
    centerX: centerOf(columnsOf(middle), columnsOf(all), width / scale),
    centerY: centerOf(rowsOf(middle), rowsOf(all), height / scale),
    scale,
  };
}
