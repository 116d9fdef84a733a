import {
  ApplianceNames,
  RurorozirEventKind as Kind,
  type ModelMouseEvent,
  type RurorozirEvent,
  type ScreenFace,
} from '../../../contract';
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
  getWritableScreen(): ScreenFace | undefined;
  getCurrentApplianceName(): ApplianceNames;
  getTargetsMap(event: RurorozirEvent): Record<string, string> | undefined;
}

type Receive = (kind: MouseEventKind, event: ModelMouseEvent) => void;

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

const isSameList = (a: readonly string[], b: readonly string[]): boolean =>
  a.length === b.length && a.every((id, i) => id === b[i]);

/** Turns a screen's events into the model's, with what was hit on this screen. */
export class MouseEventChannel implements EventsOutput {
  private readonly hoverInvoker = new UnderclockingInvoker(HoverMouseEventLimitTimeInterval);
  private latestHitTestIdentifies: readonly string[] = [];
  private isPressed = false;

  constructor(
    private readonly delegate: MouseEventDelegate,
    private readonly onReceviedMouseEvent: Receive,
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
    const mouseEvent = this.mouseEventOf(event, screen);
    const { hitTestIdentifies = [] } = mouseEvent;
    const isThinned =
      event.kind === Kind.MouseMove &&
      kind === MouseEventKind.Move &&
      !(this.keepsEveryPoint && this.isPressed) &&
      isSameList(hitTestIdentifies, this.latestHitTestIdentifies);
    this.latestHitTestIdentifies = hitTestIdentifies;
    const deliver = (): void => this.onReceviedMouseEvent(kind, mouseEvent);
    if (isThinned) return this.hoverInvoker.invoke(deliver);
    // What is drawn or dragged ends where the pointer lets go.
    if (kind === MouseEventKind.Up) this.hoverInvoker.flush();
    else this.hoverInvoker.cancel();
    deliver();
  }

  private setPressed(kind: MouseEventKind): void {
    if (kind !== MouseEventKind.Down && kind !== MouseEventKind.Up) return;
    this.isPressed = kind === MouseEventKind.Down;
    this.hoverInvoker.limitDuration = this.isPressed
      ? MaxMouseEventLimitTimeInterval
      : HoverMouseEventLimitTimeInterval;
  }

  /** Only these two tools care what lies under the pointer, and finding it takes its time. */
  private mouseEventOf(event: RurorozirEvent, screen: ScreenFace): ModelMouseEvent {
    const { kind, pointOnScene, pointOnScreen } = event;
    const tool = this.delegate.getCurrentApplianceName();
    if (tool !== ApplianceNames.selector && tool !== ApplianceNames.eraser) return pointOnScene;
    const { x, y } = pointOnScreen;
    const hits = screen.hitTest(x, y, hitRadius(kind, tool, this.isPressed));
    return {
      ...pointOnScene,
      hitTestIdentifies: hits.map(({ id }) => id),
      targetsMap: this.delegate.getTargetsMap(event),
    };
  }
}
