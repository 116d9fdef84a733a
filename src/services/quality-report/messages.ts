import { base64Encode } from '@bufbuild/protobuf/wire';
import { ProtoSchema } from '../../wire/proto';

/** All five events have these fields, numbered from 1 in this order. */
const FIELDS = {
  lts: 'int64',
  vid: 'int32',
  ver: 'string',
  scenario: 'string',
  errorCode: 'int32',
  uid: 'string',
  userName: 'string',
  streamUid: 'int64',
  streamSuid: 'string',
  role: 'string',
  streamSid: 'string',
  rtmSid: 'string',
  roomId: 'string',
} as const;

const EVENT_IDS = {
  ViruzUserJoin: 9012,
  ViruzUserQuit: 9013,
  ViruzUserReconnect: 9014,
  // The receiver knows it without its last letter.
  ScreenShareStar: 9017,
  ScreenShareEnd: 9019,
};

export type EventName = keyof typeof EVENT_IDS;

export type ReportUserParams = {
  -readonly [Name in keyof typeof FIELDS]?: (typeof FIELDS)[Name] extends 'string' ? string : number;
};

const BODY = Object.entries(FIELDS).map(([name, type], index) => `${type} ${name} = ${index + 1};`);

const schema = new ProtoSchema(
  Object.keys(EVENT_IDS)
    .map((event) => `message ${event} { ${BODY.join(' ')} }`)
    .join('\n'),
);

/** The writer would take a number for a text, and a text of digits for a number. */
function verify(record: Record<string, unknown>): void {
  for (const [name, type] of Object.entries(FIELDS)) {
    const value = record[name];
    if (value === undefined || value === null) continue;
    if (type === 'string' && typeof value !== 'string') throw new Error(`${name}: string expected`);
    if (type !== 'string' && !Number.isInteger(value)) throw new Error(`${name}: integer expected`);
  }
}

export function encodeEvent(event: EventName, record: ReportUserParams): { id: number; payload: string } {
  verify(record);
  return { id: EVENT_IDS[event], payload: base64Encode(schema.encode(event, record)) };
}
