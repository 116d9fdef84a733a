import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EduLogger } from '../logging/logger';
import { scriptFetch } from '../testing/scripted-fetch';
import { ScriptedRoom } from '../testing/scripted-room';
import type { EduClassroomManager } from './classroom-manager';
import { applyEntry } from './commands';
import { EduApiService } from './scene-api';
import { EduUserService } from './user-service';

let room: ScriptedRoom;
let amy: EduUserService;
beforeEach(async () => {
  EduLogger.setLogLevel('None');
  room = new ScriptedRoom();
  await room.join(10);
  const apiService = new EduApiService({ appId: 'app', sdkDomain: '', rtmToken: 'm', rtmUid: 'amy2' });
  const manager = { roomUuid: 'math4', apiService, data: room.data };
  amy = new EduUserService(manager as unknown as EduClassroomManager);
});
afterEach(() => vi.unstubAllGlobals());

const granted = (streamUuid: string, ts: number) => ({ code: 0, ts, data: { streamUuid, rtcToken: 'new' } });
const camera = {
  streamUuid: '100002',
  streamName: 'camera',
  hasVideo: true,
  hasAudio: false,
  videoSourceType: 1,
  audioSourceType: 1,
} as const;
const ownPath = (stream: string) => `/scene/apps/app/v1/rooms/math4/users/amy2/streams/${stream}`;

test('a published stream is there at once, with the token for the media channel', async () => {
  const sent = scriptFetch(granted('100777', 5));
  expect(await amy.publishStream(camera)).toEqual({ streamUuid: '100777', rtcToken: 'new' });
  expect(sent[0]).toMatchObject({
    method: 'PUT',
    url: ownPath('100002'),
    body: { videoState: 1, audioState: 0 },
  });
  expect(amy.localStream).toMatchObject({
    state: 1,
    token: 'new',
    stream: { ...camera, userInfo: { userUuid: 'amy2' } },
  });
});

test('what a message said stands when the reply to an older request comes late', async () => {
  scriptFetch(granted('100002', 5));
  const publishing = amy.publishStream(camera);
  const muted = { ...camera, videoState: 0, audioState: 0, state: 1, updateTime: 6 };
  applyEntry(room.data, { seqId: 11, cmd: 40, data: { ...muted, fromUser: { userUuid: 'amy2' } } });
  await publishing;
  expect(amy.localStream).toMatchObject({ token: 'new', stream: { hasVideo: false, hasAudio: false } });
});

test('a refused request changes nothing here', async () => {
  scriptFetch({ code: 20403000, msg: 'not allowed' });
  room.events.length = 0;
  await expect(amy.publishStream(camera)).rejects.toMatchObject({ message: 'not allowed' });
  await expect(amy.unpublishStream(camera)).rejects.toMatchObject({ message: 'not allowed' });
  expect(room.events).toEqual([]);
});

test('a screen gets its uuid from the service and keeps it for the next time', async () => {
  const sent = scriptFetch(granted('100008', 5));
  await amy.startShareScreen();
  expect(amy.screenStream).toMatchObject({ state: 1, token: 'new', stream: { streamUuid: '100008' } });
  await amy.stopShareScreen();
  expect(amy.screenStream?.state).toBe(0);
  await amy.startShareScreen();
  const name = { streamName: 'amy的屏幕共享' };
  expect(sent).toMatchObject([
    { method: 'PUT', url: ownPath('0'), body: { ...name, videoSourceType: 2, videoState: 1, audioState: 1 } },
    { method: 'DELETE', url: ownPath('100008') },
    { method: 'PUT', url: ownPath('100008'), body: { ...name, videoState: 1, audioState: 1 } },
  ]);
  expect(room.data.streamList.map(({ stream }) => stream.streamUuid)).toEqual(['100002', '100008']);
});

const ben = { userUuid: 'ben2', userName: 'ben' };
test.each([
  [
    'one device alone',
    () => amy.updateMainStreamState({ videoState: false }),
    { streamName: '', videoState: 0, generateToken: false, switchNumber: 1 },
  ],
  [
    'somebody else',
    () => amy.remoteStopStudentMicrophone({ streamUuid: '1', userInfo: ben }),
    { audioState: 0, generateToken: false },
  ],
  ['the chat', () => amy.muteStudentChatByRoles(['audience']), { muteChat: { audience: 1 } }],
  [
    'an invitation',
    () => amy.sendCoVideoApply(ben),
    { message: '{"cmd":1,"data":{"userUuid":"ben2","userName":"ben","type":1}}', type: 1 },
  ],
])('a request about %s says exactly that', async (_what, send, body) => {
  const sent = scriptFetch({ code: 0, data: {} });
  await send();
  expect(sent.map((request) => request.body)).toEqual([body]);
});
