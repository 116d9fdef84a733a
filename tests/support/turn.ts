/*
 * Runs a turnserver process for a test and hands back its port, the browser switch that accepts
 * its certificate, and a way to end it. The start takes a temporary folder, a free port and a
 * fresh key pair, and is over only when the port accepts a TCP connection. Closing kills the
 * process, waits for its exit and then removes the folder.
 */
import { spawn, spawnSync } from 'node:child_process';
import { createHash, X509Certificate } from 'node:crypto';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { connect, createServer, type AddressInfo } from 'node:net';
import path from 'node:path';
import { vi } from 'vitest';
import { CipherContext, HashAlgorithm, SignatureAlgorithm } from 'werift';
import { temporaryFolder } from '../../local-services/testing/services';

/** Ms. */
const START_TIMEOUT = 20_000;

/**
 * False when the program cannot be started at all; its exit code does not count.
 */
export const hasTurnServer = !spawnSync('turnserver', ['--version']).error;

async function freePort(): Promise<number> {
  const server = createServer().listen(0);
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  // `close()` returns the server itself, and the port is given up only with its 'close' event.
  await once(server.close(), 'close');
  return port;
}

async function knock(port: number): Promise<void> {
  const socket = connect(port, '127.0.0.1');
  // `once` rejects on 'error', so a refused connection fails the knock and the caller tries again.
  await once(socket, 'connect');
  socket.destroy();
}

export interface TurnServer {
  port: number;
  /** The switch with which Chromium takes its certificate. */
  trust: string;
  close(): Promise<void>;
}

async function certify(folder: string): Promise<{ files: string[]; trust: string }> {
  const { certPem, keyPem } = await CipherContext.createSelfSignedCertificateWithKey({
    signature: SignatureAlgorithm.rsa_1,
    hash: HashAlgorithm.sha256_4,
  });
  const [certificate, key] = ['certificate', 'key'].map((name) => path.join(folder, name)) as [
    string,
    string,
  ];
  writeFileSync(certificate, certPem);
  writeFileSync(key, keyPem);
  // Chromium compares the hash of the public key in its DER form, not of the whole certificate.
  const publicKey = new X509Certificate(certPem).publicKey.export({ type: 'spki', format: 'der' });
  const hash = createHash('sha256').update(publicKey).digest('base64');
  return {
    files: [`--cert=${certificate}`, `--pkey=${key}`],
    trust: `--ignore-certificate-errors-spki-list=${hash}`,
  };
}

/** A real TURN server that knows these accounts, each as "user:password". Its port takes UDP, TCP and TLS. */
export async function startTurnServer(accounts: string[]): Promise<TurnServer> {
  const { folder, remove } = temporaryFolder();
  const port = await freePort();
  const { files, trust } = await certify(folder);
  const options = [
    ...'-n --no-cli --no-dtls --lt-cred-mech --realm=classroom --relay-threads=1'.split(' '),
    // On a machine without a network the gateway is on loopback.
    '--allow-loopback-peers',
    `--listening-port=${port}`,
    ...files,
    '--log-file=stdout',
    `--pidfile=${path.join(folder, 'pid')}`,
    `--userdb=${path.join(folder, 'users')}`,
    ...accounts.map((account) => `--user=${account}`),
  ];
  const child = spawn('turnserver', options, { stdio: 'ignore' });
  // Listened for from the start: an exit before `close` would otherwise be missed, and `close`
  // would wait for ever.
  const ended = once(child, 'exit');
  const close = async () => {
    child.kill('SIGKILL');
    await ended;
    remove();
  };
  // When no knock succeeds in time, process and folder are cleared away before the error is passed
  // on.
  await vi
    .waitFor(() => knock(port), START_TIMEOUT)
    .catch((error: unknown) => close().then(() => Promise.reject(error)));
  return { port, trust, close };
}
