import { autorun } from 'mobx';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Attendant, backToReality, SimulatedClass } from './testing/simulated/class';
import { pass } from './testing/simulated/clock';
import { GOOD } from './testing/simulated/line';

let lesson: SimulatedClass;
beforeEach(() => void (lesson = new SimulatedClass(1)));
afterEach(async () => {
  await Promise.all([lesson.end(), pass(60_000)]);
  backToReality();
});

/** Why the dialog says that the class is over. */
const reasonOf = ({ member }: Attendant) => member!.store.uiStore.dialog$.value.props;

/** The first `times` requests that match meet this fate. */
const stage = (match: string, fate: 'fails' | 'hangs', times: number) => (request: string) =>
  request.includes(match) && times-- > 0 ? fate : undefined;

test.each([
  ['the check-in', 'PUT /cn/edu/apps/app/v2/rooms/math4/users/', 'fails'],
  ['the login', '/login', 'fails'],
  ['the entry', '/entry', 'fails'],
  ['the entry', '/entry', 'hangs'],
  ['the snapshot', '/snapshot', 'hangs'],
] as const)('%s (%s) that %s twice keeps nobody out', async (_what, match, fate) => {
  lesson.stage = stage(match, fate, 2);
  const [amy] = lesson.students;
  void amy!.open();
  await pass(30_000);
  const { room, scene } = amy!.member!;
  expect([room.joined, scene.userList.length, amy!.member!.told]).toEqual([true, 1, []]);
});

test('a line that is cut on the way in keeps nobody out either', async () => {
  for (const [i, student] of lesson.students.entries()) {
    void student.open();
    await pass(100 + 100 * i);
    student.line!.cut(12_000);
  }
  await pass(60_000);
  expect(lesson.students.map(({ member }) => [member!.room.joined, member!.told])).toEqual([
    [true, []],
    [true, []],
    [true, []],
  ]);
});

test.each([
  ['PUT /cn/edu/', 'fails'],
  ['/entry', 'hangs'],
] as const)(
  'whoever never gets an answer (%s) is told so in the end, and nothing stays open',
  async (match, fate) => {
    lesson.stage = stage(match, fate, Infinity);
    const [amy] = lesson.students;
    void amy!.open();
    await pass(40_000);
    expect(reasonOf(amy!)).toMatchObject({ error: { errCode: 'NO_ANSWER' } });
  },
);

test('a second cut while the first is being made up for: the status line says so, and nothing is told twice', async () => {
  const { teacher: tom, students } = lesson;
  const [amy] = students;
  lesson.stage = stage('/sequences', 'hangs', 1);
  void tom.open();
  void amy!.open();
  await pass(3000);
  tom.line!.cut(20_000);
  await pass(1000);
  void students[0]!.say();
  void students[0]!.do(({ small }) => small.studentHandsUp(tom.uuid));
  const { room, told } = tom.member!;
  const seen: boolean[] = [];
  for (let s = 0; s < 60; s++) {
    await pass(1000);
    seen.push(room.isReconnecting);
    if (s === 22) tom.line!.cut(20_000);
  }
  expect(seen.slice(seen.indexOf(true), seen.lastIndexOf(true) + 1)).not.toContain(false);
  expect(seen.at(-1)).toBe(false);
  expect([room.chatMessageList.length, room.unreadMessageCount, told]).toEqual([
    1,
    1,
    ['co_video.received_student_hands_up'],
  ]);
});

test.each<[string, (amy: Attendant) => unknown]>([
  ['cut', (amy) => amy.line!.cut(20_000)],
  ['missed message', (amy) => (amy.line!.fates = { ...GOOD, lost: 1 })],
])(
  'whose token has expired stays in the class until the next %s, and learns then why',
  async (_what, mishap) => {
    const { teacher: tom, students } = lesson;
    const amy = students[0]!;
    void tom.open();
    void amy.open(60);
    await pass(90_000);
    expect([amy.isIn, amy.member!.told]).toEqual([true, []]);
    mishap(amy);
    void tom.say();
    await pass(30_000);
    amy.line!.fates = GOOD;
    void tom.say();
    await pass(30_000);
    expect(reasonOf(amy)).toMatchObject({ error: { errCode: 'TOKEN_EXPIRED' } });
    expect(amy.member!.media.channel).toBeUndefined();
  },
);

test('whoever has slept past the end of the class reads that it is over', async () => {
  const amy = lesson.students[0]!;
  void amy.open();
  await pass(3000);
  const hour = 3_600_000;
  amy.line!.sleep(hour);
  await pass(hour - 1);
  // The steady clock of many computers has stood meanwhile.
  const now = performance.now.bind(performance);
  vi.spyOn(performance, 'now').mockImplementation(() => now() - hour);
  await pass(30_000);
  expect(amy.member!.told).toEqual(['room-end-notice']);
});

test('whoever is cut off again in the moment of his return comes back the next time', async () => {
  const { teacher: tom, students } = lesson;
  const amy = students[0]!;
  void tom.open();
  void amy.open();
  await pass(3000);
  const isThere = () => lesson.room.present().some(({ userUuid }) => userUuid === amy.uuid);
  amy.line!.cut(60_000);
  while (isThere()) await pass(1000);
  while (!isThere()) await pass(1);
  amy.line!.cut(60_000);
  await pass(80_000);
  void tom.say();
  await pass(5000);
  expect([isThere(), amy.member!.room.isReconnecting]).toEqual([true, false]);
  expect(amy.member!.room.chatMessageList).toHaveLength(1);
});

/** Nothing is captured really. */
async function shareScreen({ member }: Attendant): Promise<void> {
  const { media, scene } = member!;
  const prepareScreenShare = async () => void Object.assign(media, { screenRenderer: { stop() {} } });
  Object.assign(media, { prepareScreenShare, async startScreenShare() {}, async stopScreenShare() {} });
  await scene.startOrStopSharing();
}

test('a screen that is stopped on a dead line is over for its user at once, and for the others when they can hear of it', async () => {
  const { teacher: tom, students } = lesson;
  for (const person of [tom, students[0]!]) void person.open();
  await pass(3000);
  void tom.do(() => shareScreen(tom));
  await pass(3000);
  const seen = () =>
    [tom, students[0]!].map(({ member }) => {
      const { sharing, screenShareStream } = member!.scene;
      return sharing && Boolean(screenShareStream);
    });
  expect(seen()).toEqual([true, true]);
  tom.line!.cut(25_000);
  void tom.do(({ scene }) => scene.startOrStopSharing());
  const shown: boolean[] = [];
  const stop = autorun(() => shown.push(tom.member!.scene.sharing));
  await pass(1);
  expect(seen()).toEqual([false, true]);
  await pass(40_000);
  expect(seen()).toEqual([false, false]);
  expect(shown).toEqual([false]);
  stop();
});

const chatOf = ({ member }: Attendant) =>
  member!.room.chatMessageList.map(({ content, delivery = 'arrived' }) => `${content} ${delivery}`);

test.each([
  ['is fetched message by message', undefined],
  ['comes from the history where the messages fail', stage('/sequences', 'fails', Infinity)],
])('what the others wrote during a cut %s, and counts as unread', async (_how, fate) => {
  lesson.stage = fate;
  const [amy, ben] = lesson.students;
  void amy!.open();
  void ben!.open();
  await pass(3000);
  const write = async (lines: number) => {
    for (let i = 0; i < lines; i++) {
      void ben!.say();
      await pass(300);
    }
  };
  await write(5);
  await pass(1000);
  amy!.member!.room.resetUnreadMessageCount();
  amy!.line!.cut(25_000);
  // More than a page of the history.
  await write(60);
  await pass(30_000);
  expect(chatOf(amy!)).toEqual(lesson.room.chat.map(({ data }) => `${data.message} arrived`));
  expect(amy!.member!.room.unreadMessageCount).toBe(60);
});

test('a chat line whose answer was lost counts as sent as soon as the class has it', async () => {
  const [amy] = lesson.students;
  void amy!.open();
  await pass(3000);
  void amy!.say();
  while (!lesson.room.chat.length) await pass(1);
  amy!.line!.cut(30_000);
  await pass(25_000);
  expect(chatOf(amy!)).toEqual(['amy 1 failed']);
  await pass(30_000);
  expect(chatOf(amy!)).toEqual(['amy 1 arrived']);
});

test('a token that is renewed in time carries the class over the end of the first one', async () => {
  const { teacher: tom, students } = lesson;
  const amy = students[0]!;
  void tom.open();
  void amy.open(60);
  await pass(50_000);
  void amy.renewToken();
  await pass(30_000);
  amy.line!.cut(60_000);
  void tom.say();
  await pass(90_000);
  void amy.say();
  void amy.do(({ small }) => small.studentHandsUp(tom.uuid));
  await pass(5000);
  expect([chatOf(amy), amy.member!.told]).toEqual([['tom 1 arrived', 'amy 1 arrived'], []]);
  expect(lesson.room.raisedHands).toEqual([amy.uuid]);
});

test('what is switched off after the token has expired stays off, and the class hears of it with the next one', async () => {
  const { teacher: tom } = lesson;
  void tom.open(60);
  await pass(3000);
  void tom.do(() => shareScreen(tom));
  await pass(90_000);
  const { media, scene } = tom.member!;
  const sent = () =>
    [...lesson.room.members.get(tom.uuid)!.streams.values()].map(
      ({ state, videoState }) => state * videoState,
    );
  expect(sent()).toEqual([1, 1]);
  void tom.do(() => scene.muteVideo(tom.uuid));
  void tom.do(() => scene.startOrStopSharing());
  await pass(5000);
  void tom.renewToken();
  await pass(30_000);
  expect([sent(), media.camera, scene.sharing]).toEqual([[0, 0], false, false]);
});

test('whoever switches his camera off in the moment of his return is not seen again', async () => {
  const { teacher: tom } = lesson;
  void tom.open();
  await pass(3000);
  tom.line!.sleep(90_000);
  await pass(90_001);
  expect(lesson.room.present()).toEqual([]);
  void tom.do(({ scene }) => scene.muteVideo(tom.uuid));
  await pass(60_000);
  const [stream] = lesson.room.members.get(tom.uuid)!.streams.values();
  expect([stream!.state, stream!.videoState, tom.member!.media.camera]).toEqual([1, 0, false]);
});
