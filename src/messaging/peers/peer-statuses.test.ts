/*
 * Runs a real client against a scripted service that answers subscriptions, status queries and
 * count requests. Before each test a new service starts and the client logs in; the tests then
 * push notices, cut sockets or replace answers, and look at the results and at the collected
 * events. The default answers refuse `ghost` and know only `tom1` as online.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { UserStatusGet, UserSubscribe } from '../../wire/rtm';
import { type RtmClient, RtmSdk } from '../index';
import { bothSlots, ScriptedService, until } from '../testing/scripted-service';

let service: ScriptedService;
let client: RtmClient;
let events: object[];
let online: Set<string>;

beforeEach(async () => {
  service = await ScriptedService.start();
  online = new Set(['tom1']);
  service.on('UserSubscribe', ({ body }, socket) => {
    const { seq, accounts } = body as UserSubscribe;
    const errors = accounts.filter((account) => account === 'ghost').map((account) => ({ account, code: 4 }));
    socket.send('UserSubscribeRet', { seq, errors });
  });
  service.on('UserStatusGet', ({ body }, socket) => {
    const { seq, accounts } = body as UserStatusGet;
    // `PeerStatuses` takes a `ts` of 0 for offline and any other value for online.
    const userInfos = accounts.map((account) => ({ account, ts: online.has(account) ? 5n : 0n }));
    socket.send('UserStatusRet', { seq, userInfos });
  });
  // The default pause is 2000 ms; the first test cuts the sockets and would have to wait that
  // long.
  RtmSdk.setParameter({ RECONNECTING_AP_INTERVAL: 20 });
  client = RtmSdk.createInstance('app', { logFilter: RtmSdk.LOG_FILTER_OFF });
  events = [];
  client.on('PeersOnlineStatusChanged', (states) => events.push(states));
  await client.login({ uid: 'amy2' });
  await bothSlots(client);
});
afterEach(() => {
  client.logoutSync();
  service.close();
});

const ids = (count: number, from = 0) => Array.from({ length: count }, (_, i) => `u${from + i}`);

test('followed peers report their states, each once, also after a new connection', async () => {
  // The call rejects because of `ghost`, yet `tom1` and `kim2` are followed from here on.
  await expect(client.subscribePeersOnlineStatus(['tom1', 'ghost', 'kim2'])).rejects.toMatchObject({
    message: 'Subscription failed',
  });
  await until(() => events.length === 1);
  // The same notice comes over both slots. The second has no higher `seq`, so one event results.
  for (const env of [0, 1]) service.slot(env).send('UserNotice', { account: 'tom1', state: 2, seq: 1n });
  await until(() => events.length === 2);
  // A line that may still heal isn't overruled by a query.
  expect(await client.queryPeersOnlineStatus(['tom1', 'kim2', 'zoe2'])).toEqual({
    tom1: true,
    kim2: false,
    zoe2: false,
  });
  // First come the states after the subscription, then the notice, then the query. The query
  // reports neither `tom1`, which is unreachable, nor `zoe2`, whom nobody follows.
  expect(events).toEqual([{ tom1: 'ONLINE', kim2: 'OFFLINE' }, { tom1: 'UNREACHABLE' }, { kim2: 'OFFLINE' }]);
  await client.unsubscribePeersOnlineStatus(['tom1']);
  service.open.forEach((socket) => socket.cut());
  // The new connection asks again for those still followed, now `kim2` alone, and reports the
  // state even though it hasn't changed.
  await until(() => events.length === 4);
  expect(events[3]).toEqual({ kim2: 'OFFLINE' });
});

test('after a refusal that names nobody, nobody counts as followed', async () => {
  service.on('UserSubscribe', ({ body }, socket) => {
    socket.send('UserSubscribeRet', { seq: (body as UserSubscribe).seq, errors: [{ account: '', code: 4 }] });
  });
  await expect(client.subscribePeersOnlineStatus(['tom1'])).rejects.toThrow('Returned account is invalid');
  expect(await client.queryPeersBySubscriptionOption('ONLINE_STATUS')).toEqual([]);
});

test('no more than 512 peers are followed; those asked for twice count twice', async () => {
  await client.subscribePeersOnlineStatus(ids(500));
  await expect(client.subscribePeersOnlineStatus(ids(13, 500))).rejects.toMatchObject({ code: 6 });
  // These 20 are followed already, but 500 + 20 is still over 512.
  await expect(client.subscribePeersOnlineStatus(ids(20))).rejects.toMatchObject({ code: 6 });
  // 11 + 1 new peers fill the list to exactly 512. `7` is added last but listed first, as a whole
  // number among the keys of a record.
  await client.subscribePeersOnlineStatus([...ids(11, 500), '7']);
  expect((await client.queryPeersBySubscriptionOption('ONLINE_STATUS')).slice(0, 2)).toEqual(['7', 'u0']);
});

test('member counts reach the caller and the joined channel', async () => {
  service.on('GroupCountGet', ({ body }, socket) => {
    const { seq } = body as { seq: bigint };
    // A reply with a foreign `seq` must not settle the request; its empty list would give `{}`.
    socket.send('GroupCountRet', { seq: seq + 9n, groupInfos: [] });
    socket.send('GroupCountRet', { seq, groupInfos: [{ group: 'math4', memberCount: 3 }] });
  });
  const channel = client.createChannel('math4');
  await channel.join();
  const counts: number[] = [];
  channel.on('MemberCountUpdated', (count) => counts.push(count));
  expect(await client.getChannelMemberCount(['math4', 'other'])).toEqual({ math4: 3 });
  expect(counts).toEqual([3]);
  await expect(client.getChannelMemberCount(ids(33))).rejects.toMatchObject({ code: 5 });
});
