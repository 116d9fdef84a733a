import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Running } from '../../local-services/main';
import { Person } from '../../local-services/testing/person';
import { startServices } from '../../local-services/testing/services';
import { Role } from '../wire/rest';
import { hosts, localServices } from '../wire/settings';
import { EduLogger, EduManager, type EduRoleType } from './index';
import { RtmWrapper } from './room/rtm-wrapper';
import { noMedia } from './testing/media';

const ROOM = { roomUuid: 'a/b?c#d%4', roomName: 'math' };

let services: Running;
beforeAll(async () => {
  EduLogger.setLogLevel('None');
  for (const method of ['log', 'info', 'debug'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  services = await startServices({ GRACE_SECONDS: '0' });
  globalThis.LOCAL_SERVICES = { port: services.host.settings.port };
});
afterAll(() => services.close());

async function ask<T>(path: string, body?: object): Promise<T> {
  const request = body && { method: 'POST', body: JSON.stringify(body) };
  const reply = await fetch(hosts.origin + path, request);
  return ((await reply.json()) as { data: T }).data;
}

async function login(userUuid: string): Promise<EduManager> {
  const { rtmToken } = await ask<{ rtmToken: string }>(`/edu/v2/users/${userUuid}/token`);
  const manager = new EduManager({
    appId: localServices().appId,
    rtmUid: userUuid,
    rtmToken,
    platform: 'web',
    sdkDomain: hosts.developmentRestDomain,
    createMediaService: noMedia,
  });
  await manager.login(userUuid);
  return manager;
}

async function enter(userUuid: string, userRole: EduRoleType) {
  const manager = await login(userUuid);
  const room = manager.createClassroom(ROOM);
  await room.join({ userRole, userName: userUuid, userUuid, roomUuid: ROOM.roomUuid });
  const leave = async () => {
    await manager.logout();
    await room.leave();
  };
  return { manager, room, leave, names: () => room.getFullUserList().map((user) => user.userUuid) };
}

const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 10_000, interval: 20 });

test('two people see who comes, what is sent and who goes, over a lost connection too', async () => {
  const tom = await enter('tom1', 'host');
  const amy = await enter('amy2', 'audience');
  await soon(() => expect(tom.names()).toEqual(['tom1', 'amy2']));

  const heard: string[] = [];
  amy.manager.on('user-chat-message', ({ message }) => heard.push(message.message));
  // What goes past the service could name anybody as its author.
  const forged = { cmd: 1, version: 1, data: { fromUser: { userUuid: 'eve' }, message: 'forged' } };
  await tom.manager.rtmWrapper!.sendPeerMessage('amy2', { text: JSON.stringify(forged) }, {});
  await tom.room.userService!.sendUserChatMessage('camera, please', { userUuid: 'amy2' });
  await soon(() => expect(heard).toEqual(['camera, please']));

  const states: string[] = [];
  amy.manager.on('ConnectionStateChanged', ({ newState }) => states.push(newState));
  await ask('/test/drop', { service: 'rtm', room: ROOM.roomUuid, user: 'amy2', hold: 300 });
  const { streamUuid } = tom.room.data!.streamMap.main!;
  const sources = { videoSourceType: 1, audioSourceType: 1 } as const;
  const stream = { streamUuid, streamName: 'camera', hasAudio: true, hasVideo: true, ...sources };
  await tom.room.userService!.publishStream(stream);
  const seen = () => amy.room.getFullStreamList().find((s) => s.streamUuid === streamUuid);
  await soon(() => expect(seen()).toMatchObject({ hasVideo: true, userInfo: { userUuid: 'tom1' } }));
  expect(states).toEqual(['RECONNECTING', 'CONNECTED']);

  await amy.leave();
  await soon(() => expect(tom.names()).toEqual(['tom1']));
  await tom.leave();
});

test('the entry brings the token that later requests carry', async () => {
  const sent = vi.spyOn(globalThis, 'fetch');
  const amy = await enter('amy2', 'audience');
  const headersOf = (part: string) =>
    sent.mock.calls.find(([url]) => (url as string).includes(part))?.[1]?.headers as Record<string, string>;
  expect(headersOf('/entry')).toMatchObject({ 'x-orvana-uid': 'amy2' });
  expect(headersOf('/entry')).not.toHaveProperty('token');
  expect(headersOf('/snapshot').token).toBe(amy.room.userToken);
  expect(sent.mock.calls[0]![0]).toContain('/edu/v2/users/amy2/token');
  sent.mockRestore();
  await amy.leave();
});

test('messaging is entered with the token that the login brings', async () => {
  const body = { code: 0, data: { rtmToken: 'of somebody else' } };
  await ask('/test/answer', { match: 'POST /cn/scene/', body, times: 1 });
  await expect(login('amy2')).rejects.toThrow('refused the login');
});

test('whoever was removed while the connection was away hears of it on the return', async () => {
  // With time to come back in: nobody can remove a user who counts as gone.
  const patient = await startServices();
  globalThis.LOCAL_SERVICES = { port: patient.host.settings.port };
  const tom = await new Person(patient, 'tom', ROOM.roomUuid, Role.teacher).join();
  const amy = await enter('amy2', 'audience');
  const removals: unknown[] = [];
  amy.room.on('local-user-removed', ({ type }) => removals.push(type));
  await ask('/test/drop', { service: 'rtm', room: ROOM.roomUuid, user: 'amy2', hold: 300 });
  await tom.edu('POST', 'users/amy2/exit', { dirty: { state: 0, duration: 0 } });
  await soon(() => expect(removals).toEqual([2]));
  await amy.leave();
  await patient.close();
  globalThis.LOCAL_SERVICES = { port: services.host.settings.port };
});

test('a classroom that is left while its channel is being joined stays left', async () => {
  const manager = await login('amy2');
  const room = manager.createClassroom(ROOM);
  const wrapper = manager.rtmWrapper!;
  const join = wrapper.join.bind(wrapper);
  vi.spyOn(wrapper, 'join').mockImplementation(async (...channel) => {
    await room.leave();
    await join(...channel);
  });
  const joining = room.join({ userRole: 'audience', userName: 'amy', userUuid: 'amy2', ...ROOM });
  await expect(joining).rejects.toThrow('the classroom was left');
  const state = `/test/state?room=${encodeURIComponent(ROOM.roomUuid)}`;
  await soon(async () => expect(await ask(state)).toMatchObject({ rtm: { members: [] } }));
  await manager.logout();
});

test('a messaging logout that fails is told, and the session is over all the same', async () => {
  const manager = await login('amy2');
  const { sessionId, rtmWrapper } = manager;
  const client = rtmWrapper!.client!;
  const logout = vi.spyOn(client, 'logout').mockRejectedValueOnce(new Error('refused'));
  await expect(manager.logout()).rejects.toThrow('refused');
  expect(manager.rtmWrapper).toBeUndefined();
  expect(manager.sessionId).not.toBe(sessionId);
  await manager.logout();
  logout.mockRestore();
  await client.logout();
});

test("a wrapper's `init` notes its channel without joining it, and a failed one leaves nothing", async () => {
  const { rtmToken: token } = await ask<{ rtmToken: string }>('/edu/v2/users/ben2/token');
  const options = { appId: localServices().appId, uploadLog: false, uid: 'ben2', channelName: 'hall' };
  const wrapper = new RtmWrapper();
  await expect(wrapper.init({ ...options, token: 'made.up' })).rejects.toThrow('refused the login');
  expect([wrapper.client, wrapper.channels.size]).toEqual([undefined, 0]);
  await wrapper.init({ ...options, token });
  expect([...wrapper.channels]).toEqual([['hall', undefined]]);
  await wrapper.destroyRtm();
  expect(wrapper.channels.size).toBe(0);
});

test('fifty classes leave nothing behind', async () => {
  const timers = () => process.getActiveResourcesInfo().filter((name) => name === 'Timeout').length;
  const before = timers();
  for (let i = 0; i < 50; i++) await (await enter('amy2', 'audience')).leave();
  await soon(() => expect(timers()).toBeLessThanOrEqual(before));
  expect(await ask('/test/state')).toMatchObject({ rtm: { sockets: 0, timers: 0 } });
});
