import { createServer, type RequestListener, type Server } from 'node:http';
import { createServer as createTlsServer } from 'node:https';
import type { AddressInfo, Socket } from 'node:net';
import { inTurn, limitConnections, REQUEST_SILENCE_MS } from './limits/requests';
import type { Settings } from './settings';

/** One port, on every address where it is offered. */
export interface Listener {
  port: number;
  servers: Server[];
  close(): Promise<void>;
}

const NOT_THERE = new Set(['EADDRNOTAVAIL', 'EAFNOSUPPORT']);

/** Ms for a whole request. Node's five minutes would cut a film's upload on a slow line. */
const REQUEST_MS = 3_600_000;

/** A body that doesn't move on is given up by whoever reads it. */
const TIMES = {
  requestTimeout: REQUEST_MS,
  headersTimeout: REQUEST_SILENCE_MS,
  connectionsCheckingInterval: REQUEST_SILENCE_MS / 2,
};

const listenOn = (server: Server, port: number, address: string | undefined): Promise<number> =>
  new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, address, () => {
      server.off('error', reject);
      resolve((server.address() as AddressInfo).port);
    });
  });

/**
 * Without a certificate only this machine is served, on both loopback addresses: browsers try "::1"
 * or "127.0.0.1" for "localhost" as they like. Port 0 takes any free one.
 */
export async function listen(
  settings: Pick<Settings, 'tls'>,
  wanted: number,
  handler: RequestListener,
): Promise<Listener> {
  const { tls } = settings;
  const sockets = new Set<Socket>();
  const servers: Server[] = [];
  const answer = inTurn(handler);
  let port = wanted;
  for (const address of tls ? [undefined] : ['127.0.0.1', '::1']) {
    const server = tls
      ? (createTlsServer({ ...tls, ...TIMES }, answer) as unknown as Server)
      : createServer(TIMES, answer);
    limitConnections(server);
    server.on('connection', (socket) => {
      sockets.add(socket);
      socket.once('close', () => sockets.delete(socket));
    });
    try {
      port = await listenOn(server, port, address);
      servers.push(server);
    } catch (error) {
      if (address === '::1' && NOT_THERE.has((error as NodeJS.ErrnoException).code ?? '')) continue;
      for (const other of servers) other.close();
      throw error;
    }
  }
  return {
    port,
    servers,
    async close() {
      const closed = servers.map((server) => new Promise((resolve) => server.close(resolve)));
      for (const socket of sockets) socket.destroy();
      await Promise.all(closed);
    },
  };
}
