/*
 * Runs a random lesson on the small board library once per seed and expects each run to return
 * more than 50. The table of operations gives `simulate` what to call on a board; random arguments
 * and the odds of the rarer calls come from the `Random` it hands in. `watch` sets up MobX
 * reactions beside the board and returns a check that compares what they read last with the state
 * itself.
 */
import { autorun } from 'mobx';
import { describe, expect, it } from 'vitest';
import { isPilvoWrappedObjectAccessible } from '.';
import { strict } from './testing/strict';
import { simulate, type Lesson, type Random } from './testing/simulation';
import { smallLibrary, Stroke, type Board, type Component } from './testing/small-model';

strict();

const point = (random: Random) => ({ x: random.below(100), y: random.below(100) });

/**
 * Both the reactions and the check use this text, so the two differ only where a reaction missed a
 * change.
 */
const describeComponent = (c: Component): string =>
  JSON.stringify([
    isPilvoWrappedObjectAccessible(c),
    c.x,
    c.y,
    c.selectedBy,
    c instanceof Stroke ? [c.points, c.isPainting] : null,
  ]);

/** One reaction for each shown component, as on a screen, that keeps what it read last. */
function watch(board: Board): () => void {
  const shown = new Map<Component, { text: string; stop: () => void }>();
  autorun(() => {
    const components = board.current.components;
    for (const [c, { stop }] of shown)
      if (!components.includes(c)) {
        stop();
        shown.delete(c);
      }
    for (const c of components)
      if (!shown.has(c)) {
        // The inner `autorun` runs its body before it returns, so the entry exists first and gets
        // its real `stop` afterwards. Its reads count for itself alone: a moved component doesn't
        // run the outer reaction.
        const entry = { text: '', stop: () => {} };
        shown.set(c, entry);
        entry.stop = autorun(() => void (entry.text = describeComponent(c)));
      }
  });
  return () => {
    // Finds entries of components that have gone, which the loop below would pass over.
    expect([...shown.keys()]).toHaveLength(board.current.components.length);
    for (const c of board.current.components) expect(shown.get(c)?.text).toBe(describeComponent(c));
  };
}

const lesson: Lesson<Board> = {
  library: smallLibrary,
  steps: 400,
  watch,
  operations: [
    (b, r) => b.begin(point(r)),
    (b, r) => b.extend(point(r)),
    (b, r) => b.extend(point(r)),
    (b) => b.complete(),
    (b, r) => b.select(b.current.components.filter(() => r.chance(0.3)).map((c) => c.identifier)),
    (b, r) => b.move(r.below(10), r.below(10)),
    (b) => b.remove(),
    (b) => b.duplicate(),
    (b) => b.swap(),
    (b, r) => r.chance(0.1) && b.clean(),
    (b, r) => b.addScene(`s${r.below(4)}`),
    (b, r) => b.changeScene(r.below(4)),
    (b, r) => r.chance(0.3) && b.removeScene(),
    (b, r) => b.setGlobalState({ [`k${r.below(3)}`]: r.chance(0.3) ? undefined : { $: r.below(9) } }),
    (b, r) => b.explode(r.below(12)),
  ],
};

// A seed that fails gets a case of its own here, named after what it has found.
describe('members on bad lines', () => {
  it('end with the same board, whatever they do', { timeout: 60_000 }, () => {
    const first = Number(process.env.SEED ?? 1);
    const count = process.env.SEED ? 1 : 200;
    for (let seed = first; seed < first + count; seed++)
      try {
        expect(simulate(seed, lesson)).toBeGreaterThan(50);
      } catch (error) {
        throw new Error(`seed ${seed} (run it alone with SEED=${seed})`, { cause: error });
      }
  });
});
