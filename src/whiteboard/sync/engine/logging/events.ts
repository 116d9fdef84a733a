/*
 * Holds the message schema of the reports and two tables that tie an event name to its id and
 * message. Hubs use a table to tell which events they support, and the encoder to find how to
 * encode one.
 */
import { ProtoSchema } from '../../../../wire/proto';

/** What every report carries besides its own fields. */
const COMMON = `
  string createdAt = 1; string teamUUID = 2; string appUUID = 3; string uuid = 4; string region = 5;
  uint32 vid = 6; int64 lts = 7; string clientIP = 8;`;

/**
 * The common part takes numbers 1 to 8, so each message's own fields start at 9. Figures are
 * strings too, because the reporter turns every field into text before encoding.
 */
export const reportSchema = new ProtoSchema(`
message DebugLog { ${COMMON} string userId = 9; string session = 10; string level = 11; string message = 12;
  string slice = 13; }
message QualityConnection { ${COMMON} string kind = 9; string retryCount = 10; string buildWebSocketDuration = 11;
  string buildVennorDuration = 12; string isReconnection = 13; }
message QualityDisconnection { ${COMMON} string kind = 9; string isReconnection = 10; string duration = 11; }
message QualitySample { ${COMMON} string kind = 9; string rtt = 10; string illusionQueueLength = 11;
  string frameReceivedInterval = 12; }
`);

interface ReportEvent {
  eventID: number;
  /** Its message in the schema. */
  proto: string;
}

export type ReportEvents = Readonly<Record<string, ReportEvent>>;

export const qualityEvents: ReportEvents = Object.freeze({
  QualityConnection: { eventID: 9120, proto: 'QualityConnection' },
  QualityDisconnection: { eventID: 9121, proto: 'QualityDisconnection' },
  QualitySample: { eventID: 9123, proto: 'QualitySample' },
});

/**
 * Both events share one message type, so only the id tells them apart.
 */
export const tavlaEvents: ReportEvents = Object.freeze({
  Realtime: { eventID: 9131, proto: 'DebugLog' },
  Player: { eventID: 9132, proto: 'DebugLog' },
});
