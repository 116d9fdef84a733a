import type { WebSocket } from 'ws';
import type { ServerErrorCode, ServerPushes, ServerPushType } from '../../src/wire/rtc';
import { Allowance } from '../limits/allowance';
import type { Payer } from '../limits/costs';
import { trust } from '../limits/sockets';

/** Beyond this a frame isn't even refused: it ends the socket. */
const MAX_FRAME_BYTES = 1_000_000;

/** A dead socket is noticed when one of these stays without an echo until the next. */
const PING_INTERVAL_MS = 10_000;

/** What may wait for a page that doesn't read. Being introduced to a thousand people takes a tenth of it. */
const MAX_UNREAD_BYTES = 1_000_000;
/**
 * In frames, and one more for each kilobyte. A page that receives a full podium sends a tenth of this
 * in statistics; after a stall it all comes at once.
 */
const INTAKE = { atOnce: 5000, perSecond: 500 };

/** One page's socket. Who floods it or doesn't read is cut off; a page that was only slow comes back. */
export class Line {
  /** Ms, there and back. */
  roundTrip = 0;
  private pinged: number | null = null;
  private readonly pings: NodeJS.Timeout;
  private readonly intake = new Allowance(INTAKE);

  constructor(
    private readonly socket: WebSocket,
    readonly isProxied: boolean,
  ) {
    this.pings = setInterval(() => this.ping(), PING_INTERVAL_MS);
    socket.on('pong', () => this.admits(0) && this.echo());
    // Its answers wait in the same queue.
    socket.on('ping', () => this.admits(0) && this.checkReads());
    socket.once('close', () => clearInterval(this.pings));
    this.ping();
  }

  /** Whether a frame of this size is to be read. */
  admits(bytes: number): boolean {
    if (!this.intake.take(1 + bytes / 1000)) this.socket.terminate();
    return this.isOpen;
  }

  /** Gives the length. */
  answer(id: string, message: object): number {
    return this.send({ _id: id, _result: 'success', _message: message });
  }

  refuse(id: string, code: ServerErrorCode, reason: string): void {
    this.send({ _id: id, _result: 'failed', _message: { code, reason } });
  }

  push<K extends ServerPushType>(type: K, message: ServerPushes[K]): void {
    this.send({ _type: type, _message: message });
  }

  /** It has shown a ticket or a relay's token. */
  trust(payer: Payer): void {
    trust(this.socket, { frameBytes: MAX_FRAME_BYTES, payer, isRefusing: true });
  }

  /** "The service restarts": the page comes back at once. */
  drop(): void {
    this.socket.close(1012);
  }

  send(frame: object): number {
    if (!this.isOpen) return 0;
    const text = JSON.stringify(frame);
    this.socket.send(text);
    this.checkReads();
    return text.length;
  }

  private get isOpen(): boolean {
    return this.socket.readyState === this.socket.OPEN;
  }

  private checkReads(): void {
    if (this.socket.bufferedAmount > MAX_UNREAD_BYTES) this.socket.terminate();
  }

  private ping(): void {
    if (this.pinged !== null) return this.socket.terminate();
    this.pinged = performance.now();
    this.socket.ping();
  }

  private echo(): void {
    if (this.pinged !== null) this.roundTrip = performance.now() - this.pinged;
    this.pinged = null;
  }
}
