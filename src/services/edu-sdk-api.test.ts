import { afterEach, expect, test, vi } from 'vitest';
import { EduLogger } from '../session-core';
import { EduSDKApi } from './edu-sdk-api';

EduLogger.setLogLevel('None');
afterEach(() => vi.unstubAllGlobals());

const api = new EduSDKApi({ appId: 'app', sdkDomain: 'http://h/cn', rtmToken: 't', rtmUid: 'u' });
const roomUuid = 'a/b?c#d%';
const ROOM = 'http://h/cn/edu/apps/app/v2/rooms/a%2Fb%3Fc%23d%25';

const seen = (): [string, string, unknown][] => {
  const requests: [string, string, unknown][] = [];
  vi.stubGlobal('fetch', (url: string, { method, body }: { method: string; body?: string }) => {
    requests.push([method, url, body && JSON.parse(body)]);
    return Promise.resolve(Response.json({ code: 0, data: {} }));
  });
  return requests;
};

test.each<[string, () => Promise<unknown>, [string, string, unknown]]>([
  [
    'the first page of the history',
    () => api.getHistoryChatMessage({ roomUuid, userUuid: 'u', data: { sort: 0 } }),
    ['GET', `${ROOM}/chat/messages?sort=0`, undefined],
  ],
  [
    'the next page',
    () => api.getHistoryChatMessage({ roomUuid, userUuid: 'u', data: { nextId: 5, sort: 0 } }),
    ['GET', `${ROOM}/chat/messages?nextId=5&sort=0`, undefined],
  ],
  [
    'leaving the podium: no body at all',
    () => api.revokeCoVideo({ roomUuid }),
    ['DELETE', `${ROOM}/processes/handsUp/acceptance`, undefined],
  ],
  [
    'a recording without a page of its own',
    () => api.updateRecordingState({ roomUuid, state: 1 }),
    ['PUT', `${ROOM}/records/states/1`, { mode: 'web', webRecordConfig: {}, backupCount: 0 }],
  ],
  [
    'an app with a dot in its name',
    () => api.deleteExtAppProperties(roomUuid, 'io.timer', ['a'], {}),
    ['DELETE', `${ROOM}/extApps/io_002etimer/properties`, { properties: ['a'], cause: {} }],
  ],
])('%s', async (_name, call, request) => {
  const requests = seen();
  await call();
  expect(requests).toEqual([request]);
});

test('an id that means a folder to address parsers is refused before anything is sent', async () => {
  const requests = seen();
  await expect(api.kickOutOnce({ roomUuid, toUserUuid: '..' })).rejects.toThrow('".." is no valid id');
  expect(requests).toEqual([]);
});
