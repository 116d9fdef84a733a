/*
 * Teaches on a live board in one browser, replays the recording in another and compares
 * screenshots. `momentOf` couples a picture with the service's clock; `seek` turns that clock time
 * into the player's progress by taking off `beginTimestamp`, so the live room itself supplies what
 * the replay must look like. The tests share one service, whose clock two of them move forward and
 * which the first one restarts. `services.running` is therefore read afresh where it is needed
 * instead of being kept across the restart.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { clickStep, makeDeck, shape, text } from '../../local-services/files/testing/deck';
import { longMp4 } from '../../local-services/files/testing/media';
import { publishDeck } from '../../local-services/files/testing/publish';
import { Person } from '../../local-services/testing/person';
import { startRestartable, type Restartable } from '../../local-services/testing/restartable';
import type { TavlaWebSdk } from '../../src/whiteboard';
import type { ClassBoardsReply } from '../../src/wire/recordings';
import { ClassPhase, Role, type CheckIn } from '../../src/wire/rest';
import { areAlike, newBoardId, Painter } from '../board/use';
import { usePage, usePeople } from '../support/use';
import { settle, show, writeReplayPage, type Ticket } from './replay-page';

const env = usePage(writeReplayPage);
let services: Restartable;
beforeAll(async () => void (services = await startRestartable(env)));
afterAll(() => services.close());
const people = usePeople();

const CLASS = 'math4';
const LESSON_TIMEOUT = 180_000;
/** Longer than a closed class is remembered, and than a board's token lives. */
const DAYS_MS = 72 * 3_600_000;

const DECK = makeDeck([
  {
    shapes: [text(2, [60, 30, 840, 70], 'Steps'), shape(3, [60, 120, 300, 90], { text: 'box' })],
    steps: [clickStep(3)],
  },
]);

const pictureOf = async (page: Page) => (await page.locator('#board').screenshot()).toString('base64');

/** What a board showed at one time of the service's clock. */
interface Moment {
  time: number;
  picture: string;
}

async function stillPictureOf(page: Page): Promise<string> {
  let picture = '';
  // The left side is read before the assignment on the right, so each try compares the previous
  // screenshot with a new one. It ends when two in a row are equal, thus after two screenshots at
  // the least.
  await expect.poll(async () => picture === (picture = await pictureOf(page))).toBe(true);
  return picture;
}

/**
 * The picture is taken first and the time read after it. Then the clock has to move past that
 * time, so whatever the caller does next is recorded later than the moment; within the same
 * millisecond, a seek to the moment could show it too.
 */
async function momentOf(page: Page): Promise<Moment> {
  const picture = await stillPictureOf(page);
  await settle(page);
  const time = services.running.host.now();
  await expect.poll(() => services.running.host.now()).toBeGreaterThan(time);
  return { time, picture };
}

/**
 * Gives a function that signs tickets for one and the same room, so that one user can draw there
 * and another replay it.
 */
function newRoom() {
  const room = newBoardId();
  return (user: string) => ({ room, roomToken: services.running.host.tokens.sign('board', { room, user }) });
}

async function attend(name: string, role: Role) {
  const person = await new Person(services.running, name, CLASS, role).join();
  const { boardId, boardToken } = ((await person.checkIn()).data as unknown as CheckIn).board;
  return { person, ticket: { room: boardId, roomToken: boardToken } };
}

/** What somebody gets who asks for the class's board days later. */
async function ticketAfterDays(user: string): Promise<Ticket> {
  // The clock is moved before the token is signed and the boards are asked for, so the whole
  // request belongs to the later day.
  const { address, host } = services.running;
  await fetch(`${address}/test/clock`, { method: 'POST', body: JSON.stringify({ offset: DAYS_MS }) });
  const headers = { 'x-orvana-token': host.tokens.sign('rtm', { user }) };
  const reply = await fetch(`${address}/v5/classes/${CLASS}/boards`, { headers });
  const [board] = ((await reply.json()) as ClassBoardsReply).boards;
  return { room: board!.boardId, roomToken: board!.replayToken };
}

/**
 * Draws, writes and shows a slide, and returns four moments in the order of their times. The
 * caller relies on what lies between them: a stroke and text between `empty` and `written`, the
 * deck before `slide`, the box and a drawn rectangle before `stepped`.
 */
async function teach(tom: Painter) {
  const { page } = tom;
  const take = (tool: 'pencil' | 'text' | 'rectangle') =>
    page.evaluate(
      (name) => void live.setMemberState({ currentApplianceName: tavla.ApplianceNames[name] }),
      tool,
    );
  const empty = await momentOf(page);
  await tom.drag([60, 100], [160, 60], [260, 120], [160, 160]);
  await take('text');
  await page.mouse.click(400, 100);
  await page.keyboard.type('2 + 2 = 4');
  // Puts the text tool down before the picture is taken, and stays chosen for the drag on the
  // slide.
  await take('rectangle');
  const written = await momentOf(page);

  const { scenes } = await publishDeck(services.running, DECK);
  await page.evaluate((slides) => {
    live.putScenes('/deck', slides);
    live.setScenePath('/deck/1');
    live.scalePptToFit();
  }, scenes);
  await page.getByText('Steps').waitFor();
  // Fitting the slide moves the camera; the moment waits until its centre is within 0.01 of 0.
  await page.waitForFunction(() => Math.abs(live.state.cameraState.centerX) < 0.01);
  const slide = await momentOf(page);
  await page.evaluate(() => live.pptNextStep());
  await page.getByText('box').waitFor();
  await tom.drag([400, 300], [600, 450]);
  const stepped = await momentOf(page);
  return { empty, written, slide, stepped };
}

it(
  'replays a lesson as it was seen, wherever the viewer goes, and leaves the live room alone',
  async () => {
    const teacher = await attend('tom', Role.teacher);
    const amy = await attend('amy', Role.student);
    const tom = new Painter(await people.open(services.running.address));
    await show(tom.page, 'live', teacher.ticket);
    const { empty, written, slide, stepped } = await teach(tom);
    const loaded = await tom.page.evaluate(() =>
      performance.getEntriesByType('resource').map(({ name }) => name),
    );
    // Matches a built chunk such as `/assets/player-x1.js` but not `/player.js`. The live page
    // must have loaded none of them, the replay page three.
    const isReplayCode = (name: string) => /\/(player|reconstructor|fetcher)-[^/]*\.js$/.test(name);
    expect(loaded.filter(isReplayCode)).toEqual([]);

    const { page } = await people.open(services.running.address, { allow: /^401 for .*\/slices/ });
    const fetched: string[] = [];
    page.on('request', (request) => fetched.push(request.url()));
    await show(page, 'player', amy.ticket);
    expect(fetched.filter(isReplayCode)).toHaveLength(3);
    const phase = () => expect.poll(() => page.evaluate(() => player.phase));
    const shows = ({ picture }: Moment) =>
      expect.poll(async () => page.evaluate(areAlike, [picture, await pictureOf(page)])).toBe(true);
    // With a start at 1,000 and a moment at 4,500 it seeks to 3,500. Several moments are sought in
    // one loop without a pause between them, so the last must win.
    const seek = (...moments: Moment[]) =>
      page.evaluate(
        (times) => times.forEach((time) => player.seekToProgressTime(time - player.beginTimestamp)),
        moments.map(({ time }) => time),
      );

    await page.evaluate(() => player.play());
    await page.waitForFunction(() => document.querySelector('textarea')?.value === '2 + 2 = 4');
    await page.evaluate(() => player.pause());
    await phase().toBe('pause');
    // A time at which the live room took no moment. The player stands still, so picture and
    // progress belong together though they are read one after the other.
    const paused = {
      picture: await stillPictureOf(page),
      time: await page.evaluate(() => player.beginTimestamp + player.progressTime),
    };
    // Back step by step to the empty board, then forward again by way of the paused time: the
    // board must be rebuilt in both directions.
    for (const moment of [stepped, slide, written, empty, paused, slide, stepped]) {
      await seek(moment);
      await shows(moment);
    }
    await seek(empty, slide, written);
    await shows(written);
    expect(await page.evaluate(() => player.beginTimestamp + player.progressTime)).toBe(written.time);

    // The viewer can't draw, but can take the camera and give it back.
    await page.mouse.move(300, 300);
    await page.mouse.down();
    await page.mouse.move(500, 500, { steps: 3 });
    await page.mouse.up();
    await shows(written);
    await page.mouse.wheel(0, -300);
    await expect.poll(() => page.evaluate(() => player.state.observerMode)).toBe('freedom');
    await page.evaluate(() => player.setObserverMode(tavla.ObserverMode.Directory));
    await shows(written);

    // All that seeking must have left the teacher's board as it was, and the viewer is not among
    // the room's members.
    const untouched = await momentOf(tom.page);
    expect(await page.evaluate(areAlike, [stepped.picture, untouched.picture])).toBe(true);
    expect(await tom.page.evaluate(() => live.state.roomMembers.length)).toBe(1);
    await tom.page.evaluate(() => live.disconnect());

    expect((await teacher.person.edu('PUT', `states/${ClassPhase.closed}`)).code).toBe(0);
    // From here on the lesson has to come from what outlives the restart.
    await services.restart();
    const ticket = await ticketAfterDays(teacher.person.uuid);
    await page.reload();
    // Signed by the same service and for the same user; the room alone is wrong.
    const forAnother = services.running.host.tokens.sign('replay', {
      room: newBoardId(),
      user: teacher.person.uuid,
    });
    await expect(show(page, 'player', { ...ticket, roomToken: forAnother })).rejects.toThrow(
      'the token is not for this whiteboard',
    );
    await show(page, 'player', ticket);
    await seek(slide);
    await shows(slide);
    await page.evaluate(() => player.play());
    await shows(stepped);
    // Over the quiet time in which the live room stood open beside the first replay.
    await page.evaluate(() => player.seekToProgressTime(player.timeDuration - 300));
    await phase().toBe('ended');
    await shows(stepped);
    await page.evaluate(() => player.stop());
    expect(await page.locator('#board canvas').count()).toBe(0);
  },
  LESSON_TIMEOUT,
);

/** In the page: a package with a label beside the board that asks whose it is. */
function makeApplication(): TavlaWebSdk {
  // `evaluateHandle` sends the function over as source text, so it can use the page's globals and
  // its own variables but nothing from this module.
  const { DisplayerConsumer, RoomConsumer, PlayerConsumer, isRoom, isPlayer } = tavla;
  const { BanReport } = tavla.LoggerReportMode;
  // Each consumer calls `wordOf` with its value. React draws nothing for `false`, so the label
  // reads 'displayer room' in a room and 'displayer player' in a replay.
  const say = (Consumer: unknown, wordOf: (value: unknown) => unknown) =>
    createElement(Consumer as 'i', null, wordOf as never);
  const label = createElement(
    'p',
    { id: 'label', style: { position: 'fixed', top: 610 } },
    say(DisplayerConsumer, (value) => value && 'displayer '),
    say(RoomConsumer, (value) => isRoom(value) && 'room'),
    say(PlayerConsumer, (value) => isPlayer(value) && 'player'),
  );
  return new tavla.TavlaWebSdk({
    appIdentifier: 'local/classroom',
    loggerOptions: { reportDebugLogMode: BanReport, reportQualityMode: BanReport },
    wrappedComponents: [
      ({ children }) =>
        [children, label].map((child, key) =>
          createElement('div', { key, style: { display: 'contents' } }, child),
        ),
    ],
  });
}

it(
  "gives an application's components their room or player",
  async () => {
    const room = newBoardId();
    const roomToken = services.running.host.tokens.sign('board', { room, user: 'tom' });
    const { page } = await people.open(services.running.address);
    const label = () => expect.poll(() => page.locator('#label').textContent());
    await page.waitForFunction(() => 'tavla' in globalThis);
    const sdk = await page.evaluateHandle(makeApplication);
    await sdk.evaluate(
      async (application, ticket) => {
        globalThis.live = await application.joinRoom(ticket);
        live.bindHtmlElement(document.getElementById('board'));
      },
      { uuid: room, roomToken },
    );
    await label().toBe('displayer room');

    await page.evaluate(() => live.setGlobalState({ begun: true }));
    await settle(page);
    await page.evaluate(() => live.disconnect());

    await sdk.evaluate(
      async (application, ticket) => {
        globalThis.player = await application.replayRoom(ticket);
        player.bindHtmlElement(document.getElementById('board'));
        player.seekToProgressTime(0);
      },
      { room, roomToken },
    );
    await label().toBe('displayer player');
  },
  LESSON_TIMEOUT,
);

const FILM_ADDRESS = '/film.mp4';

/** By ranges: a browser can't seek in a file that comes only whole. */
async function openWithFilm(): Promise<Page> {
  const film = longMp4();
  const { page } = await people.open(services.running.address);
  await page.route(`**${FILM_ADDRESS}`, (route) => {
    // `bytes=500-` gives 500, and a request without a range starts at 0. An end in the range is
    // ignored: of 1,000 bytes, `bytes 500-999/1000` is answered.
    const from = Number(/\d+/.exec(route.request().headers().range ?? '0')![0]);
    const headers = { 'Content-Range': `bytes ${from}-${film.length - 1}/${film.length}` };
    return route.fulfill({ status: 206, headers, contentType: 'video/mp4', body: film.subarray(from) });
  });
  return page;
}

const filmOf = (page: Page) =>
  page.locator('.board-player video').evaluate(({ paused, currentTime }: HTMLVideoElement) => ({
    paused,
    currentTime,
  }));

/** Far from 0, so that a film which only runs from its start is found out. */
const FILM_START_S = 60;
/**
 * Added to the clock so that the recording reaches beyond the latest seek, 80 s after the film was
 * started.
 */
const FILM_RUN_MS = 115_000;

it(
  'plays, pauses and seeks a film on the board with the replay',
  async () => {
    const ticket = newRoom();
    const tom = await openWithFilm();
    await show(tom, 'live', ticket('tom'));
    const empty = await momentOf(tom);
    const place = { originX: -240, originY: -135, width: 480, height: 270 };
    const attributes = { src: FILM_ADDRESS };
    const id = await tom.evaluate((film) => live.insertPlugin('video2', film), { ...place, attributes });
    await tom.getByRole('slider').fill(String(FILM_START_S));
    await expect.poll(() => filmOf(tom)).toEqual({ paused: true, currentTime: FILM_START_S });
    const cued = await momentOf(tom);
    await tom.getByRole('button', { name: 'Play' }).click();
    // The clock time at which the film began to run. At a time t it stands at 60 + (t - since) /
    // 1000 seconds.
    const since = await tom.evaluate((film) => live.getPluginAttributes(film)!.since as number, id);
    await settle(tom);
    const { host } = services.running;
    // `host.now() - Date.now()` is the lead the clock has already, and the run comes on top: a
    // lead of 259,200,000 ms becomes 259,315,000.
    host.shiftClock(host.now() - Date.now() + FILM_RUN_MS);
    await tom.evaluate(() => live.disconnect());

    const amy = await openWithFilm();
    await show(amy, 'player', ticket('amy'));
    const seek = (time: number) =>
      amy.evaluate((to) => player.seekToProgressTime(to - player.beginTimestamp), time);
    const film = () => expect.poll(() => filmOf(amy));

    await seek(since + 20_000);
    // 60 + 20 = 80, give or take half a second. The film ran at this time of the lesson but stands
    // here, because the replay itself is not playing.
    await film().toEqual({ paused: true, currentTime: expect.closeTo(FILM_START_S + 20, 0) });
    expect(await amy.getByRole('button', { name: /Play|Pause/ }).count()).toBe(0);
    await seek(cued.time);
    await film().toEqual({ paused: true, currentTime: FILM_START_S });

    await amy.evaluate(() => player.play());
    await film().toSatisfy(({ paused, currentTime }) => !paused && currentTime > FILM_START_S + 1);
    // Both happen in one turn of the page, so the film has to stop within `pause()` and not on
    // some later event.
    const isStillAtOnce = await amy.evaluate(() => {
      player.pause();
      return document.querySelector('video')!.paused;
    });
    expect(isStillAtOnce).toBe(true);
    const now = await amy.evaluate(() => player.beginTimestamp + player.progressTime);
    await film().toEqual({
      paused: true,
      currentTime: expect.closeTo(FILM_START_S + (now - since) / 1000, 0),
    });

    await amy.evaluate(() => player.play());
    // Sought while playing: the film must jump to 60 + 80 = 140 s and run on.
    await seek(since + 80_000);
    await film().toSatisfy(({ paused, currentTime }) => !paused && currentTime > FILM_START_S + 80);
    await amy.evaluate(() => player.pause());
    // A time before the plugin was inserted, so the film has to go altogether.
    await seek(empty.time);
    await expect.poll(() => amy.locator('video').count()).toBe(0);
  },
  LESSON_TIMEOUT,
);
