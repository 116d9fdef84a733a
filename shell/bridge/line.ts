import { Emitter } from '../../src/base/emitter';
import type { Answer, Notice, Request, Requests, ShellPort } from '../messages';

type Notices = Record<string, [payload: string[]]>;

/** The page's side of the line to the main process. Its events are what the main process tells. */
export class ShellLine extends Emitter<Notices> {
  private readonly waiting = new Map<number, (answer: Answer) => void>();
  /** An answer that was meant for the page before a reload must not fit a request of this one. */
  private lastId = Date.now();
  readonly #port: ShellPort;

  constructor(port: ShellPort) {
    super();
    this.#port = port;
    port.listen((text) => this.receive(JSON.parse(text) as Answer | Notice));
  }

  ask<K extends keyof Requests>(
    name: K,
    ...args: Parameters<Requests[K]>
  ): Promise<Awaited<ReturnType<Requests[K]>>> {
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.waiting.set(id, ({ result, failure }) =>
        failure === undefined ? resolve(result as never) : reject(new Error(failure)),
      );
      this.#port.post(JSON.stringify({ id, name, args } satisfies Request));
    });
  }

  private receive(message: Answer | Notice): void {
    if ('channel' in message) return void this.emit(message.channel, message.payload);
    this.waiting.get(message.id)?.(message);
    this.waiting.delete(message.id);
  }
}
