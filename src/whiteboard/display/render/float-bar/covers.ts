import type { Rectangle } from '../../../primitives';
import { scopeOf } from '../../engine/input/attention';
import { ROOT_CLASS } from '../style/inject';

/** The application's controls over the board that holds an element. They carry `data-covers-board`. */
export const coversOf = (element: Element): DOMRect[] =>
  [...scopeOf(element).querySelectorAll('[data-covers-board]')]
    .map((cover) => cover.getBoundingClientRect())
    .filter(({ width, height }) => width && height);

/** The same in pixels of its screen. */
export function coversAround(element: Element | null): Rectangle[] {
  const board = element?.closest<HTMLElement>(`.${ROOT_CLASS}`);
  if (!board) return [];
  const corner = board.getBoundingClientRect();
  const zoom = corner.width / board.offsetWidth || 1;
  return coversOf(board).map(({ left, top, width, height }) => ({
    originX: (left - corner.left) / zoom,
    originY: (top - corner.top) / zoom,
    width: width / zoom,
    height: height / zoom,
  }));
}
