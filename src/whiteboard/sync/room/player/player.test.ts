/*
 * Replays boards from end to end: a lesson is recorded through a live room against a locally
 * started service, closed, and then opened again by the SDK. The tests set the service's clock and
 * move it on by a minute after each step, so steps lie far apart in the recording though little
 * real time passes. The service, the SDK and the clock are shared, so the tests must run one after
 * another, while each lesson has a board of its own. What a player tells goes into one list, which
 * shows the order of phases, failures and events.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { startRestartable, type Restartable } from '../../../../../local-services/testing/restartable';
import { Role } from '../../../../wire/rest';
import {
  InvisiblePlugin,
  isPlayer,
  isRoom,
  LoggerReportMode,
  PlayerPhase,
  TavlaWebSdk,
  type PlayerImplement,
  type RoomImplement,
} from '../../../index';
import type { PlayerCallbackTable, ReplayRoomOptions } from './replay-options';

const PATIENCE = { timeout: 20_000, interval: 10 };
/** Ms between two steps of a lesson: none is played by accident. */
const MINUTE = 60_000;

class Poll extends InvisiblePlugin {
  static readonly kind = 'poll';
  /**
   * Shared by all rooms and players in these tests, so it has to be emptied before a test that
   * checks it.
   */
  static readonly life: string[] = [];
  static onCreate = () => void Poll.life.push('made');
  static onDestroy = () => void Poll.life.push('gone');
}

let services: Restartable;
let sdk: TavlaWebSdk;
beforeAll(async () => {
  services = await startRestartable();
  // The port comes from the running service, so this can't be set before it has started.
  globalThis.LOCAL_SERVICES = { port: services.running.host.settings.port };
  const { BanReport } = LoggerReportMode;
  sdk = new TavlaWebSdk({
    appIdentifier: 'local/classroom',
    loggerOptions: { reportDebugLogMode: BanReport, reportQualityMode: BanReport, printLevelMask: 'error' },
    invisiblePlugins: [Poll],
  });
});
afterAll(() => services.close());

const players: PlayerImplement[] = [];
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}));
afterEach(() => {
  // `splice(0)` empties the list as it hands out the players, so none is met again after the next
  // test. A second `stop()` throws, hence the check.
  for (const player of players.splice(0)) if (player.isPlayable) player.stop();
  vi.restoreAllMocks();
});

const control = (what: string, body: object) =>
  fetch(`${services.running.address}/test/${what}`, { method: 'POST', body: JSON.stringify(body) });

let boards = 0;
/** The service's clock lags behind ours: a live room would wait for frames from the future. */
let offset = -600 * MINUTE;
/**
 * Sends the whole offset, not the step: the first call sends -599 minutes, the second -598.
 */
const passMinute = () => control('clock', { offset: (offset += MINUTE) });
beforeEach(async () => {
  await passMinute();
});

/** A board of its own, whose clock the test moves on. */
class Lesson {
  /**
   * Must stay above the token and the folder, which are made from it. Counting up gives each
   * lesson a new board: 31 zeros and a 1 for the first.
   */
  readonly room = String(++boards).padStart(32, '0');
  readonly roomToken = services.running.host.tokens.sign('board', { room: this.room, user: 'tom' });
  readonly folder = path.join(services.running.host.settings.dataDir, 'boards', this.room);
  live!: RoomImplement;

  /**
   * Can be called again after `end()`: `live` is then a new room on the same board.
   */
  async begin(): Promise<this> {
    this.live = await sdk.joinRoom({ uuid: this.room, roomToken: this.roomToken });
    return this;
  }

  /** Does something and tells of it by an event. Gives a time soon after, and lets a minute pass. */
  async step(name: string, work = (): unknown => this.live.setGlobalState({ step: name })): Promise<number> {
    // The listener is in place before the event goes out, so its return can't be missed. The time
    // is read after that return and before the clock moves, which puts it just behind this step
    // and about a minute before the next.
    const heard = new Promise((resolve) => this.live.addVennorEventListener('step', resolve));
    work();
    // Sent after the work, so that whoever hears the event has the work's changes before it.
    this.live.dispatchVennorEvent('step', name);
    await heard;
    const time = services.running.host.now();
    await passMinute();
    return time;
  }

  async end(): Promise<void> {
    await this.live.disconnect();
    // Disconnecting alone doesn't show that the service has closed the board. The throw makes
    // `waitFor` ask again until the room is gone from the service's state.
    await vi.waitFor(async () => {
      const state = await fetch(`${services.running.address}/test/state`);
      if ((await state.text()).includes(this.room)) throw new Error('the board is still open');
    }, PATIENCE);
  }

  options(more: Partial<ReplayRoomOptions> = {}): ReplayRoomOptions {
    // `more` comes last, so a test can also replace the room or the token.
    return { room: this.room, roomToken: this.roomToken, ...more };
  }

  /** `heard` has phases, failures and steps in their order. */
  async replay(more?: Partial<ReplayRoomOptions>, callbacks: PlayerCallbackTable = {}) {
    const heard: unknown[] = [];
    // The caller's callbacks are spread in last: one of the same name replaces the one that fills
    // `heard`.
    const player = await sdk.replayRoom(this.options(more), {
      onPhaseChanged: (phase) => heard.push(phase),
      onLoadFirstFrame: () => heard.push('first frame'),
      onStoppedWithError: ({ message }) => heard.push(message),
      ...callbacks,
    });
    // A replay that is refused throws before this, so the clean-up only meets players that were
    // opened.
    players.push(player);
    player.addVennorEventListener('step', ({ payload }) => heard.push(payload));
    const reach = (phase: PlayerPhase) => vi.waitFor(() => expect(player.phase).toBe(phase), PATIENCE);
    // Takes times as `step()` gives them and turns them into progress. Several times are sought
    // without waiting in between; with none, it only waits until buffering is over and gives the
    // state.
    const seek = async (...times: number[]) => {
      for (const time of times) player.seekToProgressTime(time - player.beginTimestamp);
      await vi.waitFor(() => expect(player.phase).not.toBe(PlayerPhase.Buffering), PATIENCE);
      return player.state.globalState;
    };
    return { player, heard, reach, seek };
  }
}

async function threeSteps() {
  const lesson = await new Lesson().begin();
  // The awaits run from left to right, so the steps are recorded in this order, each time just
  // behind its own step.
  const times = [await lesson.step('a'), await lesson.step('b'), await lesson.step('c')] as const;
  await lesson.end();
  return { lesson, times };
}

it('plays a range to its quiet end, with the events in it and none from before or after', async () => {
  const { lesson, times } = await threeSteps();
  // Step b comes a minute and a little after `times[0]`, so the range opens some 200 ms before it
  // and closes 300 ms after it. The duration is 500 ms plus the little that passed in between.
  const beginTimestamp = times[0] + MINUTE - 200;
  const duration = times[1] + 300 - beginTimestamp;
  const progress: number[] = [];
  const { player, heard, reach } = await lesson.replay(
    { beginTimestamp, duration },
    { onProgressTimeChanged: (ms) => progress.push(ms) },
  );
  expect([isPlayer(player), isRoom(player), isPlayer(lesson.live)]).toEqual([true, false, false]);
  // The two frames are b's change of state and its event; those of a and c lie about a minute
  // outside the range.
  expect(player).toMatchObject({
    phase: 'waitingFirstFrame',
    beginTimestamp,
    timeDuration: duration,
    framesCount: 2,
  });
  expect(() => player.state).toThrow(
    "trigger object not exist when Reconstructor's phase is waitingFirstFrame",
  );
  const begun = performance.now();
  player.play();
  await reach(PlayerPhase.Ended);
  // Nothing is recorded after b, yet the quiet rest must be played out in real time; 1 ms is left
  // for rounding.
  expect(performance.now() - begun).toBeGreaterThan(duration - 1);
  expect(heard).toEqual(['buffering', 'playing', 'first frame', 'b', 'ended']);
  // `toSorted` gives a copy. Sorting in place would compare the list with itself and pass for any
  // order.
  expect(progress).toEqual(progress.toSorted((a, b) => a - b));
  expect([progress[0], progress.at(-1), player.state.globalState.step]).toEqual([0, duration, 'b']);
  expect(() => player.applianceManager.setGlobalState({ step: 'x' })).toThrow('not writable');

  // Playing at the end neither starts over nor leaves the phase.
  player.play();
  expect(player.phase).toBe(PlayerPhase.Ended);
  player.stop();
  expect(heard.at(-1)).toBe('stopped');
  expect(() => player.stop()).toThrow('player did stop');
  expect(() => player.seekToProgressTime(0)).toThrow('you cannot call it when phase of player is stopped');
});

it('seeks forth and back without the events in between, and tells only of where quick seeks end', async () => {
  const { lesson, times } = await threeSteps();
  const [a, b, c] = times;
  const told: unknown[] = [];
  const { player, heard, seek, reach } = await lesson.replay(undefined, {
    // A change that leaves the global state alone comes without it and is not counted.
    onPlayerStateChanged: ({ globalState }) => globalState && told.push(globalState.step),
  });
  for (const [time, step] of [
    [a, 'a'],
    [c, 'c'],
    [b, 'b'],
    [a, 'a'],
  ] as const)
    expect(await seek(time)).toMatchObject({ step });
  await seek(c, a, b);
  // The first seek, to a, adds nothing. The next three give c, b and a; of the quick series c, a,
  // b only its last place is told.
  expect(told).toEqual(['c', 'b', 'a', 'b']);
  expect(player.beginTimestamp + player.progressTime).toBe(b);
  expect(player.memberState(1).currentApplianceName).toBe('pencil');

  // Nor do they come later, with the next frame that is played.
  await seek(a);
  // About 100 ms before c, so the seek jumps over b's event and playing on soon meets c.
  await seek(b + MINUTE - 100);
  player.play();
  await vi.waitFor(() => expect(heard).toContain('c'), PATIENCE);
  expect(heard.filter((what) => ['a', 'b', 'c'].includes(what as string))).toEqual(['c']);
  const slides = player['dynamicPpt'];
  // The slides follow the player: they run while it plays and are paused along with it.
  expect(slides).toMatchObject({ isPaused: false });
  player.pause();
  expect(slides).toMatchObject({ isPaused: true });
  const pausedAt = player.progressTime;
  // A second player on the same recording must leave the phase and the place of the first alone.
  await lesson.replay();
  expect([player.phase, player.progressTime]).toEqual(['pause', pausedAt]);

  // The frame before the last two: the event of "c", and the leaving.
  player['reconstructor'].seekToFrameId(player.framesCount - 2);
  expect(await seek()).toMatchObject({ step: 'c' });
  // One frame further back, c's change of state is left out as well, so b still holds.
  player['reconstructor'].seekToFrameId(player.framesCount - 3);
  expect(await seek()).toMatchObject({ step: 'b' });
  expect(player.beginTimestamp + player.progressTime).toBeLessThanOrEqual(b);

  // Seeks beyond the ends are held to the range. Infinity lands on the full duration, where the
  // last member has left; -Infinity lands on 0 and, from the ended phase, gives a pause.
  await seek(Infinity);
  await reach(PlayerPhase.Ended);
  expect([player.progressTime, player.state.roomMembers]).toEqual([player.timeDuration, []]);
  await seek(-Infinity);
  expect([player.phase, player.progressTime]).toEqual(['pause', 0]);
});

it('leaves out what the service refused in the lesson', async () => {
  const lesson = await new Lesson().begin();
  const { room } = lesson;
  const roomToken = services.running.host.tokens.sign('board', { room, user: 'eve', role: Role.student });
  const eve = await sdk.joinRoom({ uuid: room, roomToken });
  eve.dispatchVennorEvent('step', 'forbidden');
  eve.setGlobalState({ forbidden: true });
  const log = () => readFileSync(path.join(lesson.folder, 'frames.ndjson'), 'utf8');
  // Each refused action leaves one "void" in the log: the event and the change of state make two.
  // While there is none, `match` gives null, the check throws and `waitFor` tries again.
  await vi.waitFor(() => expect(log().match(/"void"/g)).toHaveLength(2), PATIENCE);
  await eve.disconnect();
  const time = await lesson.step('a');
  await lesson.end();

  const { player, heard, seek } = await lesson.replay();
  const sought = await seek(time);
  expect([sought.forbidden, sought.step]).toEqual([undefined, 'a']);
  // The seek above is one way to a, playing from the start is the other; neither may bring up what
  // was refused. No minute was let pass before a, so it is soon reached.
  await seek(0);
  player.play();
  await vi.waitFor(() => expect(heard).toContain('a'), PATIENCE);
  expect([heard.includes('forbidden'), player.state.globalState.forbidden]).toEqual([false, undefined]);
});

it('goes through the slices of a board, and shows one alone on what was there before it', async () => {
  const lesson = await new Lesson().begin();
  // Kept now, because `begin()` puts another room with another slice into `live` after the
  // restart.
  const first = lesson.live.slice!.uuid;
  // Creating the plugin takes the place of the usual change of state, so this step leaves no
  // `step` in the global state.
  const before = await lesson.step('a', () => lesson.live.createInvisiblePlugin(Poll, {}));
  await lesson.end();
  await services.restart();
  await passMinute();
  await lesson.begin();
  const second = lesson.live.slice!;
  const after = await lesson.step('b');
  await lesson.end();

  const slices: string[] = [];
  const all = await lesson.replay(undefined, { onSliceChanged: (uuid) => slices.push(uuid) });
  // Drops whatever the live rooms have written, so that only the replay counts.
  Poll.life.length = 0;
  await all.seek(before);
  // Just before the border, so that playing on crosses from the first slice into the second.
  await all.seek(second.beginTimestamp - 100);
  all.player.play();
  await vi.waitFor(() => expect(all.heard).toContain('b'), PATIENCE);
  all.player.pause();
  await all.seek(0);
  // The plugin is made by the seek past its creation, lives on across the border, and goes when
  // the seek to 0 returns to before it was made. A border that rebuilt the state would show in
  // more entries.
  expect(slices).toEqual([first, second.uuid, first]);
  expect(Poll.life).toEqual(['made', 'gone']);

  const one = await lesson.replay({ slice: second.uuid });
  expect(await one.seek(after)).toMatchObject({ step: 'b' });
  expect(one.player.beginTimestamp).toBe(second.beginTimestamp);
  // The plugin was created in the first slice, so the second one alone must start from the state
  // left there.
  expect(one.player.applianceManager.hasInvisibilePluginKind('poll')).toBe(true);
  // This second lies in the gap between the slices, after the first was closed and before the
  // second began.
  const between = { beginTimestamp: second.beginTimestamp - 2000, duration: 1000 };
  expect([await sdk.isPlayable(lesson.options()), await sdk.isPlayable(lesson.options(between))]).toEqual([
    true,
    false,
  ]);
});

it('begins a seek at the nearest snapshot, and passes over one that does not load', async () => {
  const lesson = await new Lesson().begin();
  // Gives back the work instead of doing it, so that `step()` can run it once its listener is in
  // place. From 10,000 on, 5,100 changes end at n = 15,099.
  const count = (from: number) => () => {
    for (let n = from; n < from + 5100; n++) lesson.live.setGlobalState({ n, odd: { $: n } });
  };
  const shelf = path.join(lesson.folder, 'snapshots');
  const times: number[] = [];
  for (const round of [1, 2]) {
    await lesson.step('many', count(round * 10_000));
    // The snapshot of this round must exist before the next step, so that "after 1" lies behind
    // the first and "after 2" behind the second.
    await vi.waitFor(
      () => expect(readdirSync(shelf).filter((name) => name.endsWith('.json'))).toHaveLength(round),
      PATIENCE,
    );
    times.push(await lesson.step(`after ${round}`));
  }
  await lesson.end();
  const requests = vi.spyOn(globalThis, 'fetch');
  const { seek } = await lesson.replay();
  const states = [
    { step: 'after 1', n: 15_099, odd: { $: 15_099 } },
    { step: 'after 2', n: 25_099, odd: { $: 25_099 } },
  ];
  for (const i of [1, 0, 1]) {
    // Cleared each time, so that the check below sees this seek's requests alone: exactly one, and
    // that for a snapshot.
    requests.mockClear();
    expect(await seek(times[i]!)).toMatchObject(states[i]!);
    expect(requests.mock.calls).toEqual([[expect.stringContaining('snap='), expect.anything()]]);
  }
  // The files keep their names, but their content no longer loads. The seeks must still arrive at
  // the same states as before. `parseInt` reads the number that the name begins with.
  for (const name of readdirSync(shelf))
    writeFileSync(path.join(shelf, name), `{"f":${parseInt(name)},"ts":1,"d":[]}`);
  for (const i of [0, 1]) expect(await seek(times[i]!)).toMatchObject(states[i]!);
});

it('waits out a restart of the service, and stops with the reason when it is refused', async () => {
  const { lesson, times } = await threeSteps();
  const { player, heard, seek, reach } = await lesson.replay();
  await seek(times[0]);
  const requests = vi.spyOn(globalThis, 'fetch');
  await services.restart(async () => {
    player.seekToProgressTime(times[1] - player.beginTimestamp);
    // The restart goes on only after a second request, which shows that the player asks again
    // instead of giving up.
    await vi.waitFor(() => expect(requests.mock.calls.length).toBeGreaterThan(1), PATIENCE);
  });
  await reach(PlayerPhase.Pause);
  expect(player.state.globalState.step).toBe('b');

  // One answer of "too many requests" is waited out, and the seek still arrives. The 401 below is
  // final: the player stops, and tells the phase before the reason.
  await control('answer', { match: 'GET /v5/rooms/', status: 429, body: {}, times: 1 });
  expect((await seek(times[0])).step).toBe('a');

  await control('answer', { match: 'GET /v5/rooms/', status: 401, body: { message: 'expired' } });
  player.seekToProgressTime(times[2] - player.beginTimestamp);
  await reach(PlayerPhase.Stopped);
  expect(heard.slice(-2)).toEqual(['stopped', "the recording can't be read: expired"]);
});

it('refuses what it cannot replay, and says why', async () => {
  const { lesson } = await threeSteps();
  // Each case replaces one part of valid options. The second lesson is never begun; it only lends
  // a token that was signed for another board.
  const cases: [Partial<ReplayRoomOptions>, string][] = [
    [{ roomToken: 'x.y' }, 'the token is not for this whiteboard'],
    [{ roomToken: new Lesson().roomToken }, 'the token is not for this whiteboard'],
    [{ slice: 'unknown' }, 'nothing was recorded'],
    [{ beginTimestamp: 1000, duration: 1000 }, 'nothing was recorded'],
    [{ mediaURL: 'lesson.mp4' }, 'mediaURL was deprecated. please to see '],
  ];
  for (const [options, reason] of cases) await expect(lesson.replay(options)).rejects.toThrow(reason);
  // Comes after the other cases, since from here on the recording is refused whatever the options
  // are.
  writeFileSync(path.join(lesson.folder, 'schema'), 'older');
  await expect(lesson.replay()).rejects.toThrow('made with another version of the whiteboard (older)');
});

it('answers to the old names, with a warning', async () => {
  const { lesson } = await threeSteps();
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const [old, replaced] = [vi.fn<() => void>(), vi.fn<() => void>()];
  const { player, reach } = await lesson.replay(
    {},
    { onScheduleTimeChanged: old, onProgressTimeChanged: replaced },
  );
  player.seekToScheduleTime(500);
  await reach(PlayerPhase.Pause);
  // Both callbacks were given, but only the one with the old name is called.
  expect([player.scheduleTime, old.mock.calls, replaced.mock.calls]).toEqual([500, [[500]], []]);
  // Three old names are in use: the callback, the seek and the time that is read.
  expect(warn).toHaveBeenCalledTimes(3);
});
