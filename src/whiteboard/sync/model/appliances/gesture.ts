import type { Point } from '../../../primitives';
import { Synced, withFields } from '../../engine/index';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import type { MemberStateRecord } from '../members/member-state';
import type { ScenePath } from '../scenes/scene-path';
import { declare } from '../schema/declare';

/** A pointer event in scene coordinates; hits were found on the author's screen. */
export interface ModelMouseEvent extends Point {
  /** Components under the pointer, topmost first. */
  hitTestIdentifies?: readonly string[];
  /** What lies under the pointer inside such a component, by its identifier: an edge of an editing box. */
  targetsMap?: Record<string, string>;
}

export interface ModelKeyEvent {
  kind: string;
}

/**
 * How far a press must move to be a drag, in units of a view's `pixelWidth`: about three pixels of the
 * author's screen at any zoom.
 */
const DRAG_DISTANCE = 8;

interface Cursor {
  /** Where the others see the pointer, if not where it is. */
  fixedCursorInScenePoint: Point | undefined;
}

type Callback = 'onClick' | 'onDrag' | 'onHover' | 'onDraggingStateChanged';

/**
 * Base of the tools. It makes clicks and drags of a member's pointer events: a press that stays where
 * it is becomes a click, one that moves a drag, and `onDraggingStateChanged` tells where that begins
 * and ends.
 */
export class Gesture extends withFields<Cursor>()(Synced) {
  declare context: AbstractApplianceManager;
  declare pressedPoint: ModelMouseEvent | undefined;
  /** Moves of a press that isn't a drag yet; none during a drag. */
  declare dragEventsBuffer: readonly ModelMouseEvent[] | undefined;

  constructor(context: AbstractApplianceManager) {
    super();
    // The clicker has no use for it, and no such field.
    if ('context' in this) this.context = context;
  }

  get isPressDown(): boolean {
    return this.pressedPoint !== undefined;
  }
  get isDragging(): boolean {
    return this.isPressDown && this.dragEventsBuffer === undefined;
  }
  /** Whether the moves before a press became a drag belong to it. */
  protected get needBufferDragEvent(): boolean {
    return false;
  }

  onKeyUp(_event: ModelKeyEvent): void {}
  onKeyDown(_event: ModelKeyEvent): void {}
  onVennorEvent(_name: string, _payload: unknown): void {}
  protected onDraggingStateChanged(_event: ModelMouseEvent): void {}
  protected onDrag(_event: ModelMouseEvent): void {}
  protected onHover(_event: ModelMouseEvent): void {}
  protected onClick(_event: ModelMouseEvent): void {}

  onDestroy(): void {
    this.endPress();
  }

  /** Only when an older client has turned the page: for every member, in the name of the one who did. */
  onSceneChanged(_previousPath: ScenePath): void {
    this.pressedPoint = undefined;
    this.dragEventsBuffer = undefined;
  }

  /** Another tool gets the rest of the press. */
  onMemberStateChanged(state: MemberStateRecord, previous: MemberStateRecord): void {
    if (state.currentApplianceName !== previous.currentApplianceName) this.endPress();
  }

  onMouseDown(event: ModelMouseEvent): void {
    this.endPress();
    this.pressedPoint = event;
    this.dragEventsBuffer = [];
  }

  onMouseMove(event: ModelMouseEvent): void {
    if (this.isPressDown) this.onPressedAndDrag(event);
    else this.invokeCallback('onHover', event);
  }

  onMouseUp(event: ModelMouseEvent): void {
    const pressed = this.pressedPoint;
    if (!pressed) return;
    const { isDragging } = this;
    this.pressedPoint = undefined;
    this.dragEventsBuffer = undefined;
    if (isDragging) this.invokeCallback('onDraggingStateChanged', event);
    else this.invokeCallback('onClick', pressed);
  }

  /** A press goes on outside the board until its end. */
  onMouseLeave(event: ModelMouseEvent): void {
    if (!this.isPressDown) this.invokeCallback('onHover', { ...event, hitTestIdentifies: [] });
  }

  /** A press that nobody will end; a drag keeps what it has reached. */
  protected endPress(): void {
    if (this.isDragging) this.onMouseUp(this.pressedPoint!);
    this.pressedPoint = undefined;
    this.dragEventsBuffer = undefined;
  }

  /** True for a press that is a drag from its first move on. */
  protected makeSureItsDraggingEvent(_event: ModelMouseEvent): boolean {
    return false;
  }

  private onPressedAndDrag(event: ModelMouseEvent): void {
    if (this.isDragging) this.invokeCallback('onDrag', event);
    else this.checkShouldChangeGestureToDrag(event);
  }

  private checkShouldChangeGestureToDrag(event: ModelMouseEvent): void {
    const moves = this.dragEventsBuffer!.concat([event]);
    this.dragEventsBuffer = moves;
    const pressed = this.pressedPoint!;
    if (!this.makeSureItsDraggingEvent(pressed) && !this.shouldChangeGestureToDrag(event.x, event.y)) return;
    this.dragEventsBuffer = undefined;
    this.invokeCallback('onDraggingStateChanged', pressed);
    for (const move of this.needBufferDragEvent ? moves : [event]) this.invokeCallback('onDrag', move);
  }

  private shouldChangeGestureToDrag(x: number, y: number): boolean {
    const { pixelWidth } = this.context?.getViewState() ?? { pixelWidth: 1 };
    const pressed = this.pressedPoint!;
    const distance = Math.max(Math.abs(x - pressed.x), Math.abs(y - pressed.y));
    return distance * pixelWidth >= DRAG_DISTANCE;
  }

  private invokeCallback(name: Callback, event: ModelMouseEvent): void {
    this[name](event);
  }
}

declare({ classId: 40, clazz: Gesture });
