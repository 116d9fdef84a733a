/*
 * Checks the order of listeners when one of them changes the list and emits again in the middle of
 * an emission.
 */
import { expect, test, vi } from 'vitest';
import { Emitter } from './emitter';

test('listeners run in order; added, removed and throwing ones leave a running emission alone', () => {
  const seen: string[] = [];
  const emitter = new Emitter<{ go: [n: number] }>();
  const last = (n: number) => seen.push(`last ${n}`);
  const failure = vi.spyOn(console, 'error').mockImplementation(() => {});
  emitter
    .once('go', () => {
      seen.push('once');
      emitter.off('go', last).on('go', () => seen.push('late'));
      emitter.emit('go', 2);
    })
    .on('go', () => {
      throw new Error('bad listener');
    })
    .on('go', last);

  // The outer emission keeps its first list: once, thrower, `last`. The inner one meets the
  // thrower and `late`, hence `late` before `last 1`, and two reported errors.
  expect(emitter.emit('go', 1)).toBe(true);
  expect(seen).toEqual(['once', 'late', 'last 1']);
  expect(failure).toHaveBeenCalledTimes(2);
  expect(emitter.removeAllListeners().emit('go', 3)).toBe(false);
  failure.mockRestore();
});
