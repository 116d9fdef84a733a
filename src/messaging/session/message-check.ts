import { RtmInvalidArgumentError } from '../foundation/errors';
import type { OutgoingMessage } from './messages';

export const isPlainRecord = (value: unknown): value is Record<string, unknown> => {
  if (typeof value !== 'object' || value === null) return false;
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === null || Object.getPrototypeOf(prototype) === null;
};

/**
 * Refuses what is no message, and writes the type into one that has none.
 * `code` is the calling operation's own for an invalid message.
 */
export function validateRtmMessage(message: OutgoingMessage, code: number): void {
  const refuse = (text: string) => new RtmInvalidArgumentError(text, code);
  if (!isPlainRecord(message)) throw refuse('message object is not a plain object');
  if (message.messageType !== undefined) return;
  if (message.rawMessage instanceof Uint8Array) {
    message.messageType = 'RAW';
    if (message.text !== undefined)
      throw refuse('Raw messages cannot have text property. Use description instead');
  } else if (typeof message.text === 'string') {
    message.messageType = 'TEXT';
    if (message.rawMessage !== undefined) throw refuse('Text messages cannot have rawMessage property');
  } else throw refuse('messageType is undefined');
}
