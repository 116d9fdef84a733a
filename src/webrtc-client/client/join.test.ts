import { generateKeyPairSync } from 'node:crypto';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { logger, LogLevel } from '../foundation';
import { scriptHttp } from '../foundation/testing/scripted-http';
import { applyAreas } from '../signalling/access';
import { pass, ScriptedSocket, scriptSockets, unscriptSockets } from '../signalling/testing/scripted-socket';
import type { ClientConfig } from './config';
import { OrvanaRTCClient } from './orvana-rtc-client';

const APP = 'app';
const REPLY = {
  code: 0,
  uid: 7,
  cid: 1,
  addresses: [{ ip: 'localhost', port: 8300, ticket: 'ticket' }],
  detail: {},
};

const created: OrvanaRTCClient[] = [];
let accessPoint: (url: string) => unknown;

beforeEach(() => {
  scriptSockets();
  logger.setLogLevel(LogLevel.NONE);
  accessPoint = (url) => (url.includes('wrtc_gateway') ? REPLY : {});
  scriptHttp(({ url }) => accessPoint(url));
  applyAreas(['GLOBAL']);
});
afterEach(async () => {
  for (const client of created.splice(0)) {
    const leaving = client.leave();
    await pass(3000);
    await leaving;
  }
  unscriptSockets();
});

function createClient(config: Partial<ClientConfig> = {}): { client: OrvanaRTCClient; states: string[] } {
  const client = new OrvanaRTCClient({ mode: 'live', codec: 'vp8', role: 'host', ...config });
  created.push(client);
  const states: string[] = [];
  client.on('connection-state-change', (...change) => states.push(change.join(' ')));
  return { client, states };
}

/** Until the gateway's answer is waited for. */
async function reachGateway(): Promise<void> {
  await vi.waitFor(() => expect(ScriptedSocket.all.at(-1)?.readyState).toBe(0));
  ScriptedSocket.newest.open();
}

async function joined() {
  const staged = createClient();
  const joining = staged.client.join(APP, 'room', 'token', 7);
  await reachGateway();
  await ScriptedSocket.newest.answer('JOIN', { uid: 7, rejoin_token: 'seat' });
  expect(await joining).toBe(7);
  return staged;
}

describe('join', () => {
  it.each([
    [['room', ''], 'INVALID_PARAMS', 'Invalid token: . If you don not use token, set it to null'],
    [
      ['room', 'ключ'],
      'INVALID_PARAMS',
      'Invalid token: Length of the string: [1,2047]. ASCII characters only.',
    ],
    [['', null], 'INVALID_PARAMS', 'Invalid channel name'],
    [['room', null, -1], 'INVALID_PARAMS', 'invalid uid'],
  ] as const)('refuses %j', async ([channel, token, uid], code, text) => {
    const { client, states } = createClient();
    const error = await client.join(APP, channel, token, uid).catch((failure: Error) => failure);
    expect(error).toMatchObject({ code, message: expect.stringContaining(text) as string });
    expect(states).toEqual([]);
  });

  it('refuses a second channel and keeps the first', async () => {
    const { client } = await joined();
    await expect(client.join(APP, 'other', null)).rejects.toMatchObject({
      code: 'INVALID_OPERATION',
      message: expect.stringMatching(/\] Client already in connecting\/connected state$/) as string,
    });
    expect(client).toMatchObject({ connectionState: 'CONNECTED', channelName: 'room', uid: 7 });
  });

  it.each([
    ['the access points', async () => pass(0)],
    ['the gateway', reachGateway],
  ])('can be left while it waits for %s, and done again', async (_where, wait) => {
    const { client, states } = createClient();
    const outcome = client.join(APP, 'room', null, 7).catch((error: { code: string }) => error.code);
    await wait();
    await client.leave();
    expect(await outcome).toBe('OPERATION_ABORTED');
    expect(states.at(-1)).toBe('DISCONNECTED DISCONNECTING LEAVE');
    const again = client.join(APP, 'room', null, 7);
    await reachGateway();
    await ScriptedSocket.newest.answer('JOIN', { uid: 7, rejoin_token: 'seat' });
    expect(await again).toBe(7);
    expect(states.at(-1)).toBe('CONNECTED CONNECTING');
  });

  it('ends at once when it is left between two attempts to find a gateway', async () => {
    accessPoint = () => Promise.reject(new Error('offline'));
    const { client } = createClient();
    const outcome = client.join(APP, 'room', null, 7).catch((error: { code: string }) => error.code);
    await pass(3000);
    await Promise.all([client.leave(), pass(0)]);
    expect(await Promise.race([outcome, pass(100)])).toBe('OPERATION_ABORTED');
  });

  it('goes no further when it is left while the secret is being wrapped', async () => {
    const { publicKey } = generateKeyPairSync('rsa', { modulusLength: 1024 });
    const rsaPublicKey = publicKey.export({ type: 'spki', format: 'der' }).toString('base64');
    vi.stubGlobal('LOCAL_SERVICES', { rsaPublicKey });
    const { client } = createClient();
    client.setEncryptionConfig('aes-128-gcm', 'Secret-0f-the-class!');
    const outcome = client.join(APP, 'room', null, 7).catch((error: { code: string }) => error.code);
    await client.leave();
    expect(await outcome).toBe('OPERATION_ABORTED');
    await pass(1000);
    expect(client._sessionId).toBeNull();
  });

  it('waits for a leave that is under way', async () => {
    const { client } = await joined();
    const leaving = client.leave();
    const again = client.join(APP, 'room', null, 7);
    await ScriptedSocket.newest.answer('LEAVE');
    await leaving;
    await reachGateway();
    await ScriptedSocket.newest.answer('JOIN', { uid: 7, rejoin_token: 'seat' });
    expect(await again).toBe(7);
  });

  it.each([
    ['refused', { forceWaitGatewayResponse: false }, () => ScriptedSocket.newest.answer('JOIN', 2001)],
    ['gone', { websocketRetryConfig: { maxRetryCount: 0 } }, async () => ScriptedSocket.newest.drop()],
  ])('says why it failed when the only gateway has %s', async (_how, config, reply) => {
    const { client, states } = createClient(config);
    const outcome = client.join(APP, 'room', null, 7).catch((error: { code: string }) => error.code);
    await reachGateway();
    await reply();
    expect(await outcome).toBe(_how === 'refused' ? 'UNEXPECTED_RESPONSE' : 'WS_ABORT');
    expect(states.at(-1)).toMatch(/^DISCONNECTED CONNECTING/);
    expect(client._sessionId).toBeNull();
  });

  it('takes everything back when no gateway can be had', async () => {
    accessPoint = (url) => (url.includes('wrtc_gateway') ? { code: 110 } : {});
    const { client, states } = createClient();
    const outcome = client.join(APP, 'room', 'token').catch((error: { code: string }) => error.code);
    await pass(2000);
    expect(await outcome).toBe('CAN_NOT_GET_GATEWAY_SERVER');
    expect(states).toEqual(['CONNECTING DISCONNECTED', 'DISCONNECTED CONNECTING']);
    expect(client._sessionId).toBeNull();
  });
});

describe('leave', () => {
  it('succeeds as often as it is called', async () => {
    const { client, states } = await joined();
    const leaving = [client.leave(), client.leave()];
    await ScriptedSocket.newest.answer('LEAVE');
    await Promise.all([...leaving, client.leave()]);
    expect(states.slice(2)).toEqual(['DISCONNECTING CONNECTED', 'DISCONNECTED DISCONNECTING LEAVE']);
  });

  it('follows from the end of the page, unless the browser may show that again', async () => {
    const page = new EventTarget();
    vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
    vi.stubGlobal('removeEventListener', page.removeEventListener.bind(page));
    const { client } = await joined();
    const hide = (persisted: boolean) =>
      page.dispatchEvent(Object.assign(new Event('pagehide'), { persisted }));
    hide(true);
    await pass(0);
    expect(client.connectionState).toBe('CONNECTED');
    hide(false);
    await pass(0);
    expect(client.connectionState).toBe('DISCONNECTING');
  });

  it('follows from the end of the token, which is told last', async () => {
    const { client, states } = await joined();
    client.on('token-privilege-did-expire', () => states.push('expired'));
    ScriptedSocket.newest.push('ON_USER_ONLINE', { uid: 3, uint_id: 3 });
    const { remoteUsers } = client;
    expect(remoteUsers).toHaveLength(1);
    ScriptedSocket.newest.push('ON_TOKEN_PRIVILEGE_DID_EXPIRE');
    expect(states.slice(2)).toEqual([
      'DISCONNECTING CONNECTED',
      'DISCONNECTED DISCONNECTING LEAVE',
      'expired',
    ]);
    expect(remoteUsers).toEqual([]);
  });
});
