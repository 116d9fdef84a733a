import type { P2PConnection } from '../transport';
import type { OrvanaRTCClient } from './orvana-rtc-client';

/** Ms. One that answers is heard every few seconds; a way that broke with its line is missed later than this. */
const HEARD_JUST_NOW = 2000;

/**
 * Whether the network keeps the user's media from getting out, or everybody else's from coming in. One
 * remote user whose media doesn't come is no sign of that. Once said, it holds until media gets through.
 */
export function isMediaBlocked(client: OrvanaRTCClient): boolean {
  const { _highStream: sent, _remoteStream, _isMediaBlocked: wasBlocked } = client;
  const received = [..._remoteStream.values()];
  if (client.connectionState !== 'CONNECTED') return false;
  // Perhaps the whole line is dead, and its socket doesn't know yet.
  if (!wasBlocked && client._gateway.signal.silence > HEARD_JUST_NOW) return false;
  // Nothing is tried that could tell.
  if (!sent && !received.length) return wasBlocked;
  const isShut = (connection: P2PConnection) => (wasBlocked ? !connection.hasWay : connection.isBlocked);
  return (sent !== undefined && isShut(sent)) || (received.length > 0 && received.every(isShut));
}
