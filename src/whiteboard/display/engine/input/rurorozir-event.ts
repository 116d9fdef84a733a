import type { Point } from '../../../primitives';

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
  /** What the pointer is on, when that is a named part of a component's page element: a handle of an editing box. */
  target?: ComponentTarget;
  /** Keys, and presses with modifiers. */
  nativeEvent?: Event;
}

export interface ComponentTarget {
  /** Identifier of the model object. */
  identifier: string;
  name: string;
}
