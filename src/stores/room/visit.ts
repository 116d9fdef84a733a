import { growingPause } from '../../base/growing-pause';
import type { EduClassroomManager } from '../../session-core/room/classroom-manager';
import { pause } from '../wait';
import { isRefusal } from './failures';

/** Without a line each try fails at once: together with the pauses they outlast an outage of some seconds. */
const TRIES = 4;
/** Ms. */
const PAUSE = { first: 2000, longest: 8000 };
/** Ms. After that no further try begins: the user would rather hear of it. */
const PATIENCE_MS = 25_000;

/** Thrown through the steps of a join when nobody wants the room any more. */
class RoomReleased extends Error {
  override name = 'RoomReleased';
}

/**
 * One stay in the class, from the first step of the join on. It is over as soon as the room is
 * released, whatever the join was waiting for at that moment.
 */
export class Visit {
  isOver = false;
  classroom?: EduClassroomManager;
  private readonly timers = new Set<ReturnType<typeof setTimeout>>();

  /** Every wait of the join passes here: what comes back too late must start nothing new. */
  async until<T>(step: Promise<T>): Promise<T> {
    const result = await step;
    this.check();
    return result;
  }

  /** As above, for a step that can be taken again. What the service refuses stays refused. */
  async persist<T>(step: () => Promise<T>): Promise<T> {
    const start = performance.now();
    for (let failures = 1; ; failures++)
      try {
        return await this.until(step());
      } catch (error) {
        this.check();
        const isHopeless = failures === TRIES || performance.now() - start > PATIENCE_MS;
        if (isHopeless || isRefusal(error)) throw error;
        await this.pause(growingPause(failures, PAUSE));
      }
  }

  async pause(ms: number): Promise<void> {
    await this.until(pause(ms));
  }

  /** Unless the visit is over by then. */
  after(ms: number, task: () => void): void {
    const timer = setTimeout(() => {
      this.timers.delete(timer);
      task();
    }, ms);
    this.timers.add(timer);
  }

  end(): void {
    this.isOver = true;
    for (const timer of this.timers) clearTimeout(timer);
    this.classroom?.removeAllEventListener();
  }

  check(): void {
    if (this.isOver) throw new RoomReleased('the room was released while it was being joined');
  }
}
