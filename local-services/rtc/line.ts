import type { WebSocket } from 'ws';
import type { ServerErrorCode, ServerPushes, ServerPushType } from '../../src/wire/rtc';
import { trust } from '../limits/sockets';

/** Beyond this a frame isn't even refused: it ends the socket. */
const MAX_FRAME_BYTES = 1_000_000;

/** A dead socket is noticed when one of these stays without an echo until the next. */
const PING_INTERVAL_MS = 10_000;

/** One page's socket. */
export class Line {
  /** Ms, there and back. */
  roundTrip = 0;
  private pinged: number | null = null;
  private readonly pings: NodeJS.Timeout;

  constructor(private readonly socket: WebSocket) {
    this.pings = setInterval(() => this.ping(), PING_INTERVAL_MS);
    socket.on('pong', () => this.echo());
    socket.once('close', () => clearInterval(this.pings));
    this.ping();
  }

  answer(id: string, message: object): void {
    this.send({ _id: id, _result: 'success', _message: message });
  }

  refuse(id: string, code: ServerErrorCode, reason: string): void {
    this.send({ _id: id, _result: 'failed', _message: { code, reason } });
  }

  push<K extends ServerPushType>(type: K, message: ServerPushes[K]): void {
    this.send({ _type: type, _message: message });
  }

  /** It has shown a ticket. */
  trust(): void {
    trust(this.socket, { frameBytes: MAX_FRAME_BYTES });
  }

  /** "The service restarts": the page comes back at once. */
  drop(): void {
    this.socket.close(1012);
  }

  send(frame: object): void {
    if (this.socket.readyState === this.socket.OPEN) this.socket.send(JSON.stringify(frame));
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
