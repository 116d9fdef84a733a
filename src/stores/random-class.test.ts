import { afterEach, expect, test, vi } from 'vitest';
import { RoomCommand } from '../wire/room';
import { type Attendant, backToReality, SimulatedClass } from './testing/simulated/class';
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

/** A seed that failed once is kept here, with what it showed. */
const KNOWN: [seed: number, lesson: string][] = [[5005, 'a chat line for which a snapshot stood in']];
/** The same in each run; SEED begins them elsewhere, and COUNT runs as many as one likes. */
const first = Number(process.env.SEED ?? 100);
const count = Number(process.env.COUNT ?? 5);
const others = Array.from({ length: count }, (_, i): [number, string] => [first + i, 'any']);

test.each([...KNOWN, ...others])('seed %i (%s): all are in the same class in the end', async (seed) => {
  const lesson = new SimulatedClass(seed);
  for (const person of lesson.people) void person.open();
  await pass(3000);
  for (let i = 0; i < 40; i++) {
    lesson.step();
    await pass(lesson.random() ** 3 * 20_000);
  }
  lesson.mend();
  await pass(60_000);
  // A message that is lost last leaves no gap to notice.
  lesson.room.announce(RoomCommand.custom, {});
  await pass(5000);

  const { present } = lesson;
  const named = <T>(look: (person: Attendant, lesson: SimulatedClass) => T) =>
    Object.fromEntries(present.map((person) => [person.name, look(person, lesson)]));
  expect(named(viewOf)).toEqual(named(truthFor));
  expect(named(burdenOf)).toEqual(named(() => ({ doubles: 0, haste: false, waiting: [] })));
  await Promise.all([lesson.end(), pass(60_000)]);
  expect(vi.getTimerCount()).toBe(0);
});
