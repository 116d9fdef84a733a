/** Event names with the arguments of their listeners: `{ joined: []; volume: [level: number] }`. */
export type EventMap<E> = { [K in keyof E]: unknown[] };

type Listener<A extends unknown[]> = (...args: A) => void;
interface Entry {
  /** A listener of some event of the map; `emit` calls it with that event's arguments. */
  listener: unknown;
  once: boolean;
}

/**
 * The emitter of the session core, the media service, the messaging client and the board.
 * (The WebRTC client has one of its own, with other rules.)
 * Listeners run synchronously in the order they were added. One that throws is reported and
 * doesn't keep the others from running.
 */
export class Emitter<E extends EventMap<E>> {
  private readonly entries = new Map<keyof E, Entry[]>();

  on<K extends keyof E>(event: K, listener: Listener<E[K]>): this {
    return this.add(event, listener, false);
  }

  once<K extends keyof E>(event: K, listener: Listener<E[K]>): this {
    return this.add(event, listener, true);
  }

  off<K extends keyof E>(event: K, listener: Listener<E[K]>): this {
    const rest = (this.entries.get(event) ?? []).filter((entry) => entry.listener !== listener);
    if (rest.length) this.entries.set(event, rest);
    else this.entries.delete(event);
    return this;
  }

  /** Whether anybody listened. */
  emit<K extends keyof E>(event: K, ...args: E[K]): boolean {
    const entries = this.entries.get(event);
    if (!entries) return false;
    for (const { listener, once } of entries) {
      const call = listener as Listener<E[K]>;
      if (once) this.off(event, call);
      try {
        call(...args);
      } catch (error) {
        console.error(`a listener of "${String(event)}" failed`, error);
      }
    }
    return true;
  }

  removeAllListeners(event?: keyof E): this {
    if (event === undefined) this.entries.clear();
    else this.entries.delete(event);
    return this;
  }

  listenerCount(event?: keyof E): number {
    if (event !== undefined) return this.entries.get(event)?.length ?? 0;
    return [...this.entries.values()].reduce((sum, entries) => sum + entries.length, 0);
  }

  /** Lists are replaced, never changed, so a running `emit` keeps the one that it began with. */
  private add<K extends keyof E>(event: K, listener: Listener<E[K]>, once: boolean): this {
    this.entries.set(event, [...(this.entries.get(event) ?? []), { listener, once }]);
    return this;
  }
}
