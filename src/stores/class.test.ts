/*
 * Plays one whole lesson against services started on this machine: four members join, chat, share
 * the podium, and leave or are removed. A step acts through one member's stores, then a condensed
 * view of the members still there has to settle on the same expected value. The steps build on one
 * another, so their order matters: a star given early still shows in the last views. What concerns
 * one person alone, such as his devices and what he was told, is checked beside the shared view.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Running } from '../../local-services/main';
import { startServices } from '../../local-services/testing/services';
import { BizLogger } from '../services/biz-logger';
import { eduSDKApi } from '../services/edu-sdk-api';
import { EduLogger } from '../session-core';
import { Role } from '../wire/rest';
import { Member } from './testing/member';

/**
 * Milliseconds: a change has up to 15 seconds to travel through the services to the other members,
 * and a look every 10 ms keeps the waiting short.
 */
const PATIENCE = { timeout: 15_000, interval: 10 };

let services: Running;
beforeAll(async () => {
  EduLogger.setLogLevel('None');
  BizLogger.setLogLevel(false);
  services = await startServices({ GRACE_SECONDS: '0' });
  // The port is read from the running host, so this has to follow the start.
  globalThis.LOCAL_SERVICES = { port: services.host.settings.port };
});
afterAll(() => services.close());

/** What one person sees of the class. */
const viewOf = ({ scene, small, room, raisedHands }: Member) => ({
  people: scene.userList.map(({ userName }) => userName).toSorted(),
  live: Object.fromEntries(
    scene.streamList
      .toSorted((a, b) => a.userInfo.userName.localeCompare(b.userInfo.userName))
      .map(({ userInfo, hasVideo, hasAudio }) => [userInfo.userName, [hasVideo, hasAudio].map(Boolean)]),
  ),
  raisedHands,
  podium: small.acceptedUserList.map(({ userName }) => userName),
  stars: scene.userList
    .filter(({ userUuid }) => room.getRewardByUid(userUuid))
    .map(({ userName }) => userName),
  canChat: scene.canChatting,
  phase: scene.classState,
});
/**
 * Derived from viewOf, so a field added there must also get its value in BEGINNING before this
 * compiles.
 */
type View = ReturnType<typeof viewOf>;

/**
 * Names are in sorted order because viewOf sorts them. The pairs under live are video, then audio;
 * only the teacher sends from the start.
 */
const BEGINNING: View = {
  people: ['amy', 'ben', 'cat', 'tom'],
  live: { tom: [true, true] },
  raisedHands: [],
  podium: [],
  stars: [],
  canChat: true,
  phase: 1,
};

/** Everybody sees the same class, sooner or later. */
async function see(members: Member[], change: Partial<View>): Promise<void> {
  // The merge is shallow: a change replaces a whole field. That is why the steps below name tom
  // again whenever they put amy under live.
  const expected = { ...BEGINNING, ...change };
  // A mismatch throws inside waitFor, which then tries again. Members are awaited one after
  // another, each with the full patience.
  for (const member of members) await vi.waitFor(() => expect(viewOf(member)).toEqual(expected), PATIENCE);
}

test('a teacher and three students have a class, and each sees the same one at every step', async () => {
  const tom = await Member.inClass('tom', { role: Role.teacher });
  const amy = await Member.inClass('amy');
  const ben = await Member.inClass('ben');
  const { roomUuid } = tom.store.roomInfo;
  // Ben writes before cat joins, so she can have the message only from the history.
  await ben.act(() => ben.room.sendMessage('good morning'));
  const cat = await Member.inClass('cat');
  const all = [tom, amy, ben, cat];
  await see(all, {});
  expect(tom.media).toMatchObject({ channel: roomUuid, camera: true, microphone: true });
  expect(amy.media).toMatchObject({ channel: roomUuid, camera: false, microphone: false });

  // Chat: live for who was there, from the history for who came later.
  const texts = (member: Member) =>
    member.room.chatMessageList.map(({ username, content }) => [username, content]);
  await vi.waitFor(() => expect(texts(amy)).toEqual([['ben', 'good morning']]), PATIENCE);
  await cat.act(() => cat.room.getHistoryChatMessage({ sort: 0 }));
  expect(texts(cat)).toEqual([['ben', 'good morning']]);

  await amy.act(() => amy.small.studentHandsUp(tom.uuid));
  // The next view leaves raisedHands out, so accepting the hand must also have lowered it.
  await see(all, { raisedHands: ['amy'] });
  expect(amy.small.handsUpState).toBe('actived');
  expect(tom.told).toEqual(['co_video.received_student_hands_up']);

  await tom.act(() => tom.small.teacherAcceptHandsUp(amy.uuid));
  const stage = { podium: ['amy'] };
  await see(all, { ...stage, live: { amy: [true, true], tom: [true, true] } });
  await vi.waitFor(() => expect(amy.media).toMatchObject({ camera: true, microphone: true }), PATIENCE);
  expect(amy.told).toEqual(['roster.open_student_co_video']);
  // In the order tom, amy, ben, cat: everybody has the one podium stream, and it is local for amy
  // alone.
  expect(all.map(({ small }) => small.studentStreams.map(({ account, local }) => [account, local]))).toEqual([
    [['amy', false]],
    [['amy', true]],
    [['amy', false]],
    [['amy', false]],
  ]);

  // The view awaited above already contains amy's stream, so the search finds it.
  const amyStream = tom.scene.streamList.find(({ userInfo }) => userInfo.userUuid === amy.uuid)!;
  await tom.scene.roomManager!.userService!.remoteStopStudentMicrophone(amyStream);
  const muted = { ...stage, live: { amy: [true, false], tom: [true, true] } };
  await see(all, muted);
  await vi.waitFor(() => expect(amy.media).toMatchObject({ camera: true, microphone: false }), PATIENCE);
  expect(amy.told.at(-1)).toBe('co_video.remote_close_microphone');

  // Who switches his own camera needs no word about it.
  const toldBefore = amy.told.length;
  await amy.act(() => amy.scene.muteLocalCamera());
  await see(all, { ...stage, live: { amy: [false, false], tom: [true, true] } });
  await amy.act(() => amy.scene.unmuteLocalCamera());
  // Only the camera comes back: the microphone that the teacher closed stays off.
  await see(all, muted);
  expect(amy.told).toHaveLength(toldBefore);

  await tom.act(() => tom.small.sendReward(amy.uuid));
  await see(all, { ...muted, stars: ['amy'] });

  await tom.act(() => tom.small.revokeCoVideo(amy.uuid));
  // Podium and live are not named, so both must be back at their beginning, with tom alone
  // sending. The star outlasts the podium.
  await see(all, { stars: ['amy'] });
  await vi.waitFor(() => expect(amy.media).toMatchObject({ camera: false, microphone: false }), PATIENCE);
  expect(amy.told.at(-1)).toBe('roster.close_student_co_video');

  await tom.act(() => eduSDKApi.muteChat({ roomUuid, muteChat: 1 }));
  await see(all, { stars: ['amy'], canChat: false });
  // The whole list is compared: cat was told nothing else until now.
  expect(cat.told).toEqual(['toast.chat_enable']);

  await tom.act(() => tom.room.kickOutOnce(ben.uuid, roomUuid));
  await vi.waitFor(
    () => expect(ben.told.slice(-2)).toEqual(['toast.kick_by_teacher', 'kicked-end']),
    PATIENCE,
  );
  expect(ben.media.channel).toBeUndefined();
  // Ben is out of the class, so his stores are no longer compared.
  const rest = [tom, amy, cat];
  const end = { people: ['amy', 'cat', 'tom'], stars: ['amy'], canChat: false };
  await see(rest, end);

  await cat.store.destroy();
  await see([tom, amy], { ...end, people: ['amy', 'tom'] });

  await tom.act(() => tom.room.endRoom());
  expect(tom.told.at(-1)).toBe('room-end-notice');
  // Phase goes from 1 to 2, and live is empty because the teacher's stream went with him.
  await see([amy], { ...end, people: ['amy'], live: {}, phase: 2 });
  expect(amy.told.at(-1)).toBe('toast.class_is_end');
  await amy.store.destroy();
});
