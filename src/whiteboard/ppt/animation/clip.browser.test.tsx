/*
 * Checks in a real browser which parts of an animated shape can be seen, by asking what lies at
 * sample points instead of comparing style strings. This works because a clipped-away part of an
 * element isn't hit. One test holds the clock still in the middle of a filter; the other cuts a
 * picture of text into paragraphs. Both poll, since drawing follows a step only later.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { shape } from '../../../../local-services/files/testing/shapes';
import { clickStep } from '../../../../local-services/files/testing/timing';
import { slideData } from '../slide/testing/slide-data';
import { Stage } from '../slide/testing/stage';
import { behaviour, click, effect } from './testing/effects';

// Gives the real clock back to the test that follows.
afterEach(() => void vi.restoreAllMocks());

/** A box of 200 by 200 pixels as 4 rows of 4 samples: "#" where the browser finds one of `elements`. */
function samplesOf(root: HTMLElement, elements: HTMLElement[]): string {
  const { left, top } = root.getBoundingClientRect();
  // Elements that ignore the pointer would not be found at all.
  for (const element of elements) element.style.pointerEvents = 'auto';
  // Two on either side of the middle at 100, so no sample falls on the edge of a half-way wipe.
  const places = [20, 70, 130, 180];
  const hits = (x: number, y: number) =>
    document.elementsFromPoint(left + x, top + y).some((hit) => elements.includes(hit as HTMLElement));
  return places.map((y) => places.map((x) => (hits(x, y) ? '#' : '.')).join('')).join(' ');
}

// Turned and flipped shapes expect the same halves as upright ones: the direction is the slide's,
// not the shape's.
it.each([
  ['wipe(left)', 'in', '', '##.. ##.. ##.. ##..'],
  ['wipe(down)', 'in', '', '.... .... #### ####'],
  ['wipe(up)', 'out', '', '.... .... #### ####'],
  ['wipe(left)', 'in', 'rot="5400000" flipH="1"', '##.. ##.. ##.. ##..'],
  ['wipe(up)', 'in', 'rot="16200000" flipV="1"', '#### #### .... ....'],
  ['box(out)', 'in', '', '.... .##. .##. ....'],
  ['circle(in)', 'in', '', '#### #..# #..# ####'],
  ['plus(out)', 'in', '', '.##. #### #### .##.'],
  ['barn(inVertical)', 'in', '', '#..# #..# #..# #..#'],
  ['wheel(2)', 'in', '', '..## ..## ##.. ##..'],
])('%s %s %s is half way', async (filter, way, turn, samples) => {
  await page.viewport(960, 540);
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  const steps = [
    click(
      effect(way === 'in' ? 'entr' : 'exit', behaviour(`animEffect transition="${way}" filter="${filter}"`)),
    ),
  ];
  // `$&` puts the matched tag back, with the turn added behind it.
  const shapes = shape(2, [0, 0, 200, 200]).replace('<a:xfrm', `$& ${turn}`);
  const stage = new Stage(await slideData({ shapes, steps }));
  const screen = stage.join('teacher');
  screen.slide.changeStep(1);
  stage.deliver();
  // Moved on only after the step has begun at 0, so the effect stands half way.
  now.mockReturnValue(500);
  await expect.poll(() => samplesOf(screen.element, [screen.shape(2)])).toBe(samples);
});

it('builds text with an equation by paragraph, though it is one picture', async () => {
  await page.viewport(960, 540);
  const canvas = Object.assign(document.createElement('canvas'), { width: 200, height: 200 });
  // The first paragraph has two lines and takes three quarters of the box.
  for (const [top, height] of [
    [10, 60],
    [76, 64],
    [170, 20],
  ] as const)
    canvas.getContext('2d')!.fillRect(10, top, 100, height);
  const written = shape(2, [0, 0, 200, 200], { text: ['long', '', 'short'] });
  const pictured = shape(2, [0, 0, 200, 200], {
    text: ' ',
    fill: '<a:blipFill><a:blip r:embed="text"/></a:blipFill>',
  });
  const shapes = `<mc:AlternateContent><mc:Choice>${written}</mc:Choice><mc:Fallback>${pictured}</mc:Fallback></mc:AlternateContent>`;
  // Paragraphs count from 0 and the empty one counts too, so 2 is "short".
  const data = await slideData(
    { shapes, steps: [clickStep(2, { paragraph: 2 })] },
    { resources: { text: canvas.toDataURL() } },
  );
  const { element, slide } = new Stage(data).join('teacher');
  // Looked up afresh for each poll, because the shape is drawn once per paragraph.
  const samples = () => samplesOf(element, [...element.querySelectorAll<HTMLElement>('[data-sp-id]')]);
  // The sample rows at 20, 70 and 130 belong to the first paragraph; 180 belongs to the one still
  // hidden.
  await expect.poll(samples).toBe('#### #### #### ....');
  slide.changeStep(1);
  await expect.poll(samples).toBe('#### #### #### ####');
});
