import { ErrorCode, logger, OrvanaRTCError, randomId, type JoinInfo } from '../foundation';
import { reporter } from '../foundation/reporting/event-reporter';
import type { OrvanaRTCClient } from './orvana-rtc-client';

const SESSION_ID_DIGITS = 32;

export const newSessionId = (): string => randomId(SESSION_ID_DIGITS).toUpperCase();

/** What media needs of a join. `refusal`: how the complaint about a wrong state begins. */
export function checkJoined(client: OrvanaRTCClient, notJoined: string, refusal: string): JoinInfo {
  const { _joinInfo: joinInfo, connectionState: state } = client;
  if (!joinInfo) throw new OrvanaRTCError(ErrorCode.INVALID_OPERATION, notJoined);
  if (state === 'CONNECTED' || state === 'RECONNECTING') return joinInfo;
  throw new OrvanaRTCError(ErrorCode.INVALID_OPERATION, `${refusal} in ${state} state`);
}

/** Announces a new session for the reports. Without an id: a new one for the join that goes on. */
export function startSession(
  client: OrvanaRTCClient,
  sid?: string,
  about?: { channel: string; appId: string },
): void {
  const id = sid ?? newSessionId();
  const tag = `[${client._clientId}]`;
  if (sid) logger.debug(`${tag} new Session ${sid}`);
  else logger.debug(`${tag} renewSession ${client._sessionId} => ${id}`);
  const joinInfo = client._joinInfo ?? client._gateway.joinInfo;
  const cname = about?.channel ?? joinInfo?.cname;
  const appid = about?.appId ?? joinInfo?.appId;
  if (cname && appid) reporter.sessionInit(id, { cname, appid, mode: client._config.mode });
  client._sessionId = id;
  if (joinInfo) joinInfo.sid = id;
}
