import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EduLogger } from '../logging/logger';
import { scriptFetch } from '../testing/scripted-fetch';
import { EduApiService } from './scene-api';

let api: EduApiService;
beforeEach(() => {
  EduLogger.setLogLevel('None');
  api = new EduApiService({ appId: 'app', sdkDomain: '', rtmToken: 'm', rtmUid: 'amy2' });
});
afterEach(() => vi.unstubAllGlobals());

test('users are read page by page; of a user listed twice the later record counts', async () => {
  const user = (userName: string, ...streams: string[]) => ({
    userUuid: 'amy2',
    userName,
    streams: streams.map((streamUuid) => ({ streamUuid })),
  });
  const sent = scriptFetch(
    { code: 0, data: { ts: 7, nextId: 'p/2', list: [user('amy', '1'), { userUuid: 'ben2' }] } },
    { code: 0, data: { ts: 0, list: [user('anne', '1', '2')] } },
  );
  const { users, streams } = await api.fetchAllOfflineUsersStream();
  expect(users.map(({ userUuid, userName }) => [userUuid, userName])).toEqual([
    ['amy2', 'anne'],
    ['ben2', undefined],
  ]);
  expect(streams.map(({ streamUuid, userInfo }) => [streamUuid, userInfo.userName])).toEqual([
    ['1', 'anne'],
    ['2', 'anne'],
  ]);
  expect(sent.map(({ url }) => url.split('?')[1])).toEqual([
    'count=1000&includeOffline=1',
    'count=1000&updateTimeOffset=7&includeOffline=1&nextId=p%2F2',
  ]);
  expect(api.latestTime).toBe(7);
});

test('a page that fails loses the list, not the place', async () => {
  scriptFetch({ code: 0, data: { ts: 7, nextId: '2', list: [] } }, { code: 5, msg: 'no' });
  await expect(api.syncUserList('math4')).rejects.toMatchObject({ message: 'no' });
  expect(api.lastUserListTime).toBe(0);
});

test('a snapshot without anything in it is an empty room', async () => {
  scriptFetch({ code: 0, data: {} });
  expect(await api.syncSnapShot('math4')).toEqual({ seq: 0, users: [] });
});
