/*
 * Plays random lessons, one per seed, and checks that what the reactions saw agrees with the
 * board. An outer reaction follows the list of components and starts or stops an inner one for
 * each; the inner ones store the latest look of their component. The returned check compares those
 * stored looks with fresh ones, so a change that notified nobody shows up as a stale text.
 */
import { autorun } from 'mobx';
import { describe, expect, it } from 'vitest';
import { isPilvoWrappedObjectAccessible, type Synced } from '../engine/index';
import { strict } from '../engine/testing/strict';
import { simulate, type Lesson } from '../engine/testing/simulation';
import library, { type ApplianceManager } from './index';
import { look, operations } from './testing/operations';

strict();

/** One reaction for each component that is shown, as on a screen. */
function watch(board: ApplianceManager): () => void {
  const shown = new Map<Synced, { text: string; stop: () => void }>();
  autorun(() => {
    const components = new Set<Synced>(board.scene.components);
    for (const [component, { stop }] of shown)
      if (!components.has(component)) {
        stop();
        shown.delete(component);
      }
    for (const component of components)
      if (!shown.has(component)) {
        const entry = { text: '', stop: () => {} };
        shown.set(component, entry);
        entry.stop = autorun(() => void (entry.text = look(component)));
      }
  });
  return () => {
    // The map holds a component once, so one that is listed twice in the scene fails here.
    expect([...shown.keys()]).toHaveLength(board.scene.components.length);
    for (const component of board.scene.components) {
      expect(shown.get(component)?.text).toBe(look(component));
      expect(isPilvoWrappedObjectAccessible(component)).toBe(true);
    }
  };
}

const lesson: Lesson<ApplianceManager> = { library, steps: 300, watch, operations };

// A seed that fails gets a case of its own here, named after what it has found.
describe('members on bad lines', () => {
  it('end with the same board, whatever they do', { timeout: 120_000 }, () => {
    const first = Number(process.env.SEED ?? 1);
    // SEED=7 runs seed 7 alone; without it, seeds 1 to 200 run.
    const count = process.env.SEED ? 1 : 200;
    for (let seed = first; seed < first + count; seed++)
      try {
        expect(simulate(seed, lesson)).toBeGreaterThan(50);
      } catch (error) {
        throw new Error(`seed ${seed} (run it alone with SEED=${seed})`, { cause: error });
      }
  });
});
