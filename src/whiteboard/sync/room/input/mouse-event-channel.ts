import { RurorozirEventKind as Kind } from '../../../display/engine/input/rurorozir-event';
import type { RurorozirEvent, ScreenImplement } from '../../../display/index';
import type { Point } from '../../../primitives';
import { ApplianceNames } from '../../model/appliances/appliance-names';
import type { ModelMouseEvent } from '../../model/index';
import type { EventsOutput } from './events-channel';
import { hitRadius } from './hit-radius';
import { UnderclockingInvoker } from './underclocking-invoker';

export enum MouseEventKind {
  Down = 'down',
  Move = 'move',
  Up = 'up',
  Leave = 'leave',
}

/**
 * Ms between two moves that hit the same things. Every member runs every move, and the log keeps it:
 * a hovering pointer may lag, a pressed one may not.
 */
const HoverMouseEventLimitTimeInterval = 100;
const MaxMouseEventLimitTimeInterval = 16;

export interface MouseEventDelegate {
  getWritableScreen(): ScreenImplement | undefined;
  getCurrentApplianceName(): ApplianceNames;
  getTargetsMap(event: RurorozirEvent): Record<string, string> | undefined;
}

/** `eraserRadius` is in pixels of the screen, and 0 unless the eraser is pressed. */
export type ReceiveMouseEvent = (
  kind: MouseEventKind,
  eraserRadius: number,
  mouseEvent: ModelMouseEvent,
  rurorozirEvent: RurorozirEvent,
) => void;

const KINDS: Partial<Record<Kind, MouseEventKind>> = {
  [Kind.MouseDown]: MouseEventKind.Down,
  [Kind.SortedTouchStart]: MouseEventKind.Down,
  [Kind.MouseMove]: MouseEventKind.Move,
  [Kind.SortedTouchMove]: MouseEventKind.Move,
  [Kind.MouseUp]: MouseEventKind.Up,
  [Kind.SortedTouchEnd]: MouseEventKind.Up,
  [Kind.SortedTouchCancel]: MouseEventKind.Up,
  [Kind.MouseLeave]: MouseEventKind.Leave,
};

function kindOf({ kind }: RurorozirEvent): MouseEventKind {
  const known = KINDS[kind];
  if (!known) throw new Error(`invalid kind ${kind}`);
  return known;
}

const isSameList = (a: readonly string[] = [], b: readonly string[] = []): boolean =>
  a.length === b.length && a.every((id, i) => id === b[i]);

/** Points on the way, none further than `step` from the next; the last one is `to`. */
function pointsBetween(from: Point, to: Point, step: number): Point[] {
  const count = Math.ceil(Math.hypot(to.x - from.x, to.y - from.y) / step) || 1;
  return Array.from({ length: count }, (_, i) => ({
    x: from.x + ((to.x - from.x) * (i + 1)) / count,
    y: from.y + ((to.y - from.y) * (i + 1)) / count,
  }));
}

/** Turns a screen's events into the model's, with what was hit on this screen. */
export class MouseEventChannel implements EventsOutput {
  private readonly hoverInvoker = new UnderclockingInvoker(HoverMouseEventLimitTimeInterval);
  private latest: ModelMouseEvent | undefined;
  private isPressed = false;
  /** On the screen, while it is pressed. */
  private eraserPoint: Point | undefined;

  constructor(
    private readonly delegate: MouseEventDelegate,
    private readonly onReceviedMouseEvent: ReceiveMouseEvent,
    /** A pressed pen leaves out no point of its way. */
    private readonly keepsEveryPoint = false,
  ) {}

  readonly onStart = (event: RurorozirEvent): void => this.handle(event, MouseEventKind.Down);
  readonly onEvent = (event: RurorozirEvent): void => this.handle(event, kindOf(event));
  readonly onCancel = (event: RurorozirEvent): void => this.handle(event, MouseEventKind.Up);

  release(): void {
    this.hoverInvoker.cancel();
  }

  private handle(event: RurorozirEvent, kind: MouseEventKind): void {
    const screen = this.delegate.getWritableScreen();
    if (!screen) return;
    this.setPressed(kind);
    const tool = this.delegate.getCurrentApplianceName();
    const radius = hitRadius(event.kind, tool, this.isPressed);
    const isErasing = tool === ApplianceNames.eraser && this.isPressed;
    const mouseEvent = this.mouseEventOf(event, screen, tool, radius);
    this.eraserPoint = isErasing ? event.pointOnScreen : undefined;
    const { latest } = this;
    this.latest = kind === MouseEventKind.Leave ? undefined : mouseEvent;
    const isThinned =
      kind === MouseEventKind.Move &&
      !(this.keepsEveryPoint && this.isPressed) &&
      isSameList(mouseEvent.hitTestIdentifies, latest?.hitTestIdentifies);
    // A pen that rests still tells of each change of its pressure.
    if (isThinned && mouseEvent.x === latest?.x && mouseEvent.y === latest.y) return;
    const deliver = (): void => this.onReceviedMouseEvent(kind, isErasing ? radius : 0, mouseEvent, event);
    if (isThinned) return this.hoverInvoker.invoke(deliver);
    // What is drawn or dragged ends where the pointer lets go.
    if (kind === MouseEventKind.Up) this.hoverInvoker.flush();
    else this.hoverInvoker.cancel();
    deliver();
  }

  private setPressed(kind: MouseEventKind): void {
    if (kind !== MouseEventKind.Down && kind !== MouseEventKind.Up) return;
    this.isPressed = kind === MouseEventKind.Down;
    this.eraserPoint = undefined;
    this.hoverInvoker.limitDuration = this.isPressed
      ? MaxMouseEventLimitTimeInterval
      : HoverMouseEventLimitTimeInterval;
  }

  /** Only these two tools care what lies under the pointer, and finding it takes its time. */
  private mouseEventOf(
    event: RurorozirEvent,
    screen: ScreenImplement,
    tool: ApplianceNames,
    radius: number,
  ): ModelMouseEvent {
    const { pointOnScene, pointOnScreen } = event;
    if (tool !== ApplianceNames.selector && tool !== ApplianceNames.eraser) return pointOnScene;
    // A quick eraser passes most lines between two events.
    const way = pointsBetween(this.eraserPoint ?? pointOnScreen, pointOnScreen, radius);
    const hits = way.flatMap(({ x, y }) => screen.hitTest(x, y, radius));
    return {
      ...pointOnScene,
      hitTestIdentifies: [...new Set(hits.map(({ id }) => id))],
      targetsMap: this.delegate.getTargetsMap(event),
    };
  }
}
