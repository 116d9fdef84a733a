import type { RawData } from 'ws';
import { BoardClose, MAX_ACTION_BYTES, type BoardClientMessage } from '../../src/wire/board';
import { isTangled } from '../limits/nesting';
import { textIn } from '../plain';

/** Ends a connection for good; the client is told why. */
export class Refusal extends Error {
  constructor(
    readonly code: number,
    reason: string,
  ) {
    super(reason);
  }
}

type Check = (value: unknown) => boolean;

const isText: Check = (v) => typeof v === 'string';
const isWord: Check = (v) => typeof v === 'string' && v.length <= 100;
const isFlag: Check = (v) => typeof v === 'boolean';
const isList: Check = (v) => Array.isArray(v);
const isNumber: Check = (v) => Number.isSafeInteger(v);
const isAny: Check = (v) => v !== undefined;

/** No client can load a snapshot that holds this key. */
const hasForbiddenKey: Check = (v) =>
  typeof v === 'object' &&
  v !== null &&
  (Object.hasOwn(v, '__proto__') || Object.values(v).some(hasForbiddenKey));

/** Of a slide, in characters. Every page takes it apart. */
const MAX_ADDRESS = 4000;

const hasLongAddress: Check = (v) => {
  if (typeof v === 'string') return v.length > MAX_ADDRESS && /^pptx:/i.test(v);
  return typeof v === 'object' && v !== null && Object.values(v).some(hasLongAddress);
};

/** Who somebody is at the board. It stands in each of his entries. */
const isCard: Check = (v) => {
  const text = Buffer.from(JSON.stringify(v));
  return text.length <= 4000 && !isTangled(text, { levels: 10, values: 100 });
};

const FIELDS: Record<BoardClientMessage['t'], Record<string, Check>> = {
  hello: {
    v: (v) => v === 1,
    token: isText,
    session: (v) => v === null || isText(v),
    client: isText,
    schema: isText,
    payload: (v) => isAny(v) && !hasForbiddenKey(v) && isCard(v),
  },
  write: { q: isNumber, on: isFlag, device: isWord },
  act: { c: isNumber, m: isText, p: (v) => isList(v) && !hasLongAddress(v) },
  evt: { c: isNumber, n: isText, p: (v) => Array.isArray(v) && v.length === 1 },
  pong: { i: isNumber },
  snap: { f: isNumber, d: isAny },
};

export const MESSAGE_KINDS = Object.keys(FIELDS);

/** The model takes half as many levels. With a copy of 500 strokes somebody sends as many values. */
export const MOST = { levels: 128, values: 150_000 };

/** Who gives snapshots: what the model has taken lies deeper in them. */
export const MOST_OF_STAFF = { levels: 500, values: Infinity };

function parse(data: Buffer, most: typeof MOST): unknown {
  try {
    return isTangled(data, most) ? null : JSON.parse(data.toString());
  } catch {
    return null;
  }
}

/** All but a snapshot must be small; the arguments of an action have a limit of their own. */
function isTooLarge(message: BoardClientMessage, size: number): boolean {
  if (size <= MAX_ACTION_BYTES || message.t === 'snap') return false;
  if (message.t !== 'act' && message.t !== 'evt') return true;
  const { p, ...rest } = message;
  return [p, rest].some((part) => Buffer.byteLength(JSON.stringify(part)) > MAX_ACTION_BYTES);
}

export function readMessage(data: RawData, isBinary: boolean, most: typeof MOST): BoardClientMessage {
  const message = isBinary ? null : (parse(data as Buffer, most) as BoardClientMessage | null);
  const fields = Object.hasOwn(FIELDS, textIn(message?.t)) ? FIELDS[message!.t] : null;
  const record = message as Record<string, unknown> | null;
  if (!message || !fields || !Object.entries(fields).every(([name, check]) => check(record![name])))
    throw new Refusal(BoardClose.malformed, 'malformed message');
  if (isTooLarge(message, (data as Buffer).length)) throw new Refusal(BoardClose.malformed, 'too large');
  return message;
}
