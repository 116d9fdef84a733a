import type { RequestFrame } from '../../src/wire/rtc';

export type Message = Record<string, unknown>;

export interface Reply {
  message: object;
  /** What the others learn of it, after the answer. */
  after?(): void;
}

const isRecord = (value: unknown): value is Message =>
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

/** First offers come wrapped in a record of their own. */
export function offerText(text: unknown): string | null {
  const sdp = parseRecord(text)?.sdp;
  return typeof sdp === 'string' ? sdp : null;
}
