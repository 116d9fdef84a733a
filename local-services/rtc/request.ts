import type { RequestFrame, ServerErrorCode } from '../../src/wire/rtc';
import type { Host } from '../host';
import { Refusal } from '../http';

export type Message = Record<string, unknown>;

export interface Reply {
  message: object;
  /** What the others learn of it, after the answer. */
  after?(): void;
}

export const isRecord = (value: unknown): value is Message =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export function parseRecord(text: unknown): Message | null {
  try {
    const record: unknown = JSON.parse(String(text));
    return isRecord(record) ? record : null;
  } catch {
    return null;
  }
}

/** A request, with an empty message when it brings none. */
export function requestOf(frame: Message): RequestFrame | null {
  const { _id, _type, _message } = frame;
  if (typeof _id !== 'string' || typeof _type !== 'string') return null;
  return { _id, _type, _message: isRecord(_message) ? _message : {} } as RequestFrame;
}

/** Whoever runs the services learns it too: it may be a setting. */
export function unanswerable(host: Host, code: ServerErrorCode, error: unknown): Refusal {
  const reason = `an offer can't be answered: ${(error as Error).message}`;
  host.log(reason);
  return new Refusal(code, reason);
}

/** First offers come wrapped in a record of their own. */
export function offerText(text: unknown): string | null {
  const sdp = parseRecord(text)?.sdp;
  return typeof sdp === 'string' ? sdp : null;
}
