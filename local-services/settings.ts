import { readFileSync, statSync } from 'node:fs';
import path from 'node:path';
import { createSecureContext } from 'node:tls';
import { StorageVendor } from '../src/wire/resources';
import { isLoopback } from '../src/wire/scheme';

/** Everything that can be set about the process. Environment variables name them in capitals. */
export interface Settings {
  /** Page, REST, sockets, storage. */
  port: number;
  cdnPort: number;
  /** Where converted decks were before, as "name:port": boards keep the addresses of their slides. */
  formerCdnHosts: string[];
  /** Event reports of the WebRTC client. */
  reportPort: number;
  chunkPort: number;
  /** Room for the files of file messages; the oldest give way. */
  chunkStoreMb: number;
  /** Name under which browsers reach this machine; all addresses in replies are built from it. */
  publicHost: string;
  tls: { cert: Buffer; key: Buffer } | null;
  /** Signs all tokens; without one the process makes its own and keeps it in `dataDir`. */
  secret: string | null;
  /** Anybody may ask for a token for any name. */
  openTokens: boolean;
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
  /** "mark" only sets the room's record state, for tests of the screens. */
  recording: 'off' | 'mark';
  /** Opens the list of recordings to a host's server, as Basic authorization. */
  restToken: string | null;
  /** Signs the requests for a log upload; pages get it from here. */
  logSalt: string;
  /** The command that converts documents and draws charts; null when it is switched off. */
  officeProgram: string | null;
  maxUploadMb: number;
  /** The way that clients are told to upload. */
  storageVendor: StorageVendor;
  rtcUdpPorts: [number, number] | null;
  /** The TURN server on `publicHost` that the cloud proxy names. Without an account pages use their own. */
  turn: { port: number; username?: string; password?: string } | null;
  /** Begins the password of every new media connection; only tests set it. */
  icePasswordPrefix?: string;
  /** Opens /test/. */
  test: boolean;
}

/** A setting that makes no sense: the message is for the person who started the process. */
export class SettingError extends Error {}

type Environment = Record<string, string | undefined>;

const MAX_PORT = 65_535;
/** A timer can't wait longer than 24 days; it would end at once instead. */
const MAX_SECONDS = 2_000_000;
/** An upload in parts has 10,000 of them at most, of a megabyte each. */
const MAX_UPLOAD_MB = 10_000;

function whole(env: Environment, name: string, fallback: number, max: number): number {
  const text = env[name];
  if (!text) return fallback;
  if (/^\d+$/.test(text) && Number(text) <= max) return Number(text);
  throw new SettingError(`${name} must be a whole number up to ${max}, not "${text}"`);
}

function udpPorts(text: string | undefined): [number, number] | null {
  if (!text) return null;
  const [, min, max] = /^(\d+)-(\d+)$/.exec(text) ?? [];
  if (!min || !max || Number(min) >= Number(max) || Number(max) > MAX_PORT)
    throw new SettingError(`RTC_UDP_PORTS must look like 40000-41000, not "${text}"`);
  return [Number(min), Number(max)];
}

function storageVendor(text: string): StorageVendor {
  const vendor = Object.values(StorageVendor).find((number) => String(number) === text);
  if (vendor) return vendor;
  throw new SettingError(`STORAGE_VENDOR is 1 or 2, not "${text}"`);
}

function turnServer(env: Environment): Settings['turn'] {
  const port = whole(env, 'TURN_PORT', 0, MAX_PORT);
  if (!env.TURN_USER !== !env.TURN_PASSWORD)
    throw new SettingError('TURN_USER and TURN_PASSWORD go together');
  return port ? { port, username: env.TURN_USER, password: env.TURN_PASSWORD } : null;
}

function openTokens(text: string): boolean {
  if (text === 'on' || text === 'off') return text === 'on';
  throw new SettingError(`OPEN_TOKENS is "on" or "off", not "${text}"`);
}

/** A name or an IPv4 address, without a port: it becomes part of addresses. */
const isHostName = (text: string): boolean => /^[a-z\d]([\w.-]*[a-z\d])?$/i.test(text);

function hostName(text = 'localhost'): string {
  if (isHostName(text)) return text;
  throw new SettingError(`PUBLIC_HOST is a name or an IPv4 address alone, not "${text}"`);
}

function formerCdnHosts(text = ''): string[] {
  const hosts = text.match(/[^\s,]+/g) ?? [];
  const wrong = hosts.find((host) => !/:\d+$/.test(host) || !isHostName(host.replace(/:\d+$/, '')));
  if (wrong === undefined) return hosts;
  throw new SettingError(`FORMER_CDN_HOSTS must look like class.example:8301, not "${wrong}"`);
}

function pageFolder(text: string | undefined): string {
  if (text && !statSync(text, { throwIfNoEntry: false })?.isDirectory())
    throw new SettingError(`PAGE_DIR must be a folder, not "${text}"`);
  return path.resolve(text || 'dist/web');
}

/** It stands in the paths of requests. */
function appId(text: string): string {
  if (/^[\w-]{32}$/.test(text)) return text;
  throw new SettingError(`APP_ID must be 32 letters and digits, not "${text}"`);
}

function certificate(env: Environment, publicHost: string): Settings['tls'] {
  if (!env.TLS_CERT && !env.TLS_KEY) {
    if (isLoopback(publicHost)) return null;
    throw new SettingError('Other machines need https: with PUBLIC_HOST, set TLS_CERT and TLS_KEY');
  }
  if (!env.TLS_CERT || !env.TLS_KEY) throw new SettingError('TLS_CERT and TLS_KEY go together');
  if (isLoopback(publicHost))
    throw new SettingError('With a certificate, set PUBLIC_HOST to the name that it is for');
  try {
    const tls = { cert: readFileSync(env.TLS_CERT), key: readFileSync(env.TLS_KEY) };
    createSecureContext(tls);
    return tls;
  } catch (error) {
    throw new SettingError(`TLS_CERT and TLS_KEY can't be used: ${(error as Error).message}`);
  }
}

export function readSettings(env: Environment = {}, options: string[] = []): Settings {
  const publicHost = hostName(env.PUBLIC_HOST || undefined);
  const recording = env.RECORDING || 'off';
  if (recording !== 'off' && recording !== 'mark') throw new SettingError('RECORDING is "off" or "mark"');
  return {
    port: whole(env, 'PORT', 8300, MAX_PORT),
    cdnPort: whole(env, 'CDN_PORT', 8301, MAX_PORT),
    formerCdnHosts: formerCdnHosts(env.FORMER_CDN_HOSTS),
    reportPort: whole(env, 'REPORT_PORT', 6443, MAX_PORT),
    chunkPort: whole(env, 'CHUNK_PORT', 9601, MAX_PORT),
    chunkStoreMb: whole(env, 'CHUNK_STORE_MB', 500, 1_000_000),
    publicHost,
    tls: certificate(env, publicHost),
    secret: env.SECRET || null,
    openTokens: openTokens(env.OPEN_TOKENS || 'on'),
    dataDir: path.resolve(env.DATA_DIR || 'data'),
    pageDir: pageFolder(env.PAGE_DIR),
    appId: appId(env.APP_ID || '0123456789abcdef0123456789abcdef'),
    graceSeconds: whole(env, 'GRACE_SECONDS', 20, MAX_SECONDS),
    boardGraceSeconds: whole(env, 'BOARD_GRACE_SECONDS', 60, MAX_SECONDS),
    podiumLimit: whole(env, 'PODIUM_LIMIT', 16, 1000),
    closeDelaySeconds: whole(env, 'CLOSE_DELAY_SECONDS', 600, MAX_SECONDS),
    recording,
    restToken: env.REST_TOKEN || null,
    logSalt: env.LOG_SALT || 'local',
    officeProgram: env.OFFICE_PROGRAM === 'off' ? null : env.OFFICE_PROGRAM || 'soffice',
    maxUploadMb: whole(env, 'MAX_UPLOAD_MB', 500, MAX_UPLOAD_MB),
    storageVendor: storageVendor(env.STORAGE_VENDOR || '1'),
    rtcUdpPorts: udpPorts(env.RTC_UDP_PORTS),
    turn: turnServer(env),
    test: options.includes('--test'),
  };
}
