import { DeviceType, type Point } from '../../../primitives';
import { clamp } from '../geometry';
import type { ScreenImplement } from '../screen/screen';
import { Attention } from './attention';
import type { EngineEvent } from './engine-event';
import { isPageEnlarged } from './page-zoom';
import { RurorozirEventKind as Kind } from './rurorozir-event';

/** Pixels for the wheels that count in lines or pages. */
const LINE_PX = 16;
const PAGE_PX = 400;
/** A notch of a mouse wheel zooms by a tenth; touch pads send many small steps. */
const ZOOM_PER_PX = 0.01;
const MAX_ZOOM_STEP = 0.1;

const TOUCH_KINDS = {
  pointerdown: Kind.TouchStart,
  pointermove: Kind.TouchMove,
  pointerup: Kind.TouchEnd,
  pointercancel: Kind.TouchCancel,
} as const;
const MOUSE_KINDS = {
  pointerdown: Kind.MouseDown,
  pointermove: Kind.MouseMove,
  pointerup: Kind.MouseUp,
  pointercancel: Kind.MouseUp,
} as const;
type PointerName = keyof typeof MOUSE_KINDS;

/** Some browsers tell of composing only by this code. */
const COMPOSING_KEY = 229;

/** Ms after a pen's last event in which a touch is the hand that holds it. */
const PEN_NEAR_MS = 400;

/** Ms in which an element stays where it is. */
const FRAME_MS = 16;
const UNMEASURED = { left: 0, top: 0, zoom: 1, measuredAt: -Infinity };

type Listener = (event: EngineEvent) => void;

/** Text that is typed elsewhere in the page is no command to the board. */
const isForeignField = (target: EventTarget | null, board: Element): boolean =>
  target instanceof HTMLElement &&
  !board.contains(target) &&
  (target.isContentEditable || /^(input|textarea|select)$/i.test(target.tagName));

/** A dialog of the classroom has its keys to itself. A host page may have the whole classroom in one. */
const isInDialog = (target: EventTarget | null, board: Element): boolean =>
  target instanceof Element && target.closest('[role="dialog"]')?.contains(board) === false;

const partOf = (target: EventTarget | null): string | undefined =>
  target instanceof Element ? target.closest<HTMLElement>('[data-target]')?.dataset.target : undefined;

/** Turns the page's events on one screen's element into the engine's. */
export class EventProxyImplement {
  private readonly listeners = new Set<Listener>();
  private readonly fingers = new Map<number, Point>();
  private element: HTMLElement | null = null;
  private corner = UNMEASURED;
  private binding: AbortController | undefined;
  /** The press that is followed over the whole page until its end. */
  private press: AbortController | undefined;
  /** The mouse or pen that began the press, as it last told of itself. No other contact counts meanwhile. */
  private holder: PointerEvent | undefined;
  private penSeenAt = -Infinity;
  private readonly attention = new Attention();
  /** Keys that are down, by their codes. */
  private readonly keys = new Map<string, KeyboardEvent>();

  constructor(
    private readonly screen: ScreenImplement,
    private readonly interrupts: (event: Event) => boolean,
    element: HTMLElement | null,
  ) {
    this.bind(element);
  }

  addListener(listener: Listener): void {
    this.listeners.add(listener);
  }
  removeListener(listener: Listener): void {
    this.listeners.delete(listener);
  }

  bind(element: HTMLElement | null): void {
    this.binding?.abort();
    this.press?.abort();
    this.press = this.holder = undefined;
    this.fingers.clear();
    this.element = element;
    this.corner = UNMEASURED;
    if (!element) return;
    const { signal } = (this.binding = new AbortController());
    element.addEventListener('pointerdown', this.onPointerDown, { signal });
    element.addEventListener('pointermove', this.onHover, { signal });
    element.addEventListener('pointerleave', this.onPointerLeave, { signal });
    element.addEventListener('wheel', this.onWheel, { signal, passive: false });
    element.addEventListener('touchmove', this.onTouchMove, { signal, passive: false });
    element.addEventListener('contextmenu', this.onContextMenu, { signal });
    this.attention.watch(element, signal);
    window.addEventListener('keydown', this.onKey, { signal });
    window.addEventListener('keyup', this.onKey, { signal });
    window.addEventListener('blur', this.onBlur, { signal });
  }

  private readonly onPointerDown = (event: PointerEvent) => {
    const isMainButton = event.pointerType !== 'mouse' || event.button === 0;
    if (!isMainButton || this.isPalm(event) || this.isTaken(event)) return;
    // A press here leaves the page's marked text marked, and the next copying would mean that.
    const marked = getSelection();
    if (marked?.isCollapsed === false) marked.removeAllRanges();
    if (!this.isTouch(event)) this.takeOver(event);
    this.press ??= this.followPress();
    this.pushPointer(event);
  };

  private isPalm(event: PointerEvent): boolean {
    return (
      this.isTouch(event) && (this.holder !== undefined || event.timeStamp - this.penSeenAt < PEN_NEAR_MS)
    );
  }

  /** A hand often lies on the screen before its pen does. */
  private takeOver(event: PointerEvent): void {
    if (this.holder) this.pushPointer(this.holder, 'pointerup');
    for (const [finger, pointOnScreen] of this.fingers) {
      this.fingers.delete(finger);
      const pointOnScene = this.screen.convertPointToScene(pointOnScreen.x, pointOnScreen.y);
      const touches = new Map(this.fingers);
      this.fire({ kind: Kind.TouchCancel, isOnScreen: true, pointOnScreen, pointOnScene, touches, finger });
    }
    this.holder = event;
  }

  private isOfPress({ pointerId }: PointerEvent): boolean {
    return this.holder ? pointerId === this.holder.pointerId : this.fingers.has(pointerId);
  }

  /** A press goes on outside the board. Capturing the pointer would take the clicks of the float bar. */
  private followPress(): AbortController {
    const press = new AbortController();
    const { signal } = press;
    window.addEventListener('pointermove', this.onPressMove, { signal });
    window.addEventListener('pointerup', this.onPressEnd, { signal });
    window.addEventListener('pointercancel', this.onPressEnd, { signal });
    return press;
  }

  /** The browser hands over one event a frame, with all points of the pen in it. */
  private readonly onPressMove = (event: PointerEvent) => {
    if (!this.isOfPress(event)) return;
    // A dialog or another window got to hear of the button's end.
    if (this.holder?.buttons && !event.buttons) return this.onPressEnd(event);
    this.holder &&= event;
    const points = event.getCoalescedEvents?.() ?? [];
    for (const point of points.length ? points : [event]) this.pushPointer(point, 'pointermove');
  };

  private readonly onPressEnd = (event: PointerEvent) => {
    if (!this.isOfPress(event)) return;
    this.holder = undefined;
    this.pushPointer(event, event.type === 'pointercancel' ? 'pointercancel' : 'pointerup');
    if (this.fingers.size) return;
    this.press?.abort();
    this.press = undefined;
  };

  private readonly onHover = (event: PointerEvent) => {
    if (!this.press && !this.isTouch(event) && !this.isTaken(event)) this.pushPointer(event);
  };

  /** Chromium takes a fast stroke for a fling, and spends the next tap, on a tool, on stopping it. */
  private readonly onTouchMove = (event: TouchEvent) => {
    // Two fingers on an enlarged page are the browser's.
    const isOurs = event.touches.length === 1 || !isPageEnlarged();
    if (this.press && this.screen.takesTouches && isOurs && event.cancelable) event.preventDefault();
  };

  private readonly onPointerLeave = (event: PointerEvent) => {
    if (!this.isTouch(event)) this.fire(this.positioned(event, Kind.MouseLeave));
  };

  private readonly onWheel = (event: WheelEvent) => {
    if (this.isTaken(event)) return;
    const unit = [1, LINE_PX, PAGE_PX][event.deltaMode] ?? 1;
    // Pinching on a touch pad comes as a wheel with the control key held.
    const isZoom = event.ctrlKey || event.metaKey;
    const scale = isZoom ? clamp(-event.deltaY * unit * ZOOM_PER_PX, -MAX_ZOOM_STEP, MAX_ZOOM_STEP) : 0;
    const offsetPoint = isZoom ? { x: 0, y: 0 } : { x: -event.deltaX * unit, y: -event.deltaY * unit };
    this.fire({ ...this.positioned(event, Kind.MouseWheel), scale, offsetPoint });
  };

  /** A finger or a pen that rests is about to draw. The menu comes with its end, or in the middle of its press. */
  private readonly onContextMenu = (event: MouseEvent) => {
    const { pointerType } = event as PointerEvent;
    const isByHand = this.press !== undefined || pointerType === 'touch' || pointerType === 'pen';
    if (isByHand && this.screen.takesTouches && !this.isTaken(event)) event.preventDefault();
  };

  private readonly onKey = (event: KeyboardEvent) => {
    // The end of a key belongs to whoever heard of its beginning.
    const isHeld = event.type === 'keyup' && this.keys.has(event.code);
    // Enter and Escape belong to the word that is being composed.
    if ((event.isComposing || event.keyCode === COMPOSING_KEY) && !isHeld) return;
    if (event.type === 'keydown' && this.isForNewField()) return;
    const isTaken =
      !this.attention.isAtBoard ||
      isForeignField(event.target, this.element!) ||
      isInDialog(event.target, this.element!) ||
      this.isTaken(event);
    if (!isTaken || isHeld) this.pushKey(event);
  };

  /** A text that was made a moment ago has its field in the next frame, and its first letter may be here. */
  private isForNewField(): boolean {
    const { activeElement } = document;
    this.screen.updater.flush();
    return document.activeElement !== activeElement;
  }

  /** Another window, or a frame in the page, will get to hear of the keys' end. */
  private readonly onBlur = () => {
    for (const { key, code } of this.keys.values()) this.pushKey(new KeyboardEvent('keyup', { key, code }));
  };

  private pushKey(event: KeyboardEvent): void {
    const kind = event.type === 'keydown' ? Kind.KeyDown : Kind.KeyUp;
    if (kind === Kind.KeyDown) this.keys.set(event.code, event);
    else this.keys.delete(event.code);
    const point = { x: 0, y: 0 };
    this.fire({ kind, isOnScreen: true, pointOnScreen: point, pointOnScene: point, nativeEvent: event });
  }

  /** By the page, or by a component that has an element of its own for it. */
  private isTaken(event: Event): boolean {
    if (this.interrupts(event)) return true;
    const found = this.findComponent(event.target);
    return found ? found.layout.willInterruptEvent(found.component, event) : false;
  }

  private findComponent(target: EventTarget | null) {
    if (!(target instanceof Element) || !target.closest('[data-component]')) return undefined;
    for (const layout of this.screen.updater.renderer?.renderLayouts ?? []) {
      const component = layout.findComponentWithTarget(target);
      if (component) return { layout, component };
    }
    return undefined;
  }

  private isTouch({ pointerType }: PointerEvent): boolean {
    return pointerType === 'touch' || (pointerType === 'pen' && this.screen.deviceType === DeviceType.Touch);
  }

  private pushPointer(event: PointerEvent, type = event.type as PointerName): void {
    if (event.pointerType === 'pen' && !this.isTouch(event)) this.penSeenAt = event.timeStamp;
    if (!this.isTouch(event)) return this.fire(this.positioned(event, MOUSE_KINDS[type]));
    const positioned = this.positioned(event, TOUCH_KINDS[type]);
    if (type === 'pointerdown' || type === 'pointermove')
      this.fingers.set(event.pointerId, positioned.pointOnScreen);
    else this.fingers.delete(event.pointerId);
    this.fire({ ...positioned, touches: new Map(this.fingers), finger: event.pointerId });
  }

  private positioned(event: MouseEvent, kind: Kind): EngineEvent {
    const { left, top, zoom } = this.measureCorner(event.timeStamp);
    const [x, y] = [(event.clientX - left) / zoom, (event.clientY - top) / zoom];
    const { width, height } = this.screen;
    return {
      kind,
      isOnScreen: x >= 0 && y >= 0 && x <= width && y <= height,
      pointOnScreen: { x, y },
      pointOnScene: this.screen.convertPointToScene(x, y),
      component: this.findComponent(event.target)?.component,
      target: partOf(event.target),
      nativeEvent: event,
    };
  }

  /** Measuring makes the page lay itself out, and a pen sends many points in a frame. */
  private measureCorner(now: number): typeof UNMEASURED {
    if (now - this.corner.measuredAt >= FRAME_MS) {
      const { left, top, width } = this.element!.getBoundingClientRect();
      // A host page may fit the whole classroom into its place by a transformation.
      const zoom = width / this.element!.offsetWidth || 1;
      this.corner = { left, top, zoom, measuredAt: now };
    }
    return this.corner;
  }

  private fire(event: EngineEvent): void {
    for (const listener of this.listeners) listener(event);
  }
}
