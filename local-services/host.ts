import { createPublicKey, generateKeyPairSync, randomBytes } from 'node:crypto';
import { chmodSync, existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { LocalServices } from '../src/wire/settings';
import { Control } from './control';
import type { Settings } from './settings';
import { Tokens } from './tokens';

/** What every service of one running process shares. Several can run side by side in one test. */
export interface Host {
  settings: Settings;
  tokens: Tokens;
  /** Ms; tests may shift it. */
  now(): number;
  shiftClock(ms: number): void;
  /** SPKI in base64, and the PEM of the private half. */
  rsa: { publicKey: string; privateKey: string };
  /** One line for the person who runs the process. Never give it a token. */
  log(line: string, error?: unknown): void;
  /** Lets tests stage faults. */
  control: Control;
}

/** A file is replaced whole or not at all. */
export function replaceFile(file: string, content: string | Uint8Array, mode?: number): void {
  const next = `${file}.new`;
  writeFileSync(next, content, { flush: true });
  if (mode !== undefined) chmodSync(next, mode);
  renameSync(next, file);
}

function keep(file: string, make: () => string | Buffer): Buffer {
  if (!existsSync(file)) replaceFile(file, make(), 0o600);
  return readFileSync(file);
}

function keyPair(file: string): Host['rsa'] {
  const pem = keep(file, () =>
    generateKeyPairSync('rsa', { modulusLength: 1024 }).privateKey.export({ type: 'pkcs8', format: 'pem' }),
  ).toString();
  const spki = createPublicKey(pem).export({ type: 'spki', format: 'der' });
  return { publicKey: spki.toString('base64'), privateKey: pem };
}

export function createHost(settings: Settings): Host {
  mkdirSync(settings.dataDir, { recursive: true });
  let shift = 0;
  const now = () => Date.now() + shift;
  return {
    settings,
    tokens: new Tokens(
      keep(path.join(settings.dataDir, 'secret'), () => randomBytes(32)),
      now,
    ),
    now,
    shiftClock: (ms) => void (shift = ms),
    rsa: keyPair(path.join(settings.dataDir, 'rsa.pem')),
    control: new Control(settings.test),
    log: (line, error) => console.error(line, ...(error === undefined ? [] : [error])),
  };
}

/** The script that tells a page where the services are. */
export function settingsScript({ settings, rsa }: Host): string {
  const record: LocalServices = {
    host: settings.publicHost,
    port: settings.port,
    cdnPort: settings.cdnPort,
    reportPort: settings.reportPort,
    chunkPort: settings.chunkPort,
    appId: settings.appId,
    edgeDomain: 'localhost',
    logSalt: 'local',
    rsaPublicKey: rsa.publicKey,
  };
  return `globalThis.LOCAL_SERVICES = ${JSON.stringify(record)};\n`;
}
