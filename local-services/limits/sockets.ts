import type { Duplex } from 'node:stream';
import type { RawData, WebSocket } from 'ws';
import { Allowance } from './allowance';

/** Every login fits several times. */
export const STRANGER_FRAME_BYTES = 16_000;

/** In frames, and one more for each kilobyte. */
const STRANGER_RATE = { atOnce: 60, perSecond: 20 };

/** A page logs in within moments, so it is never the oldest of so many. */
const MAX_STRANGERS = 2000;

/** What a socket may send once its service knows who it is. */
export interface Trust {
  frameBytes: number;
  /** In frames, and one more for each kilobyte. None where the service keeps count itself. */
  allowance?: Allowance;
}

const guards = new WeakMap<WebSocket, Guard>();

/** Ends a socket's time as a stranger. */
export const trust = (socket: WebSocket, given: Trust): void => guards.get(socket)?.trust(given);

/** Many small frames cost little more than one when they reach the system together. */
export function inOneWrite(socket: WebSocket, send: () => void): void {
  const stream = guards.get(socket)?.stream;
  stream?.cork();
  try {
    send();
  } finally {
    stream?.uncork();
  }
}

/**
 * A frame is refused by the length in its head, before anything of it is kept. `ws` has that limit
 * for a whole server only, and no way to change it for one socket but this.
 */
export function takeFramesUpTo(socket: WebSocket, bytes: number): void {
  (socket as unknown as { _receiver: { _maxPayload: number } })._receiver._maxPayload = bytes;
}

/** A stranger who sends too much is cut off. A member is only read more slowly: it loses nothing. */
class Guard {
  private allowance: Allowance | undefined = new Allowance(STRANGER_RATE);
  private pause: NodeJS.Timeout | undefined;

  constructor(
    private readonly socket: WebSocket,
    readonly stream: Duplex,
    private readonly strangers: Set<Guard>,
  ) {
    const count = (data: RawData) => this.count((data as Buffer).length);
    socket.on('message', count).on('ping', count).on('pong', count);
    socket.on('error', () => strangers.has(this) && this.stopReading());
    socket.once('close', () => {
      strangers.delete(this);
      clearTimeout(this.pause);
    });
  }

  trust({ frameBytes, allowance }: Trust): void {
    this.strangers.delete(this);
    this.allowance = allowance;
    takeFramesUpTo(this.socket, frameBytes);
  }

  cutOff(): void {
    this.strangers.delete(this);
    // What has arrived already would still be handed on.
    for (const event of ['message', 'ping', 'pong']) this.socket.removeAllListeners(event);
    this.socket.terminate();
  }

  /** After a refused frame `ws` would read and drop all that follows, as fast as it comes. */
  private stopReading(): void {
    process.nextTick(() => this.cutOff());
  }

  private count(bytes: number): void {
    const wait = this.allowance?.borrow(1 + bytes / 1000);
    if (!wait) return;
    if (this.strangers.has(this)) return this.cutOff();
    this.socket.pause();
    clearTimeout(this.pause);
    this.pause = setTimeout(() => this.socket.resume(), wait);
  }
}

/** The sockets that haven't logged in. */
export class Strangers {
  private readonly waiting = new Set<Guard>();

  add(socket: WebSocket, stream: Duplex): void {
    if (this.waiting.size >= MAX_STRANGERS) this.waiting.values().next().value?.cutOff();
    const guard = new Guard(socket, stream, this.waiting);
    this.waiting.add(guard);
    guards.set(socket, guard);
  }

  has(socket: WebSocket): boolean {
    return this.waiting.has(guards.get(socket)!);
  }
}
