import type { LogWriter } from '../../primitives';
import { Delayer } from '../engine/index';

/** Ms between two custom events: each goes to every member and into the room's log. */
const CustomEventLimitTimeInterval = 20;

/** Sends custom events in their order, and not all at once. While the line is lost they wait. */
export class CustomEventsQueue {
  private waiting: { event: string; payload: unknown }[] = [];
  private readonly delayer = new Delayer(() => this.sendNext());

  constructor(
    private readonly logger: LogWriter,
    private readonly isConnected: () => boolean,
    private readonly dispatch: (event: string, payload: unknown) => void,
  ) {}

  push(event: string, payload: unknown): void {
    this.waiting.push({ event, payload });
    this.resume();
  }

  resume(): void {
    if (!this.delayer.isRunning) this.sendNext();
  }

  dispose(): void {
    this.waiting = [];
    this.delayer.cancel();
  }

  private sendNext(): void {
    const [next, ...rest] = this.waiting;
    if (!next || !this.isConnected()) return;
    this.waiting = rest;
    this.delayer.refreshAndInvokeAfterInterval(CustomEventLimitTimeInterval);
    try {
      this.dispatch(next.event, next.payload);
    } catch (error) {
      this.logger.error(`event ${next.event} could not be sent:`, error);
    }
  }
}
