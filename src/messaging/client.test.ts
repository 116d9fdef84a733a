import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { Running } from '../../local-services/main';
import { startServices } from '../../local-services/testing/services';
import { type RemoteInvitation, RenewTokenError, type RtmClient, RtmSdk } from './index';

// Two people and the real service.

let services: Running;
const clients: RtmClient[] = [];

beforeAll(async () => {
  services = await startServices();
  globalThis.LOCAL_SERVICES = { port: services.host.settings.port };
  RtmSdk.setParameter({ RECONNECTING_AP_INTERVAL: 50 });
});
afterEach(() => {
  for (const client of clients.splice(0)) if (client.connectionState !== 'DISCONNECTED') client.logoutSync();
});
afterAll(() => services.close());

const tokenOf = (user: string) => services.host.tokens.sign('rtm', { user });

async function loggedIn(uid: string) {
  const { appId } = services.host.settings;
  const client = RtmSdk.createInstance(appId, { logFilter: RtmSdk.LOG_FILTER_OFF }, ['GLOB']);
  const states: string[] = [];
  client.on('ConnectionStateChanged', (state, reason) => states.push(`${state} ${reason}`));
  clients.push(client);
  await client.login({ uid, token: tokenOf(uid) });
  return { client, states };
}

async function joined(uid: string, channelId: string) {
  const person = await loggedIn(uid);
  const channel = person.client.createChannel(channelId);
  const heard: string[] = [];
  channel.on('ChannelMessage', ({ text }, memberId) => heard.push(`${memberId}: ${text}`));
  channel.on('MemberJoined', (memberId) => heard.push(`${memberId} joined`));
  channel.on('MemberLeft', (memberId) => heard.push(`${memberId} left`));
  await channel.join();
  return { ...person, channel, heard };
}

const control = (path: string, body: object) =>
  fetch(`${services.address}/test/${path}`, { method: 'POST', body: JSON.stringify(body) });

test('two people talk in a channel of any name, also after a cut', async () => {
  const room = 'a,b/{c}?#%..';
  const tom = await joined('tom1', room);
  const amy = await joined('x', room);
  await tom.channel.sendMessage({ text: 'hello' });
  await amy.channel.sendMessage({ text: 'hi' });
  await expect.poll(() => [tom.heard, amy.heard]).toEqual([['x joined', 'x: hi'], ['tom1: hello']]);

  await control('drop', { service: 'rtm', room, user: 'x', hold: 200 });
  await expect.poll(() => amy.states.at(-1)).toBe('RECONNECTING INTERRUPTED');
  const late = amy.channel.sendMessage({ text: 'written while cut off' });
  await expect.poll(() => amy.states.at(-1), { timeout: 5000 }).toBe('CONNECTED LOGIN_SUCCESS');
  await late;
  await tom.channel.sendMessage({ text: 'welcome back' });
  await expect.poll(() => amy.heard.at(-1)).toBe('tom1: welcome back');
  await amy.client.logout();
  await expect.poll(() => tom.heard.slice(2)).toEqual(['x: written while cut off', 'x left']);
});

test('the second login of an account throws the first out, and the two leave it at that', async () => {
  const first = await joined('amy2', 'math4');
  const second = await joined('amy2', 'math4');
  await expect.poll(() => first.states.at(-1)).toBe('ABORTED REMOTE_LOGIN');
  // Ten times the pause between two attempts.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(first.states.at(-1)).toBe('ABORTED REMOTE_LOGIN');
  expect(second.states).toEqual(['CONNECTING LOGIN', 'CONNECTED LOGIN_SUCCESS']);
  await first.client.logout();
  expect(first.states.at(-1)).toBe('DISCONNECTED LOGOUT');
});

test('a call is offered, accepted and confirmed; another one is taken back', async () => {
  const tom = (await loggedIn('tom1')).client;
  const amy = (await loggedIn('amy2')).client;
  const calls: RemoteInvitation[] = [];
  const heard: string[] = [];
  amy.on('RemoteInvitationReceived', (call) => {
    calls.push(
      call.on('accepted', () => heard.push('confirmed')).on('canceled', () => heard.push('canceled')),
    );
  });
  const call = tom.createLocalInvitation('amy2').on('accepted', (answer) => heard.push(answer));
  call.content = 'math?';
  await call.send();
  await expect.poll(() => calls[0]?.content).toBe('math?');
  await calls[0]!.accept('yes');
  await expect.poll(() => heard).toEqual(['yes', 'confirmed']);
  await expect(call.cancel()).rejects.toMatchObject({ code: 4 });

  const second = tom.createLocalInvitation('amy2');
  await second.send();
  await second.cancel();
  await expect.poll(() => heard.at(-1)).toBe('canceled');
});

test('a new token takes the place of the old one only when it is good', async () => {
  const { client } = await loggedIn('amy2');
  const bad = client.renewToken('x.y');
  await expect(bad).rejects.toMatchObject({ code: RenewTokenError.RENEW_TOKEN_ERR_INVALID_TOKEN });
  const expired = client.renewToken(services.host.tokens.sign('rtm', { user: 'amy2' }, -1));
  await expect(expired).rejects.toMatchObject({ code: RenewTokenError.RENEW_TOKEN_ERR_TOKEN_EXPIRED });
  await client.renewToken(tokenOf('amy2'));
  await client.logout();
  // The token of the renewal is still there.
  await client.login({ uid: 'amy2' });
});
