/*
 * Keeps listeners by event name and calls them when an event of that name is fired. A batching
 * listener is put in the same map behind a small collector, so firing treats both kinds alike. The
 * collector gathers events until its own delayer runs out, then hands them over as one array.
 */
import type { LogWriter } from '../../../primitives';
import { Delayer, type EventWithDescription } from '../../engine/index';

/** More often than this, ms, an interval is no relief. */
const SHORTEST_INTERVAL_MS = 500;

export type VennorEventListener = (event: EventWithDescription) => void;
export type VennorEventsListener = (events: readonly EventWithDescription[]) => void;

/** Hands custom events to their listeners: one by one, or those of an interval together. */
export class VennorEvents {
  private readonly listeners = new Map<string, Set<VennorEventListener>>();
  private readonly delayers: Delayer[] = [];

  constructor(private readonly logger: LogWriter) {}

  addVennorEventListener(event: string, listener: VennorEventListener): void {
    // A set holds a listener once, so adding the same function twice for an event still means one
    // call.
    const listeners = this.listeners.get(event) ?? new Set();
    this.listeners.set(event, listeners.add(listener));
  }

  addVennorEventsListener(event: string, listener: VennorEventsListener, fireInterval: number): void {
    if (fireInterval < SHORTEST_INTERVAL_MS)
      this.logger.warn(
        `fireInterval ${fireInterval}ms of event ${JSON.stringify(event)} can't less than 500ms, it's will be reset as 500ms`,
      );
    // This list belongs to one registration: the same listener added twice gets two batches.
    let waiting: EventWithDescription[] = [];
    const delayer = new Delayer(() => {
      const events = waiting;
      // Emptied before the call, so that events fired by the listener start a new batch and a
      // throw doesn't bring the old ones back.
      waiting = [];
      listener(events);
    });
    this.delayers.push(delayer);
    this.addVennorEventListener(event, (fired) => {
      waiting.push(fired);
      // The first event starts the wait and later ones join it without prolonging it. With an
      // interval of 200, the wait is 500 ms.
      if (delayer.isRunning) return;
      delayer.refreshAndInvokeAfterInterval(Math.max(fireInterval, SHORTEST_INTERVAL_MS));
    });
  }

  fire(event: EventWithDescription): void {
    // One listener that throws doesn't keep the event from the rest. Batches run later from their
    // delayer, outside this try.
    for (const listener of this.listeners.get(event.event) ?? [])
      try {
        listener(event);
      } catch (error) {
        this.logger.error(`a listener of ${event.event} failed:`, error);
      }
  }

  dispose(): void {
    for (const delayer of this.delayers) delayer.cancel();
    this.listeners.clear();
  }
}
