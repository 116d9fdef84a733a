import type { Point } from '../../../primitives';
import type { ComponentImplement } from '../tree/component';

/** The kinds of input that a screen reports. Raw touches are sorted into drawing and camera moves first. */
export enum RurorozirEventKind {
  MouseDown = 'mouseDown',
  MouseMove = 'mouseMove',
  MouseUp = 'mouseUp',
  MouseLeave = 'mouseLeave',
  MouseWheel = 'mouseWheel',
  TouchStart = 'touchStart',
  TouchMove = 'touchMove',
  TouchEnd = 'touchEnd',
  TouchCancel = 'touchCancel',
  SortedTouchStart = 'sortedTouchStart',
  SortedTouchMove = 'sortedTouchMove',
  SortedTouchEnd = 'sortedTouchEnd',
  SortedTouchCancel = 'sortedTouchCancel',
  KeyDown = 'keyDown',
  KeyUp = 'keyUp',
}

/** What a screen reports of its user's input. */
export interface RurorozirEvent {
  kind: RurorozirEventKind;
  /** False when a press that began on the screen has left it. */
  isOnScreen: boolean;
  pointOnScreen: Point;
  pointOnScene: Point;
  /** Wheel only: the relative zoom step, and the scroll in screen pixels. */
  scale?: number;
  offsetPoint?: Point;
  /** Whose page element the pointer is on. */
  component?: ComponentImplement;
  /** The `data-target` of that part of the element: a handle of an editing box. */
  target?: string;
  /** Keys, and presses with modifiers. */
  nativeEvent?: Event;
}
