/*
 * Plays small decks through `SlidePlayer` on a fake clock and compares the values that its manager
 * holds at chosen moments. Most tests build steps from XML snippets, move the player to a step,
 * advance the clock and read the values by key. The last two need no player: they check the
 * formula parser and the cutting of pictured text directly. `frames.ts` keeps its state at module
 * level, so each test has to leave no running player behind.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { emu, shape } from '../../../../local-services/files/testing/shapes';
import { clickStep, trigger } from '../../../../local-services/files/testing/timing';
import { slideData } from '../slide/testing/slide-data';
import { parseFormula } from './formula';
import { bandsOf } from './pictured-text';
import { SlidePlayer } from './player';
import type { Cue } from './sequence';
import { behaviour, click, command, effect, keyFrames, soundOf } from './testing/effects';
import type { AnimatedValues } from './values';

/** Ms. */
const FRAME = 10;

beforeEach(() => {
  // Has to come first: the stub below reads `clearTimeout` at once and must get the fake one,
  // which knows the ids that the fake `setTimeout` hands out.
  vi.useFakeTimers();
  // A frame comes every 10 ms. The moments checked are multiples of that, so a frame falls exactly
  // on them and the expected values need no tolerance.
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw, FRAME));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
});
const players: SlidePlayer[] = [];
afterEach(() => {
  // The players stop while the fakes are still in place. A request left over in `frames.ts` would
  // keep `addAnimation` from asking for a frame in the next test, as it asks only when none is
  // pending.
  for (const player of players.splice(0)) player.stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

// The centre of shape 2 is at a quarter of the slide's width and at half its height.
const SHAPES = [shape(2, [144, 216, 192, 108], { text: ['one two', 'three'] }), shape(3, [0, 0, 96, 54])];

async function play(steps: string[], triggers: string[] = []) {
  const { animations } = await slideData({ shapes: SHAPES, steps, triggers });
  const player = new SlidePlayer(animations, {}, true);
  players.push(player);
  // Moves the clock on by `ms` and then reads, so calls in a row add up; 0 reads the present
  // values.
  const valuesAfter = (ms: number, key = '2') => {
    vi.advanceTimersByTime(ms);
    return player.manager.valuesOf(key);
  };
  return { player, animations, valuesAfter };
}

/**
 * One run takes 1000 ms. Expected angles are shares of 6000000: half a run gives 3000000, and with
 * `accel` at 100% half the time gives only a quarter, 1500000.
 */
const spin = behaviour('animRot by="6000000"');
const fade = (way: string, part = '') =>
  behaviour(`animEffect transition="${way}" filter="fade"`, { time: 'dur="1000"', part });
/**
 * Numbers in a path are shares of the slide, which is 960 by 540 here: 0.5 to the right is 480.
 */
const path = (text: string) => behaviour(`animMotion path="${text}"`);
const RED = '<p:to><a:srgbClr val="FF0000"/></p:to>';
const paragraph = (index: number) => `<p:txEl><p:pRg st="${index}" end="${index}"/></p:txEl>`;

describe('an effect', () => {
  // Each row has a name, the effect and the exact values by milliseconds since the click; a value
  // that is back at rest is expected to be missing. For the flight, the centre starts at 1 + 0.2 /
  // 2 = 1.1 of the height and rests at 0.5, so it is 0.6 * 540 = 324 too low. For the straight
  // path, the pieces are 108 and 324 long, 432 in all, so half the time gives 216: 108 to the
  // right, then 108 down.
  it.each<[string, string, Record<number, AnimatedValues>]>([
    [
      'fades in',
      effect('entr', fade('in')),
      { 250: { visible: true, opacity: 0.25 }, 1000: { visible: true } },
    ],
    ['fades out', effect('exit', fade('out')), { 250: { opacity: 0.75 }, 1000: { visible: false } }],
    [
      'flies in from below the slide',
      effect('entr', keyFrames('ppt_y', [0, '1+#ppt_h/2'], [1, '#ppt_y'])),
      { 0: { visible: true, translateY: emu(324) }, 500: { visible: true, translateY: emu(162) } },
    ],
    [
      'zooms',
      effect('emph', keyFrames('ppt_w', [0, '0'], [1, '#ppt_w'])),
      { 500: { scaleX: 0.5 }, 1000: {} },
    ],
    [
      'follows a formula to its last frame',
      effect('emph', keyFrames('ppt_x', [0, '0', '#ppt_x+sin(pi*$)/4'], [1, '1'])),
      { 500: { translateX: emu(240) }, 1000: {} },
    ],
    [
      'moves by an amount',
      effect('emph', behaviour('anim by="(#ppt_w*2)"', { attribute: 'ppt_x' })),
      { 1000: { translateX: emu(384) } },
    ],
    [
      'goes along a path at an even speed',
      effect('path', path('M 0 0 L 0.1125 1E-9 l 0 0.6 E')),
      { 250: { translateX: emu(108) }, 500: { translateX: emu(108), translateY: emu(108) } },
    ],
    [
      'goes along a curve',
      effect('path', path('M 0 0 C 0 0.4 0.5 0.4 0.5 0 E')),
      { 500: { translateX: emu(240), translateY: emu(162) } },
    ],
    [
      'grows and shrinks back',
      effect(
        'emph',
        behaviour('animScale', { time: 'dur="500" autoRev="1"', content: '<p:by x="200000" y="100000"/>' }),
      ),
      { 500: { scaleX: 2 }, 750: { scaleX: 1.5 }, 1000: {} },
    ],
    ['speeds up', effect('emph', spin, { time: 'accel="100000"' }), { 500: { rotate: 1500000 } }],
    [
      'runs backwards',
      effect('emph', spin, { time: 'spd="-100000"' }),
      { 250: { rotate: 4500000 }, 1000: {} },
    ],
    [
      'repeats and rewinds',
      effect('emph', spin, { time: 'repeatCount="2000" fill="remove"' }),
      { 1500: { rotate: 3000000 }, 2000: {} },
    ],
    [
      'waits for the one before it, and for its own delay',
      effect('entr', fade('in'), { after: 2000, delay: 500 }),
      { 2490: { visible: false }, 3000: { visible: true, opacity: 0.5 } },
    ],
    [
      'changes a fill',
      effect('emph', behaviour('animClr', { attribute: 'fillcolor', content: RED })),
      {
        500: { fillcolor: 'color-mix(in srgb, rgba(255, 0, 0, 1) 50.0%, rgba(79, 129, 189, 1))' },
        1000: { fillcolor: 'rgba(255, 0, 0, 1)' },
      },
    ],
    [
      'of an unknown kind appears',
      effect('entr', behaviour('animEffect filter="new"')),
      { 0: { visible: true } },
    ],
    [
      'of an unknown kind disappears',
      effect('exit', behaviour('animEffect filter="new"')),
      { 0: { visible: false } },
    ],
  ])('%s', async (_name, xml, moments) => {
    const { player, valuesAfter } = await play([click(xml)]);
    const began = performance.now();
    player.moveTo({ main: 1 });
    // Whole-number keys of an object come in ascending order, so the clock only goes forward. Each
    // wait is counted from `began`, not from the moment before.
    for (const [at, values] of Object.entries(moments))
      expect(valuesAfter(began + Number(at) - performance.now()), `at ${at} ms`).toEqual(values);
  });

  it('builds by paragraph and by word, and dims what has been read', async () => {
    // Belongs to the first paragraph's entrance but waits for the next click, so the colour may
    // show only once step 2 is reached.
    const dim = behaviour('animClr', {
      attribute: 'ppt_c',
      content: RED,
      part: paragraph(0),
      time: 'masterRel="nextClick"',
    });
    // Each word starts half a duration after the one before it, here 500 ms. After 250 ms the
    // first is at 0.25 and the second still hidden; after 750 ms they are at 0.75 and 0.25.
    const head = '<p:iterate type="wd"><p:tmPct val="50000"/></p:iterate>';
    const { player, animations, valuesAfter } = await play([
      click(effect('entr', fade('in', paragraph(0)), { head, side: dim })),
      clickStep(2, { paragraph: 1 }),
    ]);
    const [run] = animations.pieces.values();
    const of = (...keys: string[]) => keys.map((key) => valuesAfter(0, key));
    const words = [run!.parts[0]!.key, run!.parts[2]!.key];
    // The shape as a whole has no values because no effect targets its own key; only its
    // paragraphs and their pieces are animated.
    expect(of('2', '2/0', '2/1')).toEqual([undefined, { visible: false }, { visible: false }]);
    player.moveTo({ main: 1 });
    valuesAfter(250);
    expect(of('2/0', ...words)).toEqual([{ visible: true }, { opacity: 0.25 }, { visible: false }]);
    valuesAfter(500);
    expect(of(...words, run!.key)).toEqual([{ opacity: 0.75 }, { opacity: 0.25 }, {}]);
    player.moveTo({ main: 2 });
    // The click comes at 750 ms, before the second word is done. Both words must be finished at
    // once, without the clock moving on.
    expect(of(...words, run!.key)).toEqual([{}, {}, { textcolor: 'rgba(255, 0, 0, 1)' }]);
  });
});

describe('the player', () => {
  it('shows the same picture for a step, whichever way it was reached', async () => {
    const steps = [
      click(effect('entr', fade('in'))),
      click(effect('path', path('M 0 0 L 0.5 0 E')), effect('emph', spin, { after: 1000 })),
      clickStep(3, { effect: 'wipe', exit: true }),
      click(effect('emph', spin)),
    ];
    const { player, animations } = await play(steps);
    const picture = ({ manager }: SlidePlayer) => ['2', '3'].map((key) => manager.valuesOf(key));
    const joining = (main: number) => picture(new SlidePlayer(animations, { main }, true));
    // Each click comes 100 ms after the last, so steps are cut short while their effects still
    // run.
    for (const main of [1, 2, 3, 4]) {
      player.moveTo({ main });
      vi.advanceTimersByTime(100);
    }
    // Ends only when no timer is left, so it also shows that the player stops asking for frames.
    // Shape 2 is then moved by 0.5 * 960 = 480 and turned twice, 2 * 6000000.
    vi.runAllTimers();
    expect(picture(player)).toEqual([
      { visible: true, translateX: emu(480), rotate: 12000000 },
      { visible: false },
    ]);
    // Going back must give what a new player shows that starts at that step, and must do so at
    // once: no timer may be pending. Step 4 comes first to cover a move to the present step, and 0
    // is the slide before any click.
    for (const main of [4, 3, 2, 1, 0]) {
      player.moveTo({ main });
      expect(picture(player)).toEqual(joining(main));
      expect(vi.getTimerCount()).toBe(0);
    }
  });

  it('tells only of what moves, and asks for no frame during a delay or afterwards', async () => {
    // Spies on the stub from `beforeEach` and still calls through to it, so frames go on as usual.
    const frames = vi.spyOn(globalThis, 'requestAnimationFrame');
    const { player } = await play(
      [click(effect('emph', spin, { delay: 5000 }))],
      [trigger(2, [clickStep(3)])],
    );
    const [moving, still] = [vi.fn<() => void>(), vi.fn<() => void>()];
    player.manager.subscribe('2', moving);
    player.manager.subscribe('3', still);
    player.moveTo({ main: 1 });
    vi.advanceTimersByTime(4900);
    expect(frames).not.toHaveBeenCalled();
    // The clock is now at 6100 ms, past the end of the effect at 6000. Shape 2 was told once for
    // each frame of its 1000 ms, 100 times; shape 3 waits for a trigger that nobody clicks, so its
    // listener stays silent.
    vi.advanceTimersByTime(1200);
    expect([moving.mock.calls.length, still.mock.calls.length, vi.getTimerCount()]).toEqual([
      1000 / FRAME,
      0,
      0,
    ]);
  });

  it('repeats until the next click, also for who joins late', async () => {
    const head = '<p:endCondLst><p:cond evt="onNext"/></p:endCondLst>';
    const { animations } = await play([
      click(effect('emph', spin, { time: 'repeatCount="indefinite"', head })),
      clickStep(3),
    ]);
    const late = new SlidePlayer(animations, { main: 1 }, true);
    late.moveTo({ main: 1 });
    // Seven and a half runs: the whole ones leave nothing behind, and the half gives 3000000.
    vi.advanceTimersByTime(7500);
    expect(late.manager.valuesOf('2')).toEqual({ rotate: 3000000 });
    late.moveTo({ main: 2 });
    vi.advanceTimersByTime(100);
    // The next click ends the repeating, takes the rotation away and leaves no timer running.
    expect([late.manager.valuesOf('2'), vi.getTimerCount()]).toEqual([{}, 0]);
  });

  // When the repeating is cut off, the spin goes but the visibility has to stay. Otherwise an
  // entrance would hide its shape again and an exit would bring it back.
  it.each([
    ['entr', 'visible'],
    ['exit', 'hidden'],
  ])('an "%s" that repeats until the next click leaves its shape %s', async (kind, state) => {
    const head = '<p:endCondLst><p:cond evt="onNext"/></p:endCondLst>';
    const content = `<p:to><p:strVal val="${state}"/></p:to>`;
    const set = behaviour('set', { attribute: 'style.visibility', content });
    const { player, valuesAfter } = await play([
      click(effect(kind, set + spin, { time: 'repeatCount="indefinite"', head })),
      clickStep(3),
    ]);
    player.moveTo({ main: 1 });
    player.moveTo({ main: 2 });
    expect(valuesAfter(100)).toEqual({ visible: state === 'visible' });
  });

  it.each(['fade', 'wipe(up)'])(
    'an entrance undoes an exit by %s that holds its last frame',
    async (name) => {
      const { player, valuesAfter } = await play([
        click(effect('exit', behaviour(`animEffect transition="out" filter="${name}"`))),
        click(effect('entr', fade('in')), effect('entr', spin)),
      ]);
      player.moveTo({ main: 1 });
      // Twice the length of the exit, so it is over and only its held last frame is in effect.
      valuesAfter(2000);
      player.moveTo({ main: 2 });
      // Half way through, the opacity comes from the new fade alone, and nothing of the fade or
      // wipe before it may show as a further value.
      expect(valuesAfter(500)).toEqual({ visible: true, opacity: 0.5, rotate: 3000000 });
    },
  );

  it('gives cues on time, skips the sounds of a quick hand but not its films, and takes them back', async () => {
    // The sound starts with its effect, 300 ms after the click, which leaves time to click on
    // before it rings.
    const ringing = (id: string) => effect('emph', spin, { delay: 300, side: soundOf(id) });
    const { player } = await play([
      click(ringing('a')),
      click(ringing('b'), command('playFrom(2.5)')),
      click(ringing('c')),
    ]);
    const cues: Cue[] = [];
    player.onCue((cue) => cues.push(cue));
    player.moveTo({ main: 1 });
    // Passes over steps 1 and 2 before their delays are over. The sounds "a" and "b" must never
    // ring, while the film that step 2 starts must still play.
    player.moveTo({ main: 3 });
    vi.advanceTimersByTime(290);
    // `splice(0)` empties the list, so the next check sees only newer cues. `toMatchObject` lets a
    // cue have more fields, but the number of cues must match.
    expect(cues.splice(0)).toMatchObject([{ kind: 'play', spId: '2', from: 2.5 }]);
    vi.advanceTimersByTime(10);
    expect(cues.splice(0)).toMatchObject([{ kind: 'sound', soundEffectId: 'c' }]);
    player.moveTo({ main: 1 });
    expect(cues.map(({ kind }) => kind)).toEqual(['stop', 'silence', 'silence']);
    player.moveTo({ main: 2 });
    // Stops within the 300 ms delay of step 2, so a timer that waits for an effect to begin must
    // be cleared too.
    player.stop();
    expect(vi.getTimerCount()).toBe(0);
  });
});

// Every name stands for 3. The first row is 1 - 2 * (-3)^2 / 4 = 1 - 18 / 4 = -3.5, the second
// max(1, 7 % 4) = 3. The 5000 brackets exceed the length limit and are refused before any parsing.
it.each([
  ['1-2*-$^2/4', -3.5],
  ['max(1, (2+.5e1)%4)', 3],
  ['alert(1)', undefined],
  ['(1', undefined],
  ['('.repeat(5000), undefined],
])('formula %# is read or refused', (text, value) => {
  // A sign binds more tightly than a power.
  expect(parseFormula(text)?.(() => 3)).toBe(value);
});

it('cuts a picture of text between paragraphs, not below a wrapped line or inside a fraction', () => {
  // The gaps between ink are 3, 2, 1, 1 and 4 rows. The first follows a line of full reach and
  // weighs only 3 * 0.6 = 1.8, less than the 2 after it, so the cuts go through the middle of the
  // gaps of 2 and 4 rows: 8 / 20 = 0.4 and 16 / 20 = 0.8. The single blank rows stand for those
  // around a fraction's bar.
  const rows = [0, 1, 1, 0, 0, 0, 0.3, 0, 0, 0.5, 0, 0.5, 0, 0.5, 0, 0, 0, 0, 0.4, 0];
  expect(bandsOf(rows, 3)).toEqual([
    [0, 0.4],
    [0.4, 0.8],
    [0.8, 1],
  ]);
});
