import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { connect, createServer, type AddressInfo } from 'node:net';
import path from 'node:path';
import { vi } from 'vitest';
import { temporaryFolder } from '../../local-services/testing/services';

/** Ms. */
const START_TIMEOUT = 20_000;

export const hasTurnServer = !spawnSync('turnserver', ['--version']).error;

async function freePort(): Promise<number> {
  const server = createServer().listen(0);
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  await once(server.close(), 'close');
  return port;
}

async function knock(port: number): Promise<void> {
  const socket = connect(port, '127.0.0.1');
  await once(socket, 'connect');
  socket.destroy();
}

/** A real TURN server that knows these accounts, each as "user:password". */
export async function startTurnServer(accounts: string[]): Promise<{ port: number; close(): Promise<void> }> {
  const { folder, remove } = temporaryFolder();
  const port = await freePort();
  const options = [
    ...'-n --no-cli --no-tls --no-dtls --lt-cred-mech --realm=classroom --relay-threads=1'.split(' '),
    // On a machine without a network the gateway is on loopback.
    '--allow-loopback-peers',
    `--listening-port=${port}`,
    '--log-file=stdout',
    `--pidfile=${path.join(folder, 'pid')}`,
    `--userdb=${path.join(folder, 'users')}`,
    ...accounts.map((account) => `--user=${account}`),
  ];
  const child = spawn('turnserver', options, { stdio: 'ignore' });
  const ended = once(child, 'exit');
  const close = async () => {
    child.kill('SIGKILL');
    await ended;
    remove();
  };
  await vi
    .waitFor(() => knock(port), START_TIMEOUT)
    .catch((error: unknown) => close().then(() => Promise.reject(error)));
  return { port, close };
}
