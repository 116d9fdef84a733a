import type { EduClassroomManager } from '../../session-core/room/classroom-manager';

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
