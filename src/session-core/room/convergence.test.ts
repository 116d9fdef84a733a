/*
 * Puts several clients through a lesson on a bad network and checks that in the end they agree
 * with the service's room. Seeded random numbers choose the steps and the pauses, on a fake clock.
 * `shown()` and `expected()` bring a client's data and the service's snapshot into the same form,
 * so that one comparison is enough.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { UserRecord } from '../../wire/room';
import { EduLogger } from '../logging/logger';
import { randomFrom } from '../../base/testing/random';
import { LossyClass } from '../testing/lossy-class';
import type { EduDataController } from './data-controller';

beforeEach(() => {
  EduLogger.setLogLevel('None');
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

/**
 * Keyed by uuid, so that the order in which users or streams arrived doesn't count in the
 * comparison.
 */
const byId = <T>(entries: [string, T][]) =>
  Object.fromEntries(entries.toSorted(([a], [b]) => (a < b ? -1 : 1)));

/** What a client shows of its room. Its own list entry is made by itself after a snapshot. */
const shown = (data: EduDataController) => ({
  state: data.roomState.courseState,
  chat: data.roomState.isStudentChatAllowed,
  properties: data.roomProperties,
  users: byId(
    data.userList
      .filter(({ user }) => !data.isLocalUser(user.userUuid))
      .map(({ user, streamUuid }) => [user.userUuid, { role: user.role, streamUuid }]),
  ),
  streams: byId(
    data.streamList
      .filter(({ state }) => state)
      .map(({ stream: s }) => [
        s.streamUuid,
        { owner: s.userInfo.userUuid, name: s.streamName, video: !!s.hasVideo, audio: !!s.hasAudio },
      ]),
  ),
});

/**
 * The truth to compare with, taken from the service's own snapshot. The local user is left out of
 * the users but not out of the streams, just as in `shown()`.
 */
function expected(lesson: LossyClass, localUuid: string): ReturnType<typeof shown> {
  const { room, users } = lesson.room.snapshot().snapshot;
  const present = users.filter(({ state }) => state);
  const streamsOf = ({ userUuid: owner, streams = [] }: UserRecord) =>
    streams
      .filter(({ state }) => state)
      .map((s): [string, object] => [
        s.streamUuid,
        { owner, name: s.streamName, video: !!s.videoState, audio: !!s.audioState },
      ]);
  return {
    state: room.roomState.state,
    chat: !room.roomState.muteChat.audience,
    properties: { ...room.roomProperties },
    users: byId(
      present
        .filter(({ userUuid }) => userUuid !== localUuid)
        .map(({ userUuid, role, streamUuid }) => [userUuid, { role, streamUuid }]),
    ),
    streams: byId(present.flatMap(streamsOf)) as ReturnType<typeof shown>['streams'],
  };
}

/** A seed that failed once is kept here, with what it showed. */
const KNOWN: [seed: number, lesson: string][] = [
  [1576, 'a reply that came after newer messages'],
  [269559640, 'a reply that came after a snapshot with the end of its stream'],
];
/** The same in each run; SEED begins them elsewhere. */
const first = Number(process.env.SEED ?? 1);
/**
 * Thirty seeds with wide steps between them: from 1 they go 1, 7920, 15839 and so on up to 229652.
 */
const others = Array.from({ length: 30 }, (_, i): [number, string] => [first + i * 7919, 'any']);

test.each([...KNOWN, ...others])(
  'seed %i (%s): after a bad network every client shows the same class',
  async (seed) => {
    const lesson = new LossyClass(randomFrom(seed));
    // Not awaited here: the joins need the clock to move, and the steps below should meet clients
    // that are still entering.
    const running: unknown[] = lesson.clients.map((client) => client.join());
    for (let i = 0; i < 150; i++) {
      await vi.advanceTimersByTimeAsync(lesson.random() * 400);
      running.push(lesson.step());
    }
    // The clock has to move before the promises are awaited. One that waits for a fake timer would
    // otherwise hold up the test.
    await vi.advanceTimersByTimeAsync(10_000);
    await Promise.all(running);
    lesson.finish();
    // More than the longest pause after failed questions.
    await vi.advanceTimersByTimeAsync(20_000);

    const uuids = lesson.clients.map(({ member }) => member.userUuid);
    // One expectation for each client, because each leaves out a different local user.
    const classes = uuids.map((uuid) => expected(lesson, uuid));
    expect(lesson.clients.map(({ data }) => shown(data))).toEqual(classes);
    for (const { data } of lesson.clients) data.close();
    // Closing must leave no timer behind, neither for a planned run nor for another attempt.
    expect(vi.getTimerCount()).toBe(0);
  },
);
