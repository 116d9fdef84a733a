import type { Rectangle } from '../../../primitives';
import { scopeOf } from '../../engine/input/attention';
import { ROOT_CLASS } from '../style/inject';

/** The application's controls over the screen that holds an element, in its pixels. They carry `data-covers-board`. */
export function coversAround(element: Element | null): Rectangle[] {
  const board = element?.closest<HTMLElement>(`.${ROOT_CLASS}`);
  if (!board) return [];
  const corner = board.getBoundingClientRect();
  const zoom = corner.width / board.offsetWidth || 1;
  return [...scopeOf(board).querySelectorAll('[data-covers-board]')]
    .map((cover) => cover.getBoundingClientRect())
    .filter(({ width, height }) => width && height)
    .map(({ left, top, width, height }) => ({
      originX: (left - corner.left) / zoom,
      originY: (top - corner.top) / zoom,
      width: width / zoom,
      height: height / zoom,
    }));
}
