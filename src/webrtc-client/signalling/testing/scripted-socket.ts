import { vi } from 'vitest';
import type { RequestFrame } from '../../../wire/rtc';
import { logger, LogLevel } from '../../foundation';

/** A websocket whose other end is the test. */
export class ScriptedSocket {
  static readonly OPEN = 1;
  /** All that were made, the newest last. */
  static all: ScriptedSocket[] = [];
  readyState = 0;
  binaryType = 'blob';
  onopen: (() => void) | null = null;
  onclose: ((event: { code: number; reason: string }) => void) | null = null;
  onmessage: ((event: { data: unknown }) => void) | null = null;
  readonly sent: RequestFrame[] = [];

  constructor(readonly url: string) {
    ScriptedSocket.all.push(this);
  }

  static get newest(): ScriptedSocket {
    return ScriptedSocket.all.at(-1)!;
  }

  send(text: string): void {
    this.sent.push(JSON.parse(text) as RequestFrame);
  }

  close(): void {
    this.drop();
  }

  open(): void {
    this.readyState = ScriptedSocket.OPEN;
    this.onopen?.();
  }

  drop(code = 1006): void {
    if (this.readyState === 3) return;
    this.readyState = 3;
    this.onclose?.({ code, reason: '' });
  }

  receive(frame: object): void {
    this.onmessage?.({ data: JSON.stringify(frame) });
  }

  push(type: string, message: object = {}): void {
    this.receive({ _type: type, _message: message });
  }

  requests(type: string): RequestFrame[] {
    return this.sent.filter((frame) => frame._type === type);
  }

  /** Answers the newest request of a type; a number is a refusal with that code. */
  async answer(type: string, answer: object | number = {}): Promise<void> {
    await vi.advanceTimersByTimeAsync(0);
    const _id = this.requests(type).at(-1)!._id;
    const isRefusal = typeof answer === 'number';
    this.receive({
      _id,
      _result: isRefusal ? 'failed' : 'success',
      _message: isRefusal ? { code: answer, reason: 'staged' } : answer,
    });
    await vi.advanceTimersByTimeAsync(0);
  }
}

/** For the current test: scripted sockets, and a clock that the test moves. */
export function scriptSockets(): void {
  ScriptedSocket.all = [];
  logger.setLogLevel(LogLevel.NONE);
  vi.useFakeTimers();
  vi.stubGlobal('WebSocket', ScriptedSocket);
}

export function unscriptSockets(): void {
  vi.useRealTimers();
  vi.unstubAllGlobals();
}

/** Ms. */
export const pass = (time: number): Promise<unknown> => vi.advanceTimersByTimeAsync(time);
