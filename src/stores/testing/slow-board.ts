/*
 * Replaces the global WebSocket by one that delays whiteboard messages in both directions, each
 * with a queue of its own, and leaves other addresses alone.
 */
import { vi } from 'vitest';
import { webSocketClass } from '../../base/web-socket';

/** From here on each message of a whiteboard's line takes `delay` ms, and none overtakes another. */
export async function slowBoardLines(delay: () => number): Promise<void> {
  const Socket = await webSocketClass();
  class SlowSocket extends Socket {
    constructor(url: string) {
      super(url);
      if (!url.includes('/v5/rooms/')) return;
      const line = () => {
        const waiting: (() => void)[] = [];
        let freeAt = 0;
        return (pass: () => void) => {
          waiting.push(pass);
          // A message at 0 ms with delay 50 and one at 10 ms with delay 5 are both due at 50, in
          // order.
          freeAt = Math.max(freeAt, performance.now() + delay());
          // Timers of different length may change places.
          setTimeout(() => waiting.shift()!(), freeAt - performance.now());
        };
      };
      const [up, down] = [line(), line()];
      let listener: ((event: MessageEvent) => void) | null = null;
      this.addEventListener('message', (event) => down(() => listener?.(event)));
      // Assigning `onmessage` only stores the listener; the inherited setter would deliver without
      // delay.
      Object.defineProperty(this, 'onmessage', {
        set(next: typeof listener) {
          listener = next;
        },
      });
      this.send = (text) => up(() => this.readyState === this.OPEN && super.send(text));
    }
  }
  vi.stubGlobal('WebSocket', SlowSocket);
}
