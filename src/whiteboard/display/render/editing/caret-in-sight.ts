import { useEffect, type RefObject } from 'react';
import type { Point, Rectangle } from '../../../primitives';
import type { TextareaShape } from '../../../sync/model/index';
import { overlaps } from '../../engine/geometry';
import { visionRectangleOf } from '../../engine/camera/camera';
import type { ScreenImplement } from '../../engine/index';
import { coversOf } from '../float-bar/covers';
import { ROOT_CLASS } from '../style/inject';

/** Of the letters' height: room that is kept free for the next ones. */
const ROOM = 1.5;
/** Of what can be seen: where a caret is put that has left it. More is to come on its right. */
const PLACE: Point = { x: 0.6, y: 0.5 };
const STRAIGHT: Point = { x: 0, y: 0 };

interface Sight {
  /** What can be seen without a glance. */
  area: Rectangle;
  /** Controls that lie on it. */
  covers: readonly Rectangle[];
}

const contains = (outer: Rectangle, { originX, originY, width, height }: Rectangle): boolean =>
  originX >= outer.originX &&
  originY >= outer.originY &&
  originX + width <= outer.originX + outer.width &&
  originY + height <= outer.originY + outer.height;

/** Where to look to see the caret, from the middle of the area: as now if that will do, else straight ahead. All in scene units. */
export function glanceAt(caret: Rectangle, { area, covers }: Sight, now: Point): Point {
  const isInSight = ({ x, y }: Point) => {
    const seen = { ...caret, originX: caret.originX - x, originY: caret.originY - y };
    return contains(area, seen) && !covers.some((cover) => overlaps(cover, seen));
  };
  const placed = {
    x: caret.originX - area.originX - area.width * PLACE.x,
    y: caret.originY - area.originY - area.height * PLACE.y,
  };
  const glances = [now.x, 0, placed.x].flatMap((x) => [now.y, 0, placed.y].map((y) => ({ x, y })));
  return glances.find(isInSight) ?? placed;
}

let ruler: CanvasRenderingContext2D | null = null;

function widthOf(text: string, field: HTMLTextAreaElement): number {
  ruler ??= document.createElement('canvas').getContext('2d');
  if (!ruler) return 0;
  const { fontStyle, fontWeight, fontSize, fontFamily } = getComputedStyle(field);
  ruler.font = `${fontStyle} ${fontWeight} ${fontSize} ${fontFamily}`;
  return ruler.measureText(text).width;
}

function caretOf(field: HTMLTextAreaElement, { originX, originY, currentScale }: TextareaShape): Rectangle {
  const { value, selectionEnd } = field;
  const lines = value.slice(0, selectionEnd).split('\n');
  const height = parseFloat(getComputedStyle(field).lineHeight) * currentScale;
  return {
    originX: originX + widthOf(lines.at(-1)!, field) * currentScale,
    originY: originY + (lines.length - 1) * height,
    width: ROOM * height,
    height,
  };
}

/** A phone's keyboard lies over the page. */
function openPartOf(board: DOMRect): DOMRect {
  const { offsetLeft = 0, offsetTop = 0, width = Infinity, height = Infinity } = window.visualViewport ?? {};
  const [left, top] = [Math.max(board.left, offsetLeft), Math.max(board.top, offsetTop)];
  const right = Math.min(board.right, offsetLeft + width);
  const bottom = Math.min(board.bottom, offsetTop + height);
  return right > left && bottom > top ? new DOMRect(left, top, right - left, bottom - top) : board;
}

/** What the camera shows when it has come to rest. */
const visionOf = (screen: ScreenImplement): Rectangle => visionRectangleOf(screen.targetCamera, screen);

function sightOf(field: Element, screen: ScreenImplement): Sight {
  const vision = visionOf(screen);
  const board = field.closest(`.${ROOT_CLASS}`)!.getBoundingClientRect();
  const onScene = ({ left, top, width, height }: DOMRect): Rectangle => ({
    originX: vision.originX + ((left - board.left) / board.width) * vision.width,
    originY: vision.originY + ((top - board.top) / board.height) * vision.height,
    width: (width / board.width) * vision.width,
    height: (height / board.height) * vision.height,
  });
  return { area: onScene(openPartOf(board)), covers: coversOf(field).map(onScene) };
}

/** Lets the view go along with a caret that leaves it, and back again with the next line. Tells whether it went. */
function follower(screen: ScreenImplement): (caret: Rectangle) => boolean {
  let home = visionOf(screen);
  return (caret) => {
    const { originX, originY, width, height } = visionOf(screen);
    const isResized = Math.abs(width - home.width) > 1 || Math.abs(height - home.height) > 1;
    if (isResized) home = visionOf(screen);
    const now = { x: originX - home.originX, y: originY - home.originY };
    const { x, y } = glanceAt(caret, { area: home, covers: [] }, now);
    if (x === now.x && y === now.y) return false;
    screen.context.scrollTo?.({
      centerX: home.originX + x + width / 2,
      centerY: home.originY + y + height / 2,
    });
    const moved = visionOf(screen);
    return moved.originX !== originX || moved.originY !== originY;
  };
}

/**
 * Whoever types sees what he types, and so do those who share his view. Past his keyboard and his controls he
 * looks alone, and so does a follower past the edge.
 */
export function useCaretInSight(
  field: RefObject<HTMLTextAreaElement | null>,
  shape: TextareaShape,
  screen: ScreenImplement,
  isMine: boolean,
): void {
  useEffect(() => {
    if (!isMine) return undefined;
    const { glance } = screen;
    const follow = follower(screen);
    let caret: Rectangle;
    let lastTyped = '';
    let isAway = false;
    const look = () => {
      if (!field.current) return;
      caret = caretOf(field.current, shape);
      const typed = JSON.stringify([field.current.value, field.current.selectionStart, caret]);
      // Whoever has moved the view off the caret stays there until he types on, wherever he clicks meanwhile.
      if (isAway && typed === lastTyped) return glance.moveTo(STRAIGHT);
      [lastTyped, isAway] = [typed, false];
      // Near the edge a look is enough: a short word there moves nobody's view.
      const hasFollowed = follow({ ...caret, width: 0, height: 0 });
      // A view that went along needs no glance on top of it.
      const now = hasFollowed ? STRAIGHT : glance.target;
      glance.moveTo(glanceAt(caret, sightOf(field.current, screen), now));
    };
    const onMove = () =>
      // After `look`, when it is a new size of the board that moved the view.
      queueMicrotask(() => {
        const { x, y } = glance.target;
        const seen = { originX: caret.originX - x, originY: caret.originY - y, width: 0, height: 0 };
        isAway = !contains(visionOf(screen), seen);
      });
    const end = new AbortController();
    const { signal } = end;
    document.addEventListener('selectionchange', look, { signal });
    for (const change of ['resize', 'scroll'])
      window.visualViewport?.addEventListener(change, look, { signal });
    screen.addSizeUpdatedListener(look);
    screen.addScreenUpdatedListener(onMove);
    look();
    return () => {
      end.abort();
      screen.removeSizeUpdatedListener(look);
      screen.removeScreenUpdatedListener(onMove);
      glance.moveTo(STRAIGHT);
    };
  }, [field, shape, screen, isMine]);
}
