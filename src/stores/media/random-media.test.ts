import { afterEach, expect, test, vi } from 'vitest';
import { type Attendant, backToReality, seedsWith } from '../testing/simulated/class';
import { pass } from '../testing/simulated/clock';
import { MediaClass } from '../testing/simulated/media-class';

afterEach(backToReality);

const SEEDS = seedsWith(
  [2064, 'a screen that was stopped while the channel took it up'],
  [3036, 'a switch of an earlier visit that came late'],
  [5105, 'a camera that opened once more after its click had failed'],
);

test.each(SEEDS)(
  'seed %i (%s): all see and hear exactly those who send, and no other device is on',
  async (seed) => {
    const lesson = new MediaClass(seed);
    await lesson.run();

    const named = (look: (person: Attendant) => ReturnType<MediaClass['mediaOf']>) =>
      Object.fromEntries(lesson.present.map((person) => [person.name, look(person)]));
    expect(named((person) => lesson.mediaOf(person))).toEqual(named((person) => lesson.trueMediaFor(person)));
    await Promise.all([lesson.end(), pass(60_000)]);
    expect(vi.getTimerCount()).toBe(0);
  },
);
