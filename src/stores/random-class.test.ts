import { afterEach, expect, test, vi } from 'vitest';
import { type Attendant, backToReality, seedsWith, SimulatedClass } from './testing/simulated/class';
import { pass } from './testing/simulated/clock';

afterEach(backToReality);

/** What somebody sees and hears of the class, and which devices of his are on. */
const viewOf = ({ member }: Attendant) => {
  const { scene, small, room, media } = member!;
  return {
    people: scene.userList.map(({ userName }) => userName),
    streams: scene.streamList
      .map(
        ({ userInfo, hasVideo, hasAudio }) => `${userInfo.userName} ${Number(hasVideo)} ${Number(hasAudio)}`,
      )
      .toSorted(),
    devices: [media.camera, media.microphone].map(Number),
    hands: small.applyCoVideoUserList.map(({ userUuid }) => userUuid).toSorted(),
    podium: small.acceptedUserList.map(({ userUuid }) => userUuid).toSorted(),
    stars: room.studentsReward,
    canChat: scene.canChatting,
    // What failed may be sent again.
    chat: room.chatMessageList.filter(({ delivery }) => delivery !== 'failed').map(({ content }) => content),
    isReconnecting: room.isReconnecting,
  };
};

/** The same as the services have it. */
function truthFor({ uuid }: Attendant, { room }: SimulatedClass): ReturnType<typeof viewOf> {
  const live = [...room.members.values()].flatMap(({ userName, userUuid, streams }) =>
    [...streams.values()].flatMap(({ state, videoState, audioState }) =>
      state ? [{ userName, userUuid, devices: [videoState, audioState] }] : [],
    ),
  );
  return {
    // In their order, which the raised hands share.
    people: room.snapshot().snapshot.users.flatMap(({ state, userName }) => (state ? [userName] : [])),
    streams: live.map(({ userName, devices }) => `${userName} ${devices.join(' ')}`).toSorted(),
    devices: live.find(({ userUuid }) => userUuid === uuid)?.devices ?? [0, 0],
    hands: room.raisedHands.toSorted(),
    podium: room.podium.toSorted(),
    stars: Object.fromEntries(room.students),
    canChat: !room.state.muteChat.audience,
    chat: room.chat.map(({ data }) => data.message),
    isReconnecting: false,
  };
}

/** What shows only in a long class: it must all be within bounds. */
function burdenOf({ line, member, uuid }: Attendant, { room }: SimulatedClass) {
  const said = room.chat.filter(({ data }) => data.fromUser.userUuid !== uuid).length;
  const times = line!.asked.flatMap(({ at, path }) => (/snapshot|sequences|messages/.test(path) ? [at] : []));
  const perSecond = times.map((from) => times.filter((at) => at >= from && at < from + 1000).length);
  return {
    /** Lines that were announced twice, or questions about the room in one second beyond a few. */
    doubles: Math.max(0, member!.room.unreadMessageCount - said),
    haste: Math.max(0, ...perSecond) > 7,
    waiting: line!.asked.filter(({ at, end }) => !end && Date.now() - at > 11_000),
  };
}

const SEEDS = seedsWith([5005, 'a chat line for which a snapshot stood in']);

test.each(SEEDS)('seed %i (%s): all are in the same class in the end', async (seed) => {
  const lesson = new SimulatedClass(seed);
  await lesson.run();

  const { present } = lesson;
  const named = <T>(look: (person: Attendant, lesson: SimulatedClass) => T) =>
    Object.fromEntries(present.map((person) => [person.name, look(person, lesson)]));
  expect(named(viewOf)).toEqual(named(truthFor));
  expect(named(burdenOf)).toEqual(named(() => ({ doubles: 0, haste: false, waiting: [] })));
  await Promise.all([lesson.end(), pass(60_000)]);
  expect(vi.getTimerCount()).toBe(0);
});
