/*
 * Works out where the float bar goes, with plain numbers in screen pixels and no DOM.
 * `placementOf` sizes the bar and picks a side of the target, and `cornerOf` turns that into a
 * corner, holds it within the screen and moves it away from covers. The side is chosen without
 * regard to covers, so the final corner may lie on another side.
 */
import type { Rectangle, Size } from '../../../primitives';
import { grownBy, overlaps } from '../../engine/geometry';

export enum FloatBarPosition {
  Top,
  Bottom,
  Left,
  Right,
  Center,
}

/** Pixels inside the bar's edge, and between it and what it belongs to. */
const BarPadding = { left: 4, right: 4, top: 4, bottom: 4 };
/**
 * Both opposite margins count when room is sought, but only the one facing the target sets the
 * distance.
 */
const BarMargin = { left: 12, right: 12, top: 12, bottom: 12 };

/** Pixels between the bar and a control of the application. */
const COVER_MARGIN = 8;

interface Corner {
  left: number;
  top: number;
}

/**
 * `boxWidth` and `boxHeight` are the bar itself, while `width` and `height` include its margins.
 */
export interface Placement extends Size {
  boxWidth: number;
  boxHeight: number;
  /**
   * The four edges are the target's, not the bar's.
   */
  left: number;
  right: number;
  top: number;
  bottom: number;
  position: FloatBarPosition;
}

const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0);

/** Wherever there is room beside the target: above first. */
export function placementOf(items: readonly Size[], target: Rectangle, screen: Size): Placement {
  const wanted = BarPadding.left + BarPadding.right + sum(items.map(({ width }) => width));
  // On a phone the items give way, or the last ones would lie outside.
  const boxWidth = Math.min(wanted, screen.width);
  // The 0 keeps an empty list from giving -Infinity.
  const boxHeight = BarPadding.top + BarPadding.bottom + Math.max(0, ...items.map(({ height }) => height));
  const width = boxWidth + BarMargin.left + BarMargin.right;
  const height = boxHeight + BarMargin.top + BarMargin.bottom;
  const [left, top] = [target.originX, target.originY];
  const [right, bottom] = [left + target.width, top + target.height];
  // The order is the preference. One 40 pixel item needs 48 + 24 = 72 pixels, so a target whose
  // top is at 72 still has the bar above it.
  const rooms: [FloatBarPosition, boolean][] = [
    [FloatBarPosition.Top, top >= height],
    [FloatBarPosition.Bottom, screen.height - bottom >= height],
    [FloatBarPosition.Left, left >= width],
    [FloatBarPosition.Right, screen.width - right >= width],
  ];
  // `Top` is 0, so `||` would turn it into `Center`; `??` does not.
  const position = rooms.find(([, hasRoom]) => hasRoom)?.[0] ?? FloatBarPosition.Center;
  return { boxWidth, boxHeight, width, height, left, right, top, bottom, position };
}

/**
 * With size 48 and room 400 a value of 370 becomes 352. If the size exceeds the room the result is
 * 0, so the start of the bar stays visible.
 */
const within = (value: number, size: number, room: number): number =>
  Math.max(0, Math.min(value, room - size));

/** The nearest place that nothing covers; if possible, one that leaves the target free too. */
function clearOf(covers: readonly Rectangle[], wanted: Corner, placement: Placement, screen: Size): Corner {
  const { boxWidth: width, boxHeight: height, left, right, top, bottom } = placement;
  const isClearOf = (areas: readonly Rectangle[]) => (corner: Corner) =>
    !areas.some((area) => overlaps(area, { originX: corner.left, originY: corner.top, width, height }));
  if (isClearOf(covers)(wanted)) return wanted;
  // The target counts as one more area to avoid, but only once the bar has to move.
  const areas = [...covers, { originX: left, originY: top, width: right - left, height: bottom - top }];
  const around = areas.map((area) => grownBy(area, COVER_MARGIN));
  // Candidate left edges put the bar just before or just after each grown area. A cover from 0 to
  // 140 grows to -8 and 148, which gives -56 and 148 for a bar of 48.
  const lefts = [wanted.left, ...around.flatMap((area) => [area.originX - width, area.originX + area.width])];
  const tops = [wanted.top, ...around.flatMap((area) => [area.originY - height, area.originY + area.height])];
  const wayTo = (corner: Corner) => Math.hypot(corner.left - wanted.left, corner.top - wanted.top);
  // Each left is paired with each top and then held on the screen, which may push it back onto an
  // area. That is why the corners are tested only afterwards, nearest first.
  const corners = lefts
    .flatMap((x) =>
      tops.map((y) => ({ left: within(x, width, screen.width), top: within(y, height, screen.height) })),
    )
    .toSorted((a, b) => wayTo(a) - wayTo(b));
  // Covering the target is accepted before lying under a cover. If no corner is clear of the
  // covers, the bar stays where it was wanted.
  return corners.find(isClearOf(areas)) ?? corners.find(isClearOf(covers)) ?? wanted;
}

/** The bar's corner; it never leaves the screen, and keeps clear of what covers it. */
export function cornerOf(placement: Placement, screen: Size, covers: readonly Rectangle[] = []): Corner {
  const { boxWidth, boxHeight, left, right, top, bottom, position } = placement;
  // Centred on the target along both axes; each side below replaces just one of the two.
  const middle = { left: (left + right - boxWidth) / 2, top: (top + bottom - boxHeight) / 2 };
  const corners: Record<FloatBarPosition, Corner> = {
    [FloatBarPosition.Top]: { ...middle, top: top - BarMargin.bottom - boxHeight },
    [FloatBarPosition.Bottom]: { ...middle, top: bottom + BarMargin.top },
    [FloatBarPosition.Left]: { ...middle, left: left - BarMargin.right - boxWidth },
    [FloatBarPosition.Right]: { ...middle, left: right + BarMargin.left },
    [FloatBarPosition.Center]: middle,
  };
  const corner = corners[position];
  // A target half outside can put the centred bar at -64, which becomes 0 here.
  const wanted = {
    left: within(corner.left, boxWidth, screen.width),
    top: within(corner.top, boxHeight, screen.height),
  };
  return clearOf(covers, wanted, placement, screen);
}
