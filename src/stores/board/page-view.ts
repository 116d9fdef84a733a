import type { CameraStateRecord, Rectangle, Size } from '../../whiteboard/types';

/**
 * What somebody wants to see of a page, in the page's own units. It knows nothing of the board's size: each size
 * shows it as well as it can and leaves it as it is.
 */
export interface PageView {
  centerX: number;
  centerY: number;
  /** Around the middle. All of it is to be in sight. */
  region: Size;
  /** The region without what was written beyond it. */
  core: Size;
  /** The scale on a board that has room for more. */
  largest: number;
}

/** Along one axis, from the view's middle. */
interface Span {
  from: number;
  to: number;
}

const lengthOf = ({ from, to }: Span): number => to - from;
export const clamp = (value: number, least: number, most: number): number =>
  Math.min(Math.max(value, least), most);
const divided = ({ width, height }: Size, by: number): Size => ({ width: width / by, height: height / by });

export const viewOf = (
  region: Size,
  largest: number,
  { centerX, centerY } = { centerX: 0, centerY: 0 },
): PageView => ({
  centerX,
  centerY,
  region,
  core: region,
  largest,
});

/**
 * A region with what was written beside it, up to half a view on each side. Each size of the board shows other
 * margins; if all that was ever written there counted, the page would get smaller with every one of them.
 */
const spanWith = (region: number, core: number, from: number, to: number): Span => ({
  from: clamp(from, -core, -region / 2),
  to: clamp(to, region / 2, core),
});

function spansOf({ centerX, centerY, region, core }: PageView, written?: Rectangle): [x: Span, y: Span] {
  const {
    originX: left,
    originY: top,
    width,
    height,
  } = written ?? { originX: centerX, originY: centerY, width: 0, height: 0 };
  return [
    spanWith(region.width, core.width, left - centerX, left + width - centerX),
    spanWith(region.height, core.height, top - centerY, top + height - centerY),
  ];
}

/** How far the middle moves to bring a span into sight: no further than it must. */
function shiftFor({ from, to }: Span, seen: number): number {
  const [least, most] = [to - seen / 2, from + seen / 2];
  return least > most ? (from + to) / 2 : clamp(0, least, most);
}

/**
 * The camera that shows a view on a board of some size. It follows from these alone, so an old size brings the
 * old camera back, whatever sizes came in between. `written` is what its user has written since the choice.
 */
export function cameraFor(view: PageView, size: Size, written?: Rectangle): CameraStateRecord {
  const [x, y] = spansOf(view, written);
  const scale = Math.min(size.width / lengthOf(x), size.height / lengthOf(y), view.largest);
  return {
    centerX: view.centerX + shiftFor(x, size.width / scale),
    centerY: view.centerY + shiftFor(y, size.height / scale),
    scale,
  };
}

/** The view after its user has moved the camera. A zoom counts for all sizes: 30 % may be large on a small board. */
export function movedView(
  view: PageView,
  { centerX, centerY }: CameraStateRecord,
  zoom: number,
  written?: Rectangle,
): PageView {
  const [width, height] = spansOf(view, written).map(lengthOf) as [number, number];
  const region = divided({ width, height }, zoom);
  return { centerX, centerY, region, core: divided(view.core, zoom), largest: view.largest * zoom };
}
