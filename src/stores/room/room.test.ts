/*
 * Runs the room, chat, podium and logging behaviour of whole members against local services that
 * are started once for all the tests here. A test lets one or two members join, acts through one
 * of them and looks at what the other's stores, media and notices show. What passes between
 * members arrives in its own time, so such expectations are polled, while a member's own state is
 * read at once. `control` changes how the service behaves. As the tests share that one service,
 * changes to it are undone after each test, and members leave at the end.
 */
import { inspect } from 'node:util';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { Running } from '../../../local-services/main';
import { startServices } from '../../../local-services/testing/services';
import { BizLogger } from '../../services/biz-logger';
import { eduSDKApi } from '../../services/edu-sdk-api';
import { EduLogger } from '../../session-core';
import { MediaEncryptionMode } from '../../session-core/enums';
import { Role } from '../../wire/rest';
import { Member } from '../testing/member';
import { ChatList } from './chat-list';

/**
 * Ms. `waitFor` repeats a failing callback every 10 ms and goes on as soon as it passes, so the
 * long timeout costs time only when a test is about to fail.
 */
const PATIENCE = { timeout: 15_000, interval: 10 };

let services: Running;
beforeAll(async () => {
  services = await startServices({ GRACE_SECONDS: '0' });
  globalThis.LOCAL_SERVICES = { port: services.host.settings.port };
});
afterAll(() => services.close());
beforeEach(() => {
  EduLogger.setLogLevel('None');
  BizLogger.setLogLevel(false);
});
afterEach(async () => {
  vi.restoreAllMocks();
  await control('reset', {});
});

/**
 * Reads `services` at the call, so it works only after `beforeAll`. `fetch` resolves for an error
 * status too: a refused command shows only in the expectations that depend on it.
 */
const control = (what: string, body: object) =>
  fetch(`${services.address}/test/${what}`, { method: 'POST', body: JSON.stringify(body) });

test('a second login takes the class over: the first page ends with a word', async () => {
  const first = await Member.inClass('tom', { role: Role.teacher });
  const second = await Member.inClass('tom', { role: Role.teacher });
  // The whole list is compared: the notice comes first, then the end, and nothing else. The first
  // page has ended by itself after that, which is why only the second is destroyed below.
  await vi.waitFor(() => expect(first.told).toEqual(['toast.classroom_remote_join', 'kick-end']), PATIENCE);
  expect(first.media).toMatchObject({ camera: false, channel: undefined });
  expect(second.told).toEqual([]);
  expect(second.room.joined).toBe(true);
  await second.store.destroy();
});

test('whoever is thrown out learns why, also when the way out fails', async () => {
  const { room, store, told } = Member.offline('amy');
  vi.spyOn(room, 'leave').mockRejectedValue(new Error('no line'));
  // Something must be open beforehand, or the empty queue at the end would prove nothing.
  store.uiStore.addDialog(() => null);
  await room.followConnection({ newState: 'ABORTED', reason: 'REMOTE_LOGIN' });
  expect(told).toEqual(['toast.classroom_remote_join', 'kick-end']);
  // No list or question of the class stays below the last dialog.
  expect(store.uiStore.dialogQueue).toEqual([]);
});

test('a media service that fails to reset keeps nobody in the class', async () => {
  const { room, scene, media } = await Member.inClass('tom', { role: Role.teacher });
  room.addChatMessage({ id: 'tom1', ts: 0, text: 'bye' });
  room.incrementUnreadMessageCount();
  // Throws for one call only; a later reset reaches the real method again. The unread count and
  // the message set above give the leave something to clear.
  vi.spyOn(media, 'reset').mockImplementationOnce(() => {
    throw new Error('the engine is gone');
  });
  await room.leave();
  expect(room).toMatchObject({ joined: false, time: 0, unreadMessageCount: 0, chatMessageList: [] });
  expect([room.classroomSchedule, scene.userList]).toEqual([undefined, []]);
});

test.each([0, 1] as const)('the history stands in the order of sending, asked with sort %i', async (sort) => {
  const { room, store } = await Member.inClass('amy');
  // Sent one by one: the service has each message before the next, so the expected order is
  // certain. The list already holds all three when the history is asked for, so they must be
  // neither doubled nor reversed by it.
  for (const text of ['one', 'two', 'three']) await room.sendMessage(text);
  await room.getHistoryChatMessage({ sort });
  expect(room.chatMessageList.map(({ content }) => content)).toEqual(['one', 'two', 'three']);
  await store.destroy();
});

const linesOf = ({ room }: Member) =>
  room.chatMessageList.map(({ content, delivery }) => (delivery ? `${content} (${delivery})` : content));

test('what somebody writes stands at once, and is heard once, however often it is sent again', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const amy = await Member.inClass('amy');
  // The delay keeps the first message under way long enough to be seen as "sending". `saying` is
  // therefore not awaited until the list has been read.
  await control('answer', { match: 'POST /cn/edu/', delay: 200 });
  const saying = amy.act(() => amy.room.say('one'));
  expect(linesOf(amy)).toEqual(['one (sending)']);
  await saying;

  await control('answer', { match: 'POST /cn/edu/', status: 502, body: 'Bad gateway' });
  await amy.act(() => amy.room.say('two'));
  expect(linesOf(amy)).toEqual(['one', 'two (failed)']);
  expect(amy.told).toEqual(['toast.failed_to_send_chat']);
  // The service had it all the same: only its answer was lost.
  const { messageId = '' } = amy.room.chatMessageList[1]!;
  const { roomUuid, userUuid } = amy.store.roomInfo;
  // Goes past the room store with the same `messageId`, so the service holds the message while the
  // store has counted it as failed. Sending it again under that id must then leave one line in
  // both lists, not two.
  await amy.act(() =>
    eduSDKApi.sendChat({ roomUuid, userUuid, data: { message: 'two', type: 1, messageId } }),
  );
  await amy.act(() => amy.room.sayAgain(messageId));
  await amy.act(() => amy.room.say('three'));
  expect(linesOf(amy)).toEqual(['one', 'two', 'three']);
  await vi.waitFor(() => expect(linesOf(tom)).toEqual(['one', 'two', 'three']), PATIENCE);
  await Promise.all([tom, amy].map(({ store }) => store.destroy()));
});

test('whose message the service refuses reads why', async () => {
  // A room of its own, so that the mute doesn't touch the one the other tests join.
  const tom = await Member.inClass('tom', { role: Role.teacher, room: 'muted4' });
  const amy = await Member.inClass('amy', { room: 'muted4' });
  await tom.act(() => tom.scene.muteChat());
  await amy.act(() => amy.room.say('one'));
  expect(linesOf(amy)).toEqual(['one (failed)']);
  expect(amy.told).toContain('error.not_allowed');
  await Promise.all([tom, amy].map(({ store }) => store.destroy()));
});

test('the chat stands in the order of the service, whichever message is known here first', () => {
  const list = new ChatList();
  const said = (text: string, ts: number) => ({ id: 'x', ts, text, messageId: text });
  // The page's own time, 7, is far from the service's. Once settled with `arrivedAt` 1002, the
  // message belongs between 1001 and 1003; sorted by `ts` it would stand first.
  const own = { ...said('own', 7), sender: true };
  list.add({ ...own, delivery: 'sending' });
  list.take(said('earlier', 1000));
  list.settle('own', { ...own, arrivedAt: 1002 });
  list.take(said('just before', 1001));
  list.take(said('later', 1003));
  expect(list.shown.map(({ content }) => content)).toEqual(['earlier', 'just before', 'own', 'later']);
});

test('a student taken onto the podium while still joining is seen', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const amy = await Member.named('amy');
  // Set before the join, hence `named` and not `inClass`. It holds the media join until amy's own
  // scene shows her stream as begun, so the podium comes first and the devices have to catch up.
  amy.media.hold = async (operation) => {
    if (operation !== 'join') return;
    await tom.act(() => tom.small.teacherAcceptHandsUp(amy.uuid));
    const published = () => amy.scene.roomManager?.getLocalStreamData()?.state;
    await vi.waitFor(() => expect(published()).toBe(1), PATIENCE);
  };
  await amy.join();
  expect(amy.media).toMatchObject({ camera: true, microphone: true });
  await Promise.all([tom, amy].map(({ store }) => store.destroy()));
});

test('the class goes on for a student who has not yet let the browser use the camera', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const amy = await Member.inClass('amy');
  // A promise's executor runs at once, so `answer` is the real resolver before anything can call
  // it. Only `openCamera` waits for it; the other operations pass.
  let answer = (): void => {};
  const answered = new Promise<void>((resolve) => (answer = resolve));
  amy.media.hold = (operation) => (operation === 'openCamera' ? answered : undefined);
  await tom.act(() => tom.small.teacherAcceptHandsUp(amy.uuid));
  await vi.waitFor(() => expect(amy.media).toMatchObject({ camera: false, microphone: true }), PATIENCE);
  await tom.act(() => tom.scene.muteAudio(amy.uuid));
  await vi.waitFor(() => expect(amy.media.microphone).toBe(false), PATIENCE);
  await tom.act(() => tom.small.sendReward(amy.uuid));
  await vi.waitFor(() => expect(amy.room.getRewardByUid(amy.uuid)).toBe(1), PATIENCE);
  await tom.act(() => tom.room.kickOutOnce(amy.uuid, tom.store.roomInfo.roomUuid));
  await vi.waitFor(() => expect(amy.told.at(-1)).toBe('kicked-end'), PATIENCE);
  answer();
  await vi.waitFor(() => expect(amy.media).toMatchObject({ camera: false, channel: undefined }), PATIENCE);
  await tom.store.destroy();
});

test('whoever is removed has no pen when he comes back', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const amy = await Member.inClass('amy');
  const { boardStore } = tom.store;
  // The grant is inside the polled callback: it is asked for again until the board lists her.
  await vi.waitFor(async () => {
    await boardStore.grantUserPermission(amy.uuid);
    expect(boardStore.grantUsers).toEqual([amy.uuid]);
  }, PATIENCE);
  await tom.act(() => tom.room.kickOutOnce(amy.uuid, tom.store.roomInfo.roomUuid));
  await vi.waitFor(() => expect(boardStore.grantUsers).toEqual([]), PATIENCE);
  // The next test has the same board.
  await boardStore.room!.untilAnswered();
  await Promise.all([tom, amy].map(({ store }) => store.destroy()));
});

test('a camera that the user allows only after he has left the podium does not stay on', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const amy = await Member.inClass('amy');
  let allow = (): void => {};
  const allowed = new Promise<void>((resolve) => (allow = resolve));
  amy.media.hold = (operation) => (operation === 'openCamera' ? allowed : undefined);
  await tom.act(() => tom.small.teacherAcceptHandsUp(amy.uuid));
  // Without this wait the podium could be taken away before the camera was asked for, and there
  // would be no late answer to test.
  await vi.waitFor(() => expect(amy.media.calls).toContain('openCamera'), PATIENCE);
  await tom.act(() => tom.scene.revokeCoVideo(amy.uuid));
  // Nothing waits for the answer.
  await vi.waitFor(() => expect(amy.media.calls).toContain('closeCamera'), PATIENCE);
  allow();
  await allowed;
  expect(amy.media.camera).toBe(false);
  await Promise.all([tom, amy].map(({ store }) => store.destroy()));
});

test("whoever came before the teacher stays as long as the teacher's schedule says", async () => {
  await control('config', { closeDelaySeconds: 1 });
  // Her own schedule would close the room after 3 + 1 = 4 seconds; the wait below lasts 4.5. She
  // comes first, so she starts with that schedule and has to take over the teacher's.
  const amy = await Member.inClass('amy', { duration: 3 });
  const tom = await Member.inClass('tom', { role: Role.teacher, duration: 1800 });
  await vi.waitFor(() => expect(amy.room.classroomSchedule).toEqual(tom.room.classroomSchedule), PATIENCE);
  // By now the own schedule would have closed the room.
  await new Promise((resolve) => setTimeout(resolve, 4500));
  await tom.act(() => tom.scene.stopClass());
  await vi.waitFor(() => expect(amy.told).toEqual(['toast.class_is_end']), PATIENCE);
  expect(amy.room.joined).toBe(true);
  await Promise.all([tom, amy].map(({ store }) => store.destroy()));
  await control('config', { closeDelaySeconds: 600 });
});

test('the teacher reads who has left the podium by loading the page again', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const first = await Member.inClass('amy');
  await tom.act(() => tom.small.teacherAcceptHandsUp(first.uuid));
  const again = await Member.inClass('amy');
  await vi.waitFor(() => expect(tom.told).toEqual(['co_video.student_left_stage']), PATIENCE);
  expect(tom.store.uiStore.toast$.value.props).toEqual({ reason: 'amy' });
  await Promise.all([tom, first, again].map(({ store }) => store.destroy()));
});

test("the class clock is the service's, not the page's", async () => {
  const offset = 90_000;
  await control('clock', { offset });
  // The notice comes at five minutes; the check-in has three seconds until then.
  const startTime = Date.now() + offset + 303_000;
  // By the service's clock the class begins in 303 seconds, so the notice at 300 is due after
  // three. By the page's clock it would be 393 seconds, and the notice would come after 93, long
  // past `PATIENCE`.
  const tom = await Member.inClass('tom', { role: Role.teacher, startTime });
  expect(tom.room.liveClassStatus.classState).toBe('pre-class');
  await vi.waitFor(() => expect(tom.told).toEqual(['toast.time_interval_between_start']), PATIENCE);
  await tom.store.destroy();
  await control('clock', { offset: 0 });
});

test.each([
  [30429460, 'error.apply_co_video_limit', { reason: '' }],
  [
    20400000,
    'error.unknown',
    { reason: { errCode: '20400000', message: 'no' }, errCode: '20400000', message: 'no' },
  ],
])('a hand refused with %i says why', async (code, eventName, props) => {
  const amy = await Member.inClass('amy');
  // The refusal is in the body's `code`. A known code gets its own text; an unknown one falls back
  // to `error.unknown`, with code and message passed along.
  await control('answer', { match: 'POST /cn/edu/', body: { code, msg: 'no', ts: 0, data: {} } });
  await expect(amy.act(() => amy.small.studentHandsUp('tom1'))).rejects.toThrow('no');
  expect(amy.store.uiStore.toast$.value).toEqual({ eventName, props });
  await amy.store.destroy();
});

test('no token and no key reaches a log line', async () => {
  EduLogger.setLogLevel('Debug');
  BizLogger.setLogLevel(true);
  const lines: string[] = [];
  // By default `inspect` cuts nested objects off after a few levels, and a key deeper down would
  // escape the search. The spies also keep the output off the real console.
  for (const level of ['log', 'info', 'warn', 'error', 'debug'] as const)
    vi.spyOn(console, level).mockImplementation((...args) => void lines.push(inspect(args, { depth: 20 })));
  const oss = { region: '', bucketName: '', folder: '', endpoint: '' };
  // The three keys share the ending `-secret`, so one search finds them all. They do pass the
  // logger: the root store logs its config when it is built.
  const tom = await Member.named('tom', {
    role: Role.teacher,
    config: {
      oss: { ...oss, accessKey: 'acc3ss-secret', secretKey: 's3cret-secret' },
      mediaOptions: { encryptionConfig: { mode: MediaEncryptionMode.AES_128_GCM, key: 'k3y-secret' } },
    },
  });
  // Taken before the end, since the release may replace `roomInfo` with an empty one.
  const { rtmToken } = tom.store.roomInfo;
  await tom.join();
  await tom.store.destroy();
  // Without enough lines the searches below would pass for lack of anything to search.
  expect(lines.length).toBeGreaterThan(50);
  expect(lines.filter((line) => line.includes('-secret') || line.includes(rtmToken))).toEqual([]);
  // Every token is a record in base64, and they all begin like this.
  expect(lines.filter((line) => /eyJ\w{20}/.test(line))).toEqual([]);
});
