/*
 * Turns an event name and its text fields into the envelope that is posted. The event table gives
 * the message type and id, the schema encodes the fields to bytes, and these travel as base64.
 */
import { reportEnvelope, type TallyoReportEnvelope } from '../../../../wire/report-envelope';
import { reportSchema, type ReportEvents } from './events';

export type { TallyoReportEnvelope };

const SOURCE = 'whiteBoard';
/** The service fills it in. */
const CLIENT_IP = '__#CLIENT_IP#__';

function base64(bytes: Uint8Array): string {
  // In pieces: a call takes a limited number of arguments.
  let text = '';
  // For 20000 bytes the pieces are 8192, 8192 and 3616 long.
  for (let i = 0; i < bytes.length; i += 8192) text += String.fromCharCode(...bytes.subarray(i, i + 8192));
  return btoa(text);
}

export class TallyoEncoder {
  constructor(
    private readonly events: ReportEvents,
    private readonly vid: number,
  ) {}

  encode(eventName: string, body: Readonly<Record<string, string>>): TallyoReportEnvelope {
    const event = Object.hasOwn(this.events, eventName) ? this.events[eventName] : undefined;
    if (!event) throw new Error(`unsupported event name: ${eventName}`);
    const wrong = Object.keys(body).find((name) => typeof body[name] !== 'string');
    if (wrong) throw new Error(`${wrong}: string expected`);
    // Spread first, so no field of the body can override the three values set here.
    const message = { ...body, vid: this.vid, lts: Date.now(), clientIP: CLIENT_IP };
    const payload = base64(reportSchema.encode(event.proto, message));
    return reportEnvelope(event.eventID, SOURCE, payload, this.vid === 1 ? 101 : 1);
  }
}
