import { WebSocket } from 'ws';
import type { BoardClientMessage, BoardServiceMessage } from '../../src/wire/board';

type Message<T extends BoardServiceMessage['t']> = Extract<BoardServiceMessage, { t: T }>;

/** How long a test waits for what should come at once. */
export const PATIENCE_MS = 5000;

/** A whiteboard client that knows the wire and nothing else. */
export class BoardClient {
  readonly heard: BoardServiceMessage[] = [];
  readonly closed: Promise<number>;
  private readonly socket: WebSocket;
  private wake = () => {};

  constructor(address: string, boardId: string) {
    this.socket = new WebSocket(`${address.replace('http', 'ws')}/v5/rooms/${boardId}/socket`);
    this.closed = new Promise((resolve) => this.socket.on('close', resolve));
    this.socket.on('error', () => {});
    this.socket.on('message', (data: Buffer) => {
      this.heard.push(JSON.parse(data.toString()) as BoardServiceMessage);
      this.wake();
    });
  }

  async sendText(text: string): Promise<void> {
    if (this.socket.readyState === WebSocket.CONNECTING)
      await new Promise((resolve) => this.socket.once('open', resolve));
    this.socket.send(text);
  }

  send(message: BoardClientMessage): Promise<void> {
    return this.sendText(JSON.stringify(message));
  }

  async next<T extends BoardServiceMessage['t']>(t: T): Promise<Message<T>> {
    const end = Date.now() + PATIENCE_MS;
    for (;;) {
      const at = this.heard.findIndex((message) => message.t === t);
      if (at >= 0) return this.heard.splice(at, 1)[0] as Message<T>;
      if (Date.now() > end) throw new Error(`no "${t}"`);
      await new Promise<void>((resolve) => {
        this.wake = resolve;
        setTimeout(resolve, 100);
      });
    }
  }

  greet(token: string, more: Partial<Extract<BoardClientMessage, { t: 'hello' }>> = {}): Promise<void> {
    const nobody = { session: null, client: '1', schema: 'a', payload: null };
    return this.send({ t: 'hello', v: 1, token, ...nobody, ...more });
  }

  async hello(...greeting: Parameters<BoardClient['greet']>) {
    await this.greet(...greeting);
    return this.next('welcome');
  }

  async write(on = true): Promise<Message<'written'>> {
    await this.send({ t: 'write', q: 1, on, device: 'desktop' });
    return this.next('written');
  }

  act(c: number, ...p: (string | number)[]): Promise<void> {
    return this.send({ t: 'act', c, m: 'draw', p });
  }

  close(code?: number): Promise<number> {
    if (code === undefined) this.socket.terminate();
    else this.socket.close(code);
    return this.closed;
  }
}
