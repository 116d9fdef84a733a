import type { WebSocket } from 'ws';
import {
  BoardClose,
  MAX_ACTION_BYTES,
  type BoardClientMessage,
  type BoardServiceMessage,
} from '../../src/wire/board';
import type { Host } from '../host';
import type { Payer } from '../limits/costs';
import { onFrames, takeFramesUpTo, trust } from '../limits/sockets';
import { MOST, MOST_OF_STAFF, readMessage, Refusal } from './message';
import { isOwnAffair, type Visitor } from './rights';
import { WaitingLine } from './waiting-line';

/** A client says who it is at once; 5 s are for a slow line. */
const HELLO_MS = 5_000;
const PING_MS = 10_000;
/** Three pings without any sign of life. */
const SILENCE_MS = 30_000;
/** Beside its welcome. A client that takes nothing gets a new start instead of the process's memory. */
const MAX_BUFFERED_BYTES = 32_000_000;
export const MAX_SNAPSHOT_BYTES = 65_000_000;

export interface ConnectionOwner {
  onHello(message: Extract<BoardClientMessage, { t: 'hello' }>): void;
  onMessage(message: Exclude<BoardClientMessage, { t: 'hello' | 'pong' }>): void;
  /** Code 1000 or 1001: the client has gone on purpose. */
  onClose(code: number): void;
}

export const lengthOf = (pieces: (string | Buffer)[]): number =>
  pieces.reduce((sum, piece) => sum + piece.length, 0);

/** One websocket: reads messages, keeps the line alive, ends it with a reason. */
export class Connection {
  private owner: ConnectionOwner | null = null;
  private greeted = false;
  private heardAt = Date.now();
  private pings = 0;
  private longestSent = 0;
  private waitingLine = new WaitingLine(() => true);
  private most = MOST;
  private readonly helloTimer: NodeJS.Timeout;
  private readonly pingTimer: NodeJS.Timeout;

  constructor(
    private readonly host: Host,
    private readonly socket: WebSocket,
  ) {
    this.helloTimer = setTimeout(() => this.end(BoardClose.malformed, 'no hello'), HELLO_MS);
    this.pingTimer = setInterval(() => this.ping(), PING_MS);
    onFrames(socket, (data, isBinary) =>
      this.guard(() => this.take(readMessage(data, isBinary, this.most), data.length)),
    );
    socket.on('close', (code) => {
      clearTimeout(this.helloTimer);
      clearInterval(this.pingTimer);
      this.waitingLine.clear();
      this.owner?.onClose(code);
    });
  }

  listen(owner: ConnectionOwner): this {
    this.owner = owner;
    return this;
  }

  /** Its token is good. An action that is somewhat too large is still told so. */
  trust(visitor: Visitor, payer: Payer): void {
    trust(this.socket, { frameBytes: 2 * MAX_ACTION_BYTES, payer });
    this.waitingLine = new WaitingLine(() => visitor.isPresent());
    if (visitor.isStaff) this.most = MOST_OF_STAFF;
  }

  askForSnapshot(f: number): void {
    takeFramesUpTo(this.socket, MAX_SNAPSHOT_BYTES);
    this.send({ t: 'snap?', f });
  }

  /** Nothing of this line counts any more. */
  abandon(): void {
    this.owner = null;
    this.socket.close(1012);
  }

  send(message: BoardServiceMessage): void {
    this.sendText(JSON.stringify(message));
  }

  /** One message. Its pieces go out as they are: joining them would copy a whole board for each newcomer. */
  sendText(...pieces: (string | Buffer)[]): void {
    if (this.socket.readyState !== this.socket.OPEN) return;
    if (this.socket.bufferedAmount > MAX_BUFFERED_BYTES + this.longestSent) return this.socket.terminate();
    this.longestSent = Math.max(this.longestSent, lengthOf(pieces));
    pieces.forEach((piece, i) => this.socket.send(piece, { binary: false, fin: i === pieces.length - 1 }));
  }

  /** The client doesn't come back after this. */
  end(code: number, reason: string): void {
    this.send({ t: 'bye', code, reason });
    this.socket.close(code);
  }

  /** For somebody whom a teacher has removed from the class. */
  kick(): void {
    this.owner = null;
    this.send({ t: 'kick', reason: 'removed from the class' });
    this.socket.close(BoardClose.kicked);
  }

  close(code: number): void {
    this.socket.close(code);
  }

  /** One bad message ends its own connection, never the process. */
  private guard(work: () => void): void {
    try {
      work();
    } catch (error) {
      if (error instanceof Refusal) return this.end(error.code, error.message);
      // Data that is nested too deeply to be written again.
      if (error instanceof RangeError) return this.end(BoardClose.malformed, 'malformed message');
      this.host.log('a whiteboard message failed', error);
      this.socket.close(1011);
    }
  }

  private take(message: BoardClientMessage, bytes: number): void {
    this.heardAt = Date.now();
    if (message.t === 'pong') return;
    if (message.t !== 'hello') {
      if (!this.greeted) throw new Refusal(BoardClose.malformed, 'no hello');
      const changesBoard = (message.t === 'act' || message.t === 'evt') && !isOwnAffair(message);
      const handOn = this.host.costs.deferred(() => this.guard(() => this.owner?.onMessage(message)));
      this.waitingLine.pass(changesBoard, bytes, handOn);
      return;
    }
    if (this.greeted) throw new Refusal(BoardClose.malformed, 'a second hello');
    this.greeted = true;
    clearTimeout(this.helloTimer);
    this.host.control.answer(
      'board hello',
      () => this.guard(() => this.owner?.onHello(message)),
      ({ body }) => {
        if (body) this.sendText(JSON.stringify(body));
        else this.end(BoardClose.badToken, 'refused');
      },
    );
  }

  private ping(): void {
    if (Date.now() - this.heardAt > SILENCE_MS) this.socket.terminate();
    else this.send({ t: 'ping', i: ++this.pings });
  }
}
