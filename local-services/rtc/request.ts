import type { RequestFrame, ServerErrorCode } from '../../src/wire/rtc';
import type { Host } from '../host';
import { Refusal } from '../http';
import { isTangled } from '../limits/nesting';
import { textIn } from '../plain';
import { SettingError } from '../settings';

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
    const json = Buffer.isBuffer(text) ? text : Buffer.from(textIn(text));
    const record: unknown = isTangled(json) ? null : JSON.parse(json.toString());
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

/** Where it is a setting, whoever runs the services learns it too. */
export function unanswerable(host: Host, code: ServerErrorCode, error: unknown): Refusal {
  const reason = `an offer can't be answered: ${(error as Error).message}`;
  if (error instanceof SettingError) host.log(reason);
  return new Refusal(code, reason);
}

/** First offers come wrapped in a record of their own. */
export function offerText(text: unknown): string | null {
  const sdp = parseRecord(text)?.sdp;
  return typeof sdp === 'string' ? sdp : null;
}
