import { ClientEvent, errorText, logger, sleep } from '../foundation';
import type { P2PConnection } from '../transport';
import type { OrvanaRTCClient } from './orvana-rtc-client';

/** Ms before each further try to bring a lost media connection back; the last one repeats. */
const RECOVERY_WAITS = [1000, 2000, 4000, 10_000];

export const isReceiving = (client: OrvanaRTCClient, connection: P2PConnection): boolean =>
  client._remoteStream.get(connection.getUserId()) === connection;

/** Tells the application of later reconnections, and keeps trying when one of them fails. */
export function watchMedia(client: OrvanaRTCClient, connection: P2PConnection): void {
  connection.on('p2p-lost', () => void recoverMedia(client, connection));
  connection.on('connection-state-change', (state) => {
    const uid = connection.getUserId();
    // The small copy comes and goes with the stream itself, which has told it already.
    if (!isKept(client, connection) || connection === client._lowStream) return;
    if (state === 'connecting') client.emit(ClientEvent.MEDIA_RECONNECT_START, uid);
    if (state === 'connected') client.emit(ClientEvent.MEDIA_RECONNECT_END, uid);
  });
}

const isKept = (client: OrvanaRTCClient, connection: P2PConnection): boolean =>
  client._highStream === connection || client._lowStream === connection || isReceiving(client, connection);

/**
 * A reconnection of media has failed: nobody would hear or see the user any more while everything
 * says "connected". Goes on until the connection stands, or is closed.
 */
export async function recoverMedia(client: OrvanaRTCClient, connection: P2PConnection): Promise<void> {
  for (let attempt = 0; ; attempt++) {
    await sleep(RECOVERY_WAITS[attempt] ?? RECOVERY_WAITS.at(-1)!);
    if (!isKept(client, connection) || connection.connectionState !== 'disconnected') return;
    // What is parked starts again with the gateway.
    if (client.connectionState !== 'CONNECTED') return connection.readyToReconnectPC();
    try {
      return await connection.reconnectPC();
    } catch (error) {
      logger.warning(`[${client._clientId}] media is still lost`, errorText(error));
    }
  }
}
