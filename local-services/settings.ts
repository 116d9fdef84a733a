import { readFileSync } from 'node:fs';
import path from 'node:path';
import { isLoopback } from '../src/wire/scheme';

/** Everything that can be set about the process. Environment variables name them in capitals. */
export interface Settings {
  /** Page, REST, sockets, storage. */
  port: number;
  cdnPort: number;
  /** Event reports of the WebRTC client. */
  reportPort: number;
  chunkPort: number;
  /** Name under which browsers reach this machine; all addresses in replies are built from it. */
  publicHost: string;
  tls: { cert: Buffer; key: Buffer } | null;
  dataDir: string;
  /** The built page. */
  pageDir: string;
  appId: string;
  /** How long a person whose sockets are lost still counts as present. */
  graceSeconds: number;
  /** Longer than elsewhere: unconfirmed strokes die with the session. */
  boardGraceSeconds: number;
  podiumLimit: number;
  closeDelaySeconds: number;
  maxUploadMb: number;
  /** "mark" only sets the room's record state, for tests of the screens. */
  recording: 'off' | 'mark';
  rtcUdpPorts: [number, number] | null;
  /** Begins the password of every new media connection; only tests set it. */
  icePasswordPrefix?: string;
  /** Opens /test/. */
  test: boolean;
}

/** A setting that makes no sense: the message is for the person who started the process. */
export class SettingError extends Error {}

type Environment = Record<string, string | undefined>;

function whole(env: Environment, name: string, fallback: number): number {
  const text = env[name];
  if (text === undefined || text === '') return fallback;
  if (!/^\d+$/.test(text)) throw new SettingError(`${name} must be a whole number, not "${text}"`);
  return Number(text);
}

function udpPorts(text: string | undefined): [number, number] | null {
  if (!text) return null;
  const [, min, max] = /^(\d+)-(\d+)$/.exec(text) ?? [];
  if (!min || !max || Number(min) > Number(max))
    throw new SettingError(`RTC_UDP_PORTS must look like 40000-40100, not "${text}"`);
  return [Number(min), Number(max)];
}

function certificate(env: Environment, publicHost: string): Settings['tls'] {
  if (!env.TLS_CERT && !env.TLS_KEY) return null;
  if (!env.TLS_CERT || !env.TLS_KEY) throw new SettingError('TLS_CERT and TLS_KEY go together');
  if (isLoopback(publicHost))
    throw new SettingError('with a certificate, set PUBLIC_HOST to the name that it is for');
  try {
    return { cert: readFileSync(env.TLS_CERT), key: readFileSync(env.TLS_KEY) };
  } catch (error) {
    throw new SettingError(`the certificate can't be read: ${(error as Error).message}`);
  }
}

export function readSettings(env: Environment = {}, options: string[] = []): Settings {
  const publicHost = env.PUBLIC_HOST || 'localhost';
  const appId = env.APP_ID || '0123456789abcdef0123456789abcdef';
  if (appId.length !== 32) throw new SettingError('APP_ID must have exactly 32 characters');
  const recording = env.RECORDING || 'off';
  if (recording !== 'off' && recording !== 'mark') throw new SettingError('RECORDING is "off" or "mark"');
  return {
    port: whole(env, 'PORT', 8300),
    cdnPort: whole(env, 'CDN_PORT', 8301),
    reportPort: whole(env, 'REPORT_PORT', 6443),
    chunkPort: whole(env, 'CHUNK_PORT', 9601),
    publicHost,
    tls: certificate(env, publicHost),
    dataDir: path.resolve(env.DATA_DIR || 'data'),
    pageDir: path.resolve(env.PAGE_DIR || 'dist/web'),
    appId,
    graceSeconds: whole(env, 'GRACE_SECONDS', 20),
    boardGraceSeconds: whole(env, 'BOARD_GRACE_SECONDS', 60),
    podiumLimit: whole(env, 'PODIUM_LIMIT', 16),
    closeDelaySeconds: whole(env, 'CLOSE_DELAY_SECONDS', 600),
    maxUploadMb: whole(env, 'MAX_UPLOAD_MB', 500),
    recording,
    rtcUdpPorts: udpPorts(env.RTC_UDP_PORTS),
    test: options.includes('--test'),
  };
}
