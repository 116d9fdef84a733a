import type { Readable, Writable } from 'node:stream';

interface Incoming {
  id?: number;
  result?: unknown;
  error?: { message: string };
  method?: string;
  params?: unknown;
  sessionId?: string;
}

/**
 * The browser's DevTools protocol over two pipes that only this process holds. Over a port, every program
 * and every page of the machine could steer the browser.
 */
export class DevToolsPipe {
  private readonly waiting = new Map<number, (reply: Incoming) => void>();
  private readonly listeners = new Map<string, (params: never) => void>();
  private lastId = 0;
  private unread = '';
  private isClosed = false;

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.setEncoding('utf8').on('data', (chunk: string) => this.read(chunk));
    input.on('close', () => this.close());
    for (const stream of [input, output]) stream.on('error', () => this.close());
  }

  /** To the browser itself, or to the page of a session. */
  call<T = void>(method: string, params: object = {}, sessionId?: string): Promise<T> {
    if (this.isClosed) return Promise.reject(new Error('the browser has ended'));
    const id = ++this.lastId;
    this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    return new Promise((resolve, reject) =>
      this.waiting.set(id, ({ result, error }) =>
        error ? reject(new Error(error.message)) : resolve(result as T),
      ),
    );
  }

  /** An event has one listener in each session. */
  on<T>(method: string, listener: (params: T) => void, sessionId = ''): void {
    this.listeners.set(`${sessionId} ${method}`, listener);
  }

  private read(chunk: string): void {
    const texts = (this.unread + chunk).split('\0');
    this.unread = texts.pop()!;
    for (const text of texts) this.take(JSON.parse(text) as Incoming);
  }

  private take(message: Incoming): void {
    const { id, method, params, sessionId = '' } = message;
    if (id === undefined) return this.listeners.get(`${sessionId} ${method}`)?.(params as never);
    this.waiting.get(id)?.(message);
    this.waiting.delete(id);
  }

  private close(): void {
    this.isClosed = true;
    for (const settle of this.waiting.values()) settle({ error: { message: 'the browser has ended' } });
    this.waiting.clear();
  }
}
