import type { Duplex } from 'node:stream';
import type { WebSocket } from 'ws';
import { Allowance } from './allowance';
import type { Costs, Payer } from './costs';
import { recognise } from './requests';

/** Every login fits several times. */
export const STRANGER_FRAME_BYTES = 16_000;

/** In frames, and one more for each kilobyte. */
const STRANGER_RATE = { atOnce: 60, perSecond: 20 };

/**
 * While he is in debt a member has one frame read each time. Clients and services count a line as dead
 * after some 15 s of silence, and his is not.
 */
const MAX_PAUSE_MS = 4000;

/** After so much work for one socket the others get their turn: a single piece may bring thousands of frames. */
const WORK_MS = 10;

/** A page logs in within moments, so it is never the oldest of so many. */
const MAX_STRANGERS = 2000;

/** What a socket may send once its service knows who it is. */
export interface Trust {
  frameBytes: number;
  payer: Payer;
  /** Its service refuses who is in debt, and reads him no more slowly. */
  isRefusing?: boolean;
}

type Take = (data: Buffer, isBinary: boolean) => void;

const guards = new WeakMap<WebSocket, Guard>();

/** Hands on each frame at the expense of who sent it, once he has paid for those before. */
export const onFrames = (socket: WebSocket, take: Take): void => guards.get(socket)!.handTo(take);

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
  private readonly strangersAllowance = new Allowance(STRANGER_RATE);
  private payer: Payer | null = null;
  private isRefusing = false;
  private take: Take | undefined;
  /** Of one piece of what came: `ws` hands on all of it, also when the socket is paused. */
  private waiting: Parameters<Take>[] = [];
  private pause: NodeJS.Timeout | undefined;
  /** Ms of work since the last pause. */
  private worked = 0;

  constructor(
    private readonly socket: WebSocket,
    readonly stream: Duplex,
    private readonly strangers: Set<Guard>,
    private readonly costs: Costs,
  ) {
    const count = (data: Buffer) => this.count(data.length);
    socket.on('message', (data, isBinary) => {
      this.count((data as Buffer).length);
      if (this.take) this.waiting.push([data as Buffer, isBinary]);
      this.goOn();
    });
    socket.on('ping', count).on('pong', count);
    socket.on('error', () => strangers.has(this) && this.stopReading());
    socket.once('close', () => {
      strangers.delete(this);
      this.waiting = [];
      clearTimeout(this.pause);
    });
  }

  handTo(take: Take): void {
    this.take = take;
  }

  trust({ frameBytes, payer, isRefusing = false }: Trust): void {
    this.strangers.delete(this);
    this.payer = payer;
    this.isRefusing = isRefusing;
    takeFramesUpTo(this.socket, frameBytes);
    recognise(this.stream, payer.user);
  }

  cutOff(): void {
    this.strangers.delete(this);
    // What has arrived already would still be handed on.
    this.take = undefined;
    this.waiting = [];
    for (const event of ['message', 'ping', 'pong']) this.socket.removeAllListeners(event);
    this.socket.terminate();
  }

  /** After a refused frame `ws` would read and drop all that follows, as fast as it comes. */
  private stopReading(): void {
    process.nextTick(() => this.cutOff());
  }

  private count(bytes: number): void {
    if (!this.strangers.has(this)) this.payer?.payForFrame(bytes);
    else if (this.strangersAllowance.borrow(1 + bytes / 1000)) this.cutOff();
  }

  private goOn(): void {
    while (!this.pause) {
      const next = this.waiting.shift();
      if (!next) return;
      // It may be a hundred times the work of another one of its length, so its time is paid, too.
      const isLarge = next[0].length > STRANGER_FRAME_BYTES;
      const begin = performance.now();
      this.costs[isLarge ? 'serve' : 'charge'](this.payer, () => this.take!(...next));
      this.worked += performance.now() - begin;
      const debt = this.isRefusing ? 0 : (this.payer?.debt ?? 0);
      if (debt || this.worked > WORK_MS) this.rest(Math.min(debt, MAX_PAUSE_MS));
    }
  }

  private rest(ms: number): void {
    this.worked = 0;
    this.socket.pause();
    this.pause = setTimeout(() => {
      this.pause = undefined;
      this.socket.resume();
      this.goOn();
    }, ms);
  }
}

/** The sockets that haven't logged in. */
export class Strangers {
  private readonly waiting = new Set<Guard>();

  constructor(private readonly costs: Costs) {}

  add(socket: WebSocket, stream: Duplex): void {
    if (this.waiting.size >= MAX_STRANGERS) this.waiting.values().next().value?.cutOff();
    const guard = new Guard(socket, stream, this.waiting, this.costs);
    this.waiting.add(guard);
    guards.set(socket, guard);
  }
}
