import { createPublicKey, generateKeyPairSync, randomBytes } from 'node:crypto';
import path from 'node:path';
import type { LocalServices } from '../src/wire/settings';
import { Control } from './control';
import { makeFolder, readIfThere, replaceFile } from './data-folder';
import { Costs } from './limits/costs';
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
  /** Who pays for what the services do. */
  costs: Costs;
  /** Lets tests stage faults. */
  control: Control;
}

/** Made at the first start, for this process's eyes only. */
function keep(file: string, make: () => string | Buffer): Buffer {
  const known = readIfThere(file);
  if (known) return known;
  const made = Buffer.from(make());
  replaceFile(file, made, 0o600);
  return made;
}

function keyPair(file: string): Host['rsa'] {
  const pem = keep(file, () =>
    generateKeyPairSync('rsa', { modulusLength: 1024 }).privateKey.export({ type: 'pkcs8', format: 'pem' }),
  ).toString();
  const spki = createPublicKey(pem).export({ type: 'spki', format: 'der' });
  return { publicKey: spki.toString('base64'), privateKey: pem };
}

export function createHost(settings: Settings): Host {
  const { dataDir, secret } = settings;
  makeFolder(dataDir);
  let shift = 0;
  const now = () => Date.now() + shift;
  return {
    settings,
    tokens: new Tokens(
      secret === null ? keep(path.join(dataDir, 'secret'), () => randomBytes(32)) : Buffer.from(secret),
      now,
    ),
    now,
    shiftClock: (ms) => void (shift = ms),
    rsa: keyPair(path.join(dataDir, 'rsa.pem')),
    costs: new Costs(),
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
    legacyConversionHosts: settings.formerCdnHosts,
    reportPort: settings.reportPort,
    chunkPort: settings.chunkPort,
    appId: settings.appId,
    edgeDomain: 'localhost',
    logSalt: settings.logSalt,
    rsaPublicKey: rsa.publicKey,
  };
  return `globalThis.LOCAL_SERVICES = ${JSON.stringify(record)};\n`;
}
