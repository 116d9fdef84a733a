import type { Point } from '../../../primitives';
import { distance } from '../geometry';
import type { EngineEvent } from './engine-event';
import { RurorozirEventKind as Kind } from './rurorozir-event';

/** Fingers of a pinch never land at once: one that has lain shorter, and moved less, may still become one. */
const SORTING_MS = 60;
const SORTING_PX = 8;

export interface TouchSorterDelegate {
  /** Drawing: sorted touch kinds. */
  onTouch(event: EngineEvent): void;
  onCameraBegin(event: EngineEvent): void;
  onCameraMove(event: EngineEvent): void;
  /** One of the two fingers is up. */
  onCameraAfter(): void;
  /** No finger is left. */
  onGroupComplete(): void;
}

type Stage = 'idle' | 'waiting' | 'drawing' | 'leaning' | 'camera' | 'over';

/**
 * Tells one finger that draws from two that move the camera.
 *
 *     idle --finger--> waiting --moves, rests or lifts--> drawing --lifts--> idle, or leaning on a palm
 *                         \--second finger--> camera --one lifts--> over --all lift--> idle
 */
export class EventAndCameraSorter {
  private stage: Stage = 'idle';
  /** What the first finger did while it was waiting. */
  private held: EngineEvent[] = [];
  /** The one that draws; others that come down meanwhile are the palm. */
  private finger: number | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly delegate: TouchSorterDelegate) {}

  pushTouchEvent(event: EngineEvent): void {
    if (event.kind === Kind.TouchStart) this.start(event);
    else if (event.kind === Kind.TouchMove) this.move(event);
    else this.end(event);
  }

  cancel(): void {
    clearTimeout(this.timer);
    this.held = [];
    if (this.stage === 'camera') this.delegate.onCameraAfter();
    if (this.stage !== 'idle') this.stage = 'over';
  }

  private start(event: EngineEvent): void {
    const count = event.touches?.size ?? 0;
    // A finger that was lost outside the page must not hold up the next one.
    if (count === 1 || this.stage === 'leaning') this.wait(event);
    else if (this.stage === 'waiting') this.beginCamera(event);
  }

  private wait(event: EngineEvent): void {
    clearTimeout(this.timer);
    this.stage = 'waiting';
    this.finger = event.finger;
    this.held = [event];
    this.timer = setTimeout(() => this.draw(), SORTING_MS);
  }

  private beginCamera(event: EngineEvent): void {
    clearTimeout(this.timer);
    this.held = [];
    this.stage = 'camera';
    this.delegate.onCameraBegin(event);
  }

  private move(event: EngineEvent): void {
    if (this.stage === 'camera') this.delegate.onCameraMove(event);
    else if (event.finger !== this.finger) return;
    else if (this.stage === 'drawing') this.pass(event);
    else if (this.stage === 'waiting') {
      this.held.push(event);
      if (wayOf(this.held[0]!.pointOnScreen, event.pointOnScreen) > SORTING_PX) this.draw();
    }
  }

  private end(event: EngineEvent): void {
    const isLast = !event.touches?.size;
    if (event.finger === this.finger) this.endStroke(event);
    if (this.stage === 'camera') {
      this.stage = 'over';
      this.delegate.onCameraAfter();
    }
    if (!isLast) return;
    this.stage = 'idle';
    this.delegate.onGroupComplete();
  }

  private endStroke(event: EngineEvent): void {
    if (this.stage === 'waiting') this.draw();
    if (this.stage !== 'drawing') return;
    this.stage = 'leaning';
    this.pass(event);
  }

  private draw(): void {
    clearTimeout(this.timer);
    this.stage = 'drawing';
    for (const event of this.held.splice(0)) this.pass(event);
  }

  private pass(event: EngineEvent): void {
    this.delegate.onTouch({ ...event, kind: SORTED[event.kind]! });
  }
}

const SORTED: Partial<Record<Kind, Kind>> = {
  [Kind.TouchStart]: Kind.SortedTouchStart,
  [Kind.TouchMove]: Kind.SortedTouchMove,
  [Kind.TouchEnd]: Kind.SortedTouchEnd,
  [Kind.TouchCancel]: Kind.SortedTouchCancel,
};

const wayOf = (a: Point, b: Point): number => distance(a.x, a.y, b.x, b.y);
