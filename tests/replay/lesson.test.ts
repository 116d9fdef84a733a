import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { clickStep, makeDeck, shape, text } from '../../local-services/files/testing/deck';
import { publishDeck } from '../../local-services/files/testing/publish';
import { Person } from '../../local-services/testing/person';
import { startRestartable, type Restartable } from '../../local-services/testing/restartable';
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
  await expect.poll(async () => picture === (picture = await pictureOf(page))).toBe(true);
  return picture;
}

async function momentOf(page: Page): Promise<Moment> {
  const picture = await stillPictureOf(page);
  await settle(page);
  const time = services.running.host.now();
  await expect.poll(() => services.running.host.now()).toBeGreaterThan(time);
  return { time, picture };
}

async function attend(name: string, role: Role) {
  const person = await new Person(services.running, name, CLASS, role).join();
  const { boardId, boardToken } = ((await person.checkIn()).data as unknown as CheckIn).board;
  return { person, ticket: { room: boardId, roomToken: boardToken } };
}

/** What somebody gets who asks for the class's board days later. */
async function ticketAfterDays(user: string): Promise<Ticket> {
  const { address, host } = services.running;
  await fetch(`${address}/test/clock`, { method: 'POST', body: JSON.stringify({ offset: DAYS_MS }) });
  const headers = { 'x-orvana-token': host.tokens.sign('rtm', { user }) };
  const reply = await fetch(`${address}/v5/classes/${CLASS}/boards`, { headers });
  const [board] = ((await reply.json()) as ClassBoardsReply).boards;
  return { room: board!.boardId, roomToken: board!.replayToken };
}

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
  await take('rectangle');
  const written = await momentOf(page);

  const { scenes } = await publishDeck(services.running, DECK);
  await page.evaluate((slides) => {
    live.putScenes('/deck', slides);
    live.setScenePath('/deck/1');
    live.scalePptToFit();
  }, scenes);
  await page.getByText('Steps').waitFor();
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
    const seek = (...moments: Moment[]) =>
      page.evaluate(
        (times) => times.forEach((time) => player.seekToProgressTime(time - player.beginTimestamp)),
        moments.map(({ time }) => time),
      );

    await page.evaluate(() => player.play());
    await page.waitForFunction(() => document.querySelector('textarea')?.value === '2 + 2 = 4');
    await page.evaluate(() => player.pause());
    await phase().toBe('pause');
    const paused = {
      picture: await stillPictureOf(page),
      time: await page.evaluate(() => player.beginTimestamp + player.progressTime),
    };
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

    const untouched = await momentOf(tom.page);
    expect(await page.evaluate(areAlike, [stepped.picture, untouched.picture])).toBe(true);
    expect(await tom.page.evaluate(() => live.state.roomMembers.length)).toBe(1);
    await tom.page.evaluate(() => live.disconnect());

    expect((await teacher.person.edu('PUT', `states/${ClassPhase.closed}`)).code).toBe(0);
    await services.restart();
    const ticket = await ticketAfterDays(teacher.person.uuid);
    await page.reload();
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
