/*
 * Checks and applies what an application may set on a client: role, proxy, relays, encryption,
 * token, custom reports and SVC layers. The work of each operation runs inside `reported`, so what
 * it throws there is part of the report, while argument checks made before it go straight to the
 * caller. Proxy, relay and cloud proxy settings need a disconnected client and are only stored or
 * passed on locally. Role, token and layers go to the gateway. A cloud proxy excludes a proxy host
 * and relays, and `stopProxyServer` clears all three.
 */
import {
  checkClientRoleOptions,
  checkTurnServer,
  checkValidCustomReport,
  checkValidEnum,
  checkValidString,
  ErrorCode,
  errorText,
  isValidIceServerList,
  logger,
  OrvanaRTCError,
  type CloudProxyMode,
  type CustomReportItem,
  type TurnServerEntry,
  type Uid,
} from '../foundation';
import { reporter } from '../foundation/reporting/event-reporter';
import type { ClientRole, ClientRoleOptions } from '../signalling/gateway';
import { toBase64 } from './encryption';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import { reported } from './reported';

const ROLES = ['audience', 'host'] as const;
const CLOUD_PROXY_MODES = ['normal', '443only', 'proxy3', 'proxy4', 'proxy5'] as const;
const LAYERS = [0, 1, 2, 3];
const MAX_TOKEN_LENGTH = 2047;

/**
 * The modes that can't do without a salt; every other mode refuses one.
 */
const SALTED_MODES = ['aes-128-gcm2', 'aes-256-gcm2'];
const ENCRYPTION_MODES = [
  'aes-128-xts',
  'aes-256-xts',
  'aes-128-ecb',
  'sm4-128-ecb',
  'aes-128-gcm',
  'aes-256-gcm',
  ...SALTED_MODES,
  'none',
];
const SALT_BYTES = 32;

/**
 * A secret is strong if every pattern matches. The last finds eight characters in a row, so longer
 * secrets pass too.
 */
const STRONG_SECRET = [/[a-z]/, /[A-Z]/, /\d/, /[!@#$%^&*,.<>?/:;'|{}[\]"]/, /.{8}/];
const WEAK_SECRET = `The secret is not strong:
      The secret must contain at least 1 lowercase alphabetical character,
      The secret must contain at least 1 uppercase alphabetical character,
      The secret must contain at least 1 numeric character,
      The secret must contain at least one special character,
      The secret must be eight characters or longer.
      `;

const refuse = (text: string) => new OrvanaRTCError(ErrorCode.INVALID_OPERATION, text);
const refuseParams = (text: string) => new OrvanaRTCError(ErrorCode.INVALID_PARAMS, text);

/**
 * The gateway is asked last, so a change that is refused here never reaches it.
 */
export async function setClientRole(
  client: OrvanaRTCClient,
  role: ClientRole,
  options?: ClientRoleOptions,
): Promise<void> {
  checkValidEnum(role, 'role', ROLES);
  if (options) checkClientRoleOptions(options);
  await reported(client, 'SET_CLIENT_ROLE', [role, options], async () => {
    if (client._config.mode === 'rtc') {
      logger.warning(`[${client._clientId}]rtc mode can not use setClientRole`);
      throw refuse('rtc mode can not use setClientRole');
    }
    // Only a level that is set counts: a host may pass options without one.
    if (options?.level && role === 'host') throw refuse('host mode can not set audience latency level');
    // An audience doesn't send, so the high stream has to be gone before the role can change.
    if (role === 'audience' && client._highStream)
      throw refuse('can not set client role to audience when publishing stream');
    await client._gateway.setClientRole(role, options);
    logger.info(`[${client._clientId}] set client role to ${role}, level: ${options?.level ?? ''}`);
  });
}

/**
 * Connecting and reconnecting count as too late, not only a finished join.
 */
function checkBeforeJoin(client: OrvanaRTCClient, text: string): void {
  if (client.connectionState !== 'DISCONNECTED') throw refuse(text);
}

/**
 * Guards a proxy host and relays against a cloud proxy. `startProxyServer` makes the opposite
 * check.
 */
function checkNoCloudProxy({ _cloudProxyServerMode }: OrvanaRTCClient): void {
  if (_cloudProxyServerMode !== 'disabled') throw refuse('You have already set the proxy');
}

/** Without a host everything goes out directly again. */
export function routeThroughProxy(client: OrvanaRTCClient, host?: string): void {
  client._proxyServer = host;
  reporter.setProxyServer(host);
  logger.setProxyServer(host);
}

export function setProxyServer(client: OrvanaRTCClient, proxyServer: string): void {
  checkValidString(proxyServer, 'proxyServer');
  reported(client, 'SET_PROXY_SERVER', [proxyServer], () => {
    checkBeforeJoin(client, 'Set proxy server before join channel');
    checkNoCloudProxy(client);
    routeThroughProxy(client, proxyServer);
  });
}

type TurnServers = TurnServerEntry | RTCIceServer | (TurnServerEntry | RTCIceServer)[];

/**
 * Reported without its options, because an entry can hold a password. A single entry is treated as
 * a list of one.
 */
export const setTurnServer = (client: OrvanaRTCClient, turnServers: TurnServers): void =>
  reported(client, 'SET_TURN_SERVER', undefined, () => {
    const servers = Array.isArray(turnServers) ? turnServers : [turnServers];
    checkBeforeJoin(client, 'Set turn server before join channel');
    checkNoCloudProxy(client);
    // A list of browser ICE servers is kept as it came; anything else has to pass as relays, entry
    // by entry.
    if (isValidIceServerList(servers)) {
      client._turnServer = { servers, mode: 'original-manual' };
      const urls = servers.map((server) => server.urls).join(',');
      return logger.info(`[${client._clientId}] Set original turnserver success: ${urls}.`);
    }
    // The client changes only after the whole list has passed, so one bad entry leaves the earlier
    // relays in place.
    const relays = servers.map((server): TurnServerEntry => {
      checkTurnServer(server);
      return server;
    });
    client._turnServer = { servers: relays, mode: 'manual' };
    logger.info(`[${client._clientId}] Set turnserver success.`);
  });

/**
 * May be called again to change the mode, since only a proxy host or relays stand in its way.
 */
export function startProxyServer(client: OrvanaRTCClient, mode: CloudProxyMode = 'normal'): void {
  checkValidEnum(mode, 'mode', CLOUD_PROXY_MODES);
  reported(client, 'START_PROXY_SERVER', [mode], () => {
    checkBeforeJoin(client, 'Start proxy server before join channel');
    // The automatic setting has an empty server list, so its length tells whether relays were set
    // by hand.
    if (client._proxyServer || client._turnServer.servers.length)
      throw refuse('You have already set the proxy');
    client._cloudProxyServerMode = mode;
    logger.info(`[${client._clientId}] set cloud proxy server mode to`, mode);
  });
}

/**
 * Clears the cloud mode, the proxy host and the relays, whichever of them was set, so that any of
 * them can be chosen afresh.
 */
export const stopProxyServer = (client: OrvanaRTCClient): void =>
  reported(client, 'STOP_PROXY_SERVER', undefined, () => {
    checkBeforeJoin(client, 'Stop proxy server after leave channel');
    client._cloudProxyServerMode = 'disabled';
    logger.info(`[${client._clientId}] set cloud proxy server mode to`, client._cloudProxyServerMode);
    routeThroughProxy(client);
    client._turnServer = { mode: 'auto', servers: [] };
  });

/**
 * With 'aes-128-gcm2' an array of 32 bytes passes, and 31 bytes or no salt are refused. With
 * 'aes-128-gcm' any salt is refused, whatever its length.
 */
function checkSalt(mode: string, salt?: Uint8Array): void {
  if (!SALTED_MODES.includes(mode)) {
    if (salt) throw refuseParams('current encrypt mode does not need salt');
  } else if (!(salt instanceof Uint8Array) || salt.length !== SALT_BYTES)
    throw refuseParams('salt must be an Uint8Array and exactly equal to 32 bytes');
}

/**
 * Only the mode goes into the report, never the secret or the salt. The three fields are written
 * after all checks, so a refusal leaves the earlier encryption whole.
 */
export const setEncryptionConfig = (
  client: OrvanaRTCClient,
  encryptionMode: string,
  secret: string,
  salt?: Uint8Array,
): void =>
  reported(client, 'SET_ENCRYPTION_CONFIG', [encryptionMode], () => {
    checkValidEnum(encryptionMode, 'encryptionMode', ENCRYPTION_MODES);
    checkValidString(secret, 'secret');
    checkSalt(encryptionMode, salt);
    // A weak secret is warned of and still used.
    if (!STRONG_SECRET.every((rule) => rule.test(secret))) logger.warning(WEAK_SECRET);
    client._encryptionMode = encryptionMode;
    client._encryptionSecret = secret;
    // Kept as base64 text, or null for a mode without a salt.
    client._encryptionSalt = salt ? toBase64(salt) : null;
  });

/**
 * Reported without options, as the token must not show up there.
 */
export async function renewToken(client: OrvanaRTCClient, token: string): Promise<void> {
  checkValidString(token, 'token', 1, MAX_TOKEN_LENGTH);
  const tag = `[${client._clientId}]`;
  await reported(client, 'RENEW_TOKEN', undefined, async () => {
    // `reset` clears the key, so a client that has left is refused like one that never joined.
    if (!client._key) throw refuse('renewToken should not be called before user join');
    // Stored before the gateway answers: the client keeps the new token even if the request fails.
    client._key = token;
    try {
      await client._gateway.renewToken(token);
    } catch (error) {
      logger.error(`${tag} renewToken failed`, errorText(error));
      throw error;
    }
    logger.debug(`${tag} renewToken success`);
  });
}

export async function sendCustomReportMessage(
  client: OrvanaRTCClient,
  reports: CustomReportItem | CustomReportItem[],
): Promise<void> {
  const list = Array.isArray(reports) ? reports : [reports];
  // All reports are checked before any is sent, so one bad entry holds back the whole list.
  for (const report of list) checkValidCustomReport(report);
  await reported(client, 'SEND_CUSTOM_REPORT_MESSAGE', undefined, async () => {
    if (!client._joinInfo) throw refuse('can not send custom report, not joined');
    // Goes out under the session id of the join, which `startSession` replaces when it renews the
    // session.
    await reporter.sendCustomReportMessage(client._joinInfo.sid, list);
  });
}

/**
 * Both layers must lie between 0 and 3. They are checked inside the reported work, so a wrong one
 * rejects the promise and the gateway isn't asked.
 */
export const pickSVCLayer = (
  client: OrvanaRTCClient,
  uid: Uid,
  layers: { spatialLayer: number; temporalLayer: number },
): Promise<void> =>
  reported(client, 'PICK_SVC_LAYER', [uid, layers], async () => {
    checkValidEnum(layers.spatialLayer, 'spatialLayer', LAYERS);
    checkValidEnum(layers.temporalLayer, 'temporalLayer', LAYERS);
    try {
      await client._gateway.pickSVCLayer(uid, layers);
    } catch (error) {
      logger.error(`[${client._clientId}] pick SVC layer failed`, errorText(error));
      throw error;
    }
  });
