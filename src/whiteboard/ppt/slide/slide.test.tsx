/*
 * Checks slides from the outside: several screens join one stage, a user steps, clicks or plays,
 * and the tests compare the records written and the shapes that show. Writes are held back until a
 * test delivers them, which lets it look at the time between a write and its return. Most cases
 * therefore act, deliver and then look, and leaving out the delivery is itself a check that
 * nothing is drawn early. The cases cover stepping and page turns, opening steps, triggers, film
 * times, links, previews and warped text.
 */
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { shape } from '../../../../local-services/files/testing/shapes';
import { clickStep, trigger } from '../../../../local-services/files/testing/timing';
import { behaviour, effect, opening } from '../animation/testing/effects';
import { RenderMode, stateOfNewDeck, type PptState } from './ppt-state';
import { slideData } from './testing/slide-data';
import { Stage } from './testing/stage';

// Several tests install fake timers and don't put the real ones back, so without this they would
// leak into the tests that follow.
afterEach(() => void vi.useRealTimers());

const shapes = [2, 3, 4, 5].map((id) => shape(id, [id * 100, 0, 90, 90]));
/**
 * Shape 5 has no step here and shows from the start: at step 0 the shapes shown are [5], at step 2
 * they are [2, 3, 5].
 */
const THREE = [clickStep(2), clickStep(3), clickStep(4)];
/**
 * The slide under test has index 1, not 0, so that there is a page before it whose last step can
 * be written.
 */
const at = (main: number, rest?: PptState): PptState => ({ 'deck-1': { sequenceSteps: { main } }, ...rest });

/** The shapes that show. */
const shown = (screen: ReturnType<Stage['join']>) =>
  [2, 3, 4, 5].filter((id) => screen.shape(id).style.visibility !== 'hidden');

async function stageOf(source: Parameters<typeof slideData>[0], state?: PptState) {
  const stage = new Stage(await slideData({ shapes, ...source }), state);
  // Set before any screen joins, because a slide that opens from a stored 0 writes as soon as it
  // is mounted.
  stage.holding = true;
  return stage;
}

describe('steps', () => {
  const here = { uuid: 'deck', pageIndex: 1 };
  const back = {
    'deck-0': { sequenceSteps: { main: -1 } },
    uuid: 'deck',
    pageIndex: 0,
    disableAutoPlay: false,
  };
  // Each row gives the steps, the stored record, the direction, the one record expected and the
  // page turns. A stored -1 is resolved before it is counted: with three steps it means 3, so
  // going back writes 2 and going on turns the page. Only the move from 1 to 0 sets
  // disableAutoPlay to true.
  it.each<[string, string[], PptState, number, PptState, [next: number, previous: number]]>([
    ['go on', THREE, {}, 1, at(1, { ...here, disableAutoPlay: false }), [0, 0]],
    ['go back to the start', THREE, at(1), -1, at(0, { ...here, disableAutoPlay: true }), [0, 0]],
    ['go back from "the last"', THREE, at(-1), -1, at(2, { ...here, disableAutoPlay: false }), [0, 0]],
    ['turn the page after the last', THREE, at(-1), 1, at(3, { ...here, disableAutoPlay: false }), [1, 0]],
    ['turn back to the end of the page before', THREE, at(0), -1, at(0, back), [0, 1]],
    [
      'are page turns on a still slide',
      [],
      {},
      1,
      { 'deck-1': { sequenceSteps: {} }, ...here, disableAutoPlay: false },
      [1, 0],
    ],
    ['are page turns on a still slide that was reached backwards', [], at(-1), -1, at(-1, back), [0, 1]],
  ])('%s', async (_name, steps, state, delta, written, turns) => {
    const stage = await stageOf({ steps }, state);
    const { slide, adapter } = stage.join('teacher');
    slide.changeStep(delta);
    expect(stage.writes).toEqual([written]);
    expect([adapter.onPageToNext, adapter.onPageToPrev].map(({ mock }) => mock.calls.length)).toEqual(turns);
  });

  it("all count for a quick hand, show only when they are back, and survive a film's time", async () => {
    const stage = await stageOf({ steps: THREE });
    const [teacher, student] = [stage.join('teacher'), stage.join('student')];
    teacher.slide.changeStep(1);
    teacher.slide.changeStep(1);
    // Both writes are still on their way, so the screen stays at step 0 although the record to
    // come is already at 2.
    expect(shown(teacher)).toEqual([5]);
    stage.deliver(1);
    // One write is back and one is pending. The step is counted from the pending 2 and becomes 3;
    // counted from the drawn 1 it would repeat 2.
    teacher.slide.changeStep(1);
    teacher.slide.setMediaState({ playing: true, currentTime: 1 }, '9');
    stage.deliver();
    expect([teacher, student, stage.join('late')].map(shown)).toEqual(Array(3).fill([2, 3, 4, 5]));
    student.slide.changeStep(-1);
    stage.deliver();
    teacher.slide.changeStep(-1);
    stage.deliver();
    expect(stage.steps).toEqual({ main: 1 });
  });

  it('that the host refused are not built upon', async () => {
    const stage = await stageOf({ steps: THREE });
    const { slide, adapter } = stage.join('student');
    adapter.setState.mockImplementationOnce(() => {
      throw new Error('read only');
    });
    expect(() => slide.changeStep(1)).toThrow('read only');
    // The failed write was dropped from the pending ones, so this click writes step 1 again and
    // not step 2.
    slide.changeStep(1);
    expect(stage.writes).toMatchObject([at(1)]);
  });

  // The look is the visibility or, if that is empty, the opacity: '0' is the start of the fade,
  // 'hidden' means step 0 and '' that the effect is over. Only the slide stored at 0 with
  // disableAutoPlay false has to write, since it moves itself on to step 1.
  it.each<[string, PptState, string, number]>([
    ['plays on a slide that is new', {}, '0', 0],
    ['plays, and is written, after a page turn', at(0, { disableAutoPlay: false }), '0', 1],
    ['stays away after a step back', at(0, { disableAutoPlay: true }), 'hidden', 0],
    ['is over on a slide that is reached backwards', at(-1), '', 0],
  ])('an opening step %s', async (_name, state, look, writes) => {
    vi.useFakeTimers();
    const steps = [opening(effect('entr', behaviour('animEffect filter="fade"')))];
    const stage = await stageOf({ steps }, state);
    const { style } = stage.join('teacher').shape(2);
    expect([style.visibility || style.opacity, stage.writes.length]).toEqual([look, writes]);
  });
});

it('a trigger goes round, rewinds without undoing a step, and leaves no timer', async () => {
  vi.useFakeTimers();
  const stage = await stageOf(
    { steps: [clickStep(2)], triggers: [trigger(5, [clickStep(3), clickStep(4)])] },
    at(0),
  );
  const teacher = stage.join('teacher');
  const clickTrigger = () => {
    teacher.shape(5).click();
    stage.deliver();
    return shown(teacher);
  };
  // The trigger has two steps, so its third click wraps from 2 to 0 and hides shapes 3 and 4
  // again. That drop to 0 starts the 80 ms pause before the rewind to step 1.
  expect([clickTrigger(), clickTrigger(), clickTrigger()]).toEqual([[3, 5], [3, 4, 5], [5]]);
  // This step is still undelivered when the rewind fires. The rewind must build on it, or it would
  // write main back to 0.
  teacher.slide.changeStep(1);
  vi.advanceTimersByTime(80);
  stage.deliver();
  expect(stage.steps).toEqual({ main: 1, 5: 1 });
  clickTrigger();
  // Wraps to 0 once more, so that a rewind is pending when the screen leaves; unmounting has to
  // clear it.
  clickTrigger();
  const written = stage.writes.length;
  teacher.leave();
  vi.advanceTimersByTime(0);
  expect([vi.getTimerCount(), stage.writes.length]).toEqual([0, written]);
});

it('a deck that begins anew on its first page plays no trigger by itself', async () => {
  vi.useFakeTimers();
  const triggers = [trigger(5, [clickStep(3)])];
  const stage = await stageOf({ triggers }, { 'deck-1': { sequenceSteps: { 5: 1 } } });
  const teacher = stage.join('teacher');
  expect(shown(teacher)).toEqual([2, 3, 4, 5]);
  // The new deck's entry for this slide is empty. The trigger falls from 1 to 0 as in a wrap, but
  // no 0 is stored, and that is how the slide knows not to rewind.
  teacher.draw({ pptState: stateOfNewDeck(stage.state, 'deck') });
  await vi.runAllTimersAsync();
  expect([shown(teacher), stage.writes]).toEqual([[2, 4, 5], []]);
});

it('writes no whole record for a film that only runs on', async () => {
  const stage = await stageOf({});
  const { slide, adapter } = stage.join('teacher');
  const setMediaTime = vi.fn<() => void>();
  Object.assign(adapter, { setMediaTime });
  // The index serves as the time. The first call makes the teacher the controlling user and needs
  // the whole record, the second only moves the time to 1, and the third stops the film at 2 and
  // is written whole again.
  for (const [currentTime, playing] of [true, true, false].entries())
    slide.setMediaState({ playing, currentTime }, '9');
  expect(setMediaTime.mock.calls).toEqual([['deck', 1, '9', 1]]);
  expect(stage.writes.map(({ mediaStates }) => mediaStates?.['deck-1']?.[9]?.currentTime)).toEqual([0, 2]);
});

it('follows links to slides only', async () => {
  const stage = await stageOf({
    relations: [
      ['slide', 'slide', '../slides/slide12.xml'],
      ['web', 'hyperlink', 'https://example.com/slide3.html'],
      ['layout', 'slideLayout', '../slideLayouts/slideLayout1.xml'],
    ],
  });
  const { slide, adapter } = stage.join('teacher');
  // The web address has a slide number but doesn't end in .xml, and in slideLayout1.xml no digit
  // follows "slide" directly, so only slide12.xml gives a page.
  for (const id of ['slide', 'web', 'layout', 'none']) slide.onHyperLinkClick(id);
  expect(adapter.onPageJumpTo.mock.calls).toEqual([['deck', 12]]);
});

it('a preview shows each step as it ends, and has no place for control bars', async () => {
  const stage = await stageOf({ steps: [clickStep(2, { effect: 'fade' })] });
  const [normal, preview] = [stage.join('a'), stage.join('b', { renderMode: RenderMode.Preview })];
  normal.slide.changeStep(1);
  stage.deliver();
  const hasHost = ({ element }: typeof normal) =>
    element.innerHTML.includes('id="pennet-media-controller-portal-deck"');
  expect([normal, preview].map(hasHost)).toEqual([true, false]);
  // Read right after delivery, the normal screen is at the start of the fade while the preview has
  // no opacity set. A hidden shape could look the same, hence the last check.
  expect([normal, preview].map((screen) => screen.shape(2).style.opacity)).toEqual(['0', '']);
  expect(shown(preview)).toContain(2);
});

it.each(['textPlain', 'textRingOutside'])('a paragraph warped as %s waits for its step', async (preset) => {
  // There is no canvas here to measure text with.
  const canvas = vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(null);
  onTestFinished(() => canvas.mockRestore());
  const warped = shape(2, [0, 0, 90, 90], { text: '7' }).replace(
    '<a:bodyPr/>',
    `<a:bodyPr><a:prstTxWarp prst="${preset}"/></a:bodyPr>`,
  );
  const stage = await stageOf({ shapes: warped, steps: [clickStep(2, { paragraph: 0 })] });
  const screen = stage.join('teacher');
  // The paragraph is hidden inside the text body, not the shape as a whole, so the shape's own
  // visibility would tell nothing.
  const isHidden = () => screen.shape(2).querySelector('.txBody [style*="visibility: hidden"] span') !== null;
  expect(isHidden()).toBe(true);
  screen.slide.changeStep(1);
  stage.deliver();
  await expect.poll(isHidden).toBe(false);
  expect(screen.shape(2).textContent).toBe('7');
});
