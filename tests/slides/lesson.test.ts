/*
 * Plays lessons through the classroom's own interface: tom, the teacher, uploads a deck built in
 * memory and steps through it, while the screens are read until they agree. A person is brought
 * into a room by arrive, the helpers from ./slides act, and allRead, allShow and filmTogether poll
 * the text, the colour in the middle and the film. Both tests are one long run in which a step
 * starts from the page and step that the last one left, so their order matters. Some requests are
 * blocked on purpose, to see slides with pieces missing.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import {
  clickStep,
  film,
  makeDeck,
  picture,
  shape,
  text,
  trigger,
} from '../../local-services/files/testing/deck';
import { smallMp4, smallPng } from '../../local-services/files/testing/media';
import { drag, middleColour } from '../courseware/disk';
import { usePeople, useServices } from '../support/use';
import { backward, clickAt, comeIn, forward, pointOf, readSlide, sheetOf, showDeck } from './slides';

const services = useServices();
const people = usePeople();

const LESSON_TIMEOUT = 180_000;
/** Seconds by which two screens may differ in a film. */
const FILM_GAP = 1.5;

/**
 * Takes shape id 2, so the other shapes of a titled slide count from 3; steps and triggers name
 * their shapes by these ids.
 */
const title = (words: string) => text(2, [60, 30, 840, 70], words);

/**
 * Boxes are left, top, width and height on a slide of 960 by 540. The link [660, 120, 240, 90] has
 * its middle at 660 + 120 = 780 and 120 + 45 = 165, where the test clicks; a box moved here needs
 * its clicks moved too.
 */
const DECK = makeDeck(
  [
    {
      shapes: [
        title('Steps'),
        shape(3, [60, 120, 300, 90], { text: 'box' }),
        text(4, [60, 300, 600, 150], ['one', 'two']),
      ],
      steps: [clickStep(3), clickStep(4, { paragraph: 0 }), clickStep(4, { paragraph: 1, effect: 'wipe' })],
    },
    {
      background: '00AA00',
      shapes: [
        title('Clicks'),
        shape(3, [60, 120, 240, 90], { text: 'ask' }),
        shape(4, [60, 400, 240, 90], { text: 'answer' }),
        shape(5, [660, 120, 240, 90], { text: 'on', jumpTo: 5 }),
      ],
      triggers: [trigger(3, [clickStep(4)])],
    },
    [picture(3, [0, 0, 960, 540], 'blue.png'), title('Blue')].join(''),
    title('Far'),
    [title('Film'), film(3, [160, 120, 640, 360], 'film.mp4')].join(''),
  ],
  { media: { 'film.mp4': smallMp4(), 'blue.png': smallPng({ color: [0, 0, 0xaa] }) } },
);

const MISSING = "This slide can't be loaded";

async function arrive(name: string, room: string, allow?: RegExp): Promise<Page> {
  const { page } = await people.open(services().origin, { allow });
  await comeIn(page, { name, room, role: name === 'tom' ? 'Teacher' : 'Student' });
  return page;
}

/**
 * Compares the whole list of visible lines, in order, so text that shows before its step fails the
 * check as much as text that is missing.
 */
const allRead = (pages: Page[], ...lines: string[]) =>
  expect.poll(() => Promise.all(pages.map((page) => readSlide(page)))).toEqual(pages.map(() => lines));

const allShow = (pages: Page[], colour: string) =>
  expect.poll(() => Promise.all(pages.map(middleColour))).toEqual(pages.map(() => colour));

/** Counts the frames in which the board has no slide, from now on. */
const countBlankFrames = (page: Page) =>
  page.evaluateHandle(() => {
    const frames = { blank: 0 };
    const look = () => {
      if (!document.querySelector('#pennet .ppt-layers')) frames.blank++;
      requestAnimationFrame(look);
    };
    look();
    // The handle keeps pointing at this object in the page, so reading it later gives the count up
    // to then; a plain evaluate would only copy its first value.
    return frames;
  });

const filmAt = (page: Page) =>
  sheetOf(page)
    .locator('video')
    .evaluate(({ paused, currentTime }: HTMLVideoElement) => ({
      paused,
      currentTime,
      at: Date.now() / 1000,
    }));

/** Waits until the film runs or rests on all screens at one place, and gives the first screen's. */
async function filmTogether(pages: Page[], paused: boolean): Promise<number> {
  const gap = async () => {
    const films = await Promise.all(pages.map(filmAt));
    // Infinity never passes the limit, so the poll goes on while any film is still in the other
    // state.
    if (films.some((one) => one.paused !== paused)) return Infinity;
    // Running films are read at slightly different moments, so their starting times are compared:
    // 5.0 s at clock 100 and 5.3 s at clock 100.3 both give -95, a gap of 0.
    const places = films.map(({ currentTime, at }) => (paused ? currentTime : currentTime - at));
    return Math.max(...places) - Math.min(...places);
  };
  await expect.poll(gap).toBeLessThan(FILM_GAP);
  return (await filmAt(pages[0]!)).currentTime;
}

it(
  'goes through a deck together: steps, pages, a trigger, ink, a jump and a film',
  async () => {
    // Her line is bad: what a slide needs besides its text fails at first.
    const [pictures, films] = [/\.png/, /\.(mp4|zip)/];
    const [tom, amy] = [await arrive('tom', 'deck'), await arrive('amy', 'deck', /\.(png|mp4|zip)/)];
    // An aborted route fails with net::ERR_FAILED, not the net::ERR_ABORTED that Person overlooks,
    // so amy needs the same endings in her allow pattern.
    for (const files of [pictures, films]) await amy.context().route(files, (route) => route.abort());
    await showDeck(tom, 'Lesson', DECK);
    await allRead([tom, amy], 'Steps');
    const frames = await countBlankFrames(amy);
    await forward(tom);
    await allRead([tom, amy], 'Steps', 'box');
    await forward(tom);
    await allRead([tom, amy], 'Steps', 'box', 'one');

    const all = [tom, amy, await arrive('bob', 'deck')];
    // Bob comes after two steps and has to find them done.
    await allRead(all, 'Steps', 'box', 'one');
    await forward(tom);
    await forward(tom);
    await allRead(all, 'Clicks', 'ask', 'on');
    await backward(tom);
    // Going back onto a page shows it with all its steps done, not as it first appears.
    await allRead(all, 'Steps', 'box', 'one', 'two');
    await backward(tom);
    await allRead(all, 'Steps', 'box', 'one');
    await forward(tom);
    await forward(tom);
    await allRead(all, 'Clicks', 'ask', 'on');

    // Neither a student nor a pen follows the link.
    await clickAt(amy, 780, 165);
    await tom.getByRole('button', { name: 'Pencil' }).click();
    await drag(tom, [-80, 0], [80, 0]);
    await allShow(all, 'FC3A3F');
    await clickAt(tom, 780, 165);
    await forward(tom);
    // Page 3 shows that no click on the link counted, since it leads to page 5. The triggered
    // answer is no step of forward either, or the page would still be Clicks.
    await allRead(all, 'Blue');
    // The blue can reach amy only by a new try at the picture, while she stays on the page.
    await amy.context().unroute(pictures);
    await allShow(all, '0000AA');
    await backward(tom);
    await allRead(all, 'Clicks', 'ask', 'on');
    await allShow(all, 'FC3A3F');

    await tom.getByRole('button', { name: 'selector' }).click();
    await clickAt(tom, 180, 165);
    await allRead(all, 'Clicks', 'ask', 'answer', 'on');
    await clickAt(tom, 700, 190);
    await allRead(all, 'Film');
    expect(await frames.evaluate(({ blank }) => blank)).toBe(0);
    await amy.context().unroute(films);

    await clickAt(tom, 480, 200);
    await filmTogether(all, false);
    await tom.mouse.move(...(await pointOf(tom, 480, 220)));
    await tom.getByRole('button', { name: 'pause', exact: true }).click();
    expect(await filmTogether(all, true)).toBeGreaterThan(0);
    const bar = tom.getByRole('slider', { name: 'seek' });
    const { width, height } = (await bar.boundingBox())!;
    await bar.click({ position: { x: width * 0.4, y: height / 2 } });
    // The film was paused, and filmTogether waits here for running ones, so the click on the bar
    // has to start it as well as move it.
    expect(await filmTogether(all, false)).toBeGreaterThanOrEqual(3.9);

    // The film doesn't set off by itself when its page comes again.
    await backward(tom);
    await allRead(all, 'Far');
    await forward(tom);
    await allRead(all, 'Film');
    // Polled from outside too: resting films can agree on a place before they are back at the one
    // where they were left.
    await expect.poll(() => filmTogether(all, true)).toBeGreaterThanOrEqual(3.9);
  },
  LESSON_TIMEOUT,
);

it(
  'steps over a page that fails, and counts every click of a quick hand',
  async () => {
    const tom = await arrive('tom', 'broken', /slide2\.xml|\.zip/);
    // For the worker too, and the package has the page as well.
    await tom.context().route('**/*.zip', (route) => route.abort());
    await tom.context().route('**/slide2.xml', (route) => route.abort());
    let release = () => {};
    // The promise runs its function at once, so release is already the real one when the route
    // below is set.
    const slow = new Promise<void>((resolve) => (release = resolve));
    await tom.context().route('**/slide4.xml', (route) => slow.then(() => route.continue()));
    const built = {
      shapes: text(2, [60, 300, 600, 150], ['a', 'b', 'c']),
      steps: [0, 1, 2].map((paragraph) => clickStep(2, { paragraph })),
    };
    await showDeck(
      tom,
      'Six',
      makeDeck([...['First', 'Second', 'Third'].map(title), built, title('Fifth'), built]),
    );
    await allRead([tom], 'First');

    await forward(tom);
    await allRead([tom], MISSING);
    await forward(tom);
    await allRead([tom], 'Third');
    await tom.context().unroute('**/slide2.xml');
    await backward(tom);
    // The package is still blocked, so the page that failed has to be fetched again by itself.
    await allRead([tom], 'Second');

    // Within one frame, and while the fourth page is held up: on to the last page, and two steps back there.
    await tom.evaluate(
      (names) =>
        names.forEach((name) =>
          document.querySelector<HTMLElement>(`.board-zoom [aria-label=${name}]`)!.click(),
        ),
      [...Array<string>(10).fill('forward'), 'back', 'back'],
    );
    // Release waits for the counter to reach page 4, so that the clicks are known to have met a
    // page that hadn't loaded.
    await tom.getByText('4/6').waitFor();
    release();
    await tom.getByText('6/6').waitFor();
    // From page 2, ten clicks forward are page 3, page 4, its a, b and c, page 5, page 6 and its
    // a, b and c; two back leave a. With one forward lost, the list would be empty.
    await expect.poll(() => readSlide(tom)).toEqual(['a']);
  },
  LESSON_TIMEOUT,
);
