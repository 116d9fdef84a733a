/*
 * Tests `Image` from the seat of one member, with the test itself as the service. `member()`
 * builds an image whose own calls land in `sent` and stay unconfirmed until `own` hands them back
 * as frames; `foreign` brings actions of the other member in between. `observe` counts how often a
 * MobX reaction wakes, which shows whether taking own actions back and running them again goes
 * unnoticed. The rest covers takeover by a new image, failing actions, refused arguments and
 * packing.
 */
import { autorun } from 'mobx';
import { describe, expect, it, vi } from 'vitest';
import type { BoardFrame } from '../../../wire/board';
import { Image, isPilvoWrappedObjectAccessible, type GeneratedAction } from '.';
import { pack, unpack } from './packing';
import { writeSnapshot } from './snapshot';
import { strict } from './testing/strict';
import { smallLibrary, Stroke, type Board } from './testing/small-model';

strict();

const SESSION = 'own';
const point = { x: 1, y: 1 };

/** A member of a room whose service is this test. */
function member(snapshotFrame: Partial<ConstructorParameters<typeof Image>[0]['snapshotFrame']> = {}) {
  const sent: GeneratedAction[] = [];
  const skipped = vi.fn<(frame: BoardFrame, error: Error) => void>();
  const image = new Image({
    library: smallLibrary,
    snapshotFrame: { snap: null, session: SESSION, ack: 0, member: null, ...snapshotFrame },
    callbacks: {
      onGeneratedActionFrame: (action) => sent.push(action),
      onCatchErrorWhenAppendFrame: skipped,
    },
  });
  const frames: BoardFrame[] = [];
  // Numbers run on from 1 without a gap, as `appendActionFrames` throws at one. The image gets a
  // clone because `unpack` changes arguments in place.
  const confirm = (content: object) => {
    const frame = { t: 'f', f: frames.length + 1, ts: 1, ...content } as BoardFrame;
    frames.push(frame);
    image.appendActionFrames([structuredClone(frame)]);
  };
  const enter = (a: number, s: string) =>
    confirm({ a, s, k: 'enter', user: { userId: s, session: s, payload: null }, device: '' });
  const foreign = (m: string, ...p: unknown[]) => confirm({ a: 2, s: 'other', k: 'act', c: ++count, m, p });
  // The same session and `c` let the image recognise its oldest waiting action, so it is confirmed
  // without another run.
  const own = ({ c, name: m, text }: GeneratedAction) =>
    confirm({ a: 1, s: SESSION, k: 'act', c, m, p: JSON.parse(text) });
  let count = 0;
  enter(1, SESSION);
  enter(2, 'other');
  // Without a member number the image refuses each local call as not writable.
  image.setAllocatedUser(1);
  return { image, board: image.trigger as Board, sent, frames, skipped, foreign, own };
}

/** How often a reaction ran again. */
function observe(read: () => unknown): () => number {
  // `autorun` runs once at its creation, which brings this to 0.
  let runs = -1;
  autorun(() => {
    read();
    runs++;
  });
  return () => runs;
}

describe('an image', () => {
  it('wakes only who reads what has changed', () => {
    const { board, foreign, own, sent } = member();
    const mine = board.begin(point);
    foreign('begin', point);
    const other = board.current.components.find((c) => c !== mine) as Stroke;
    const [mineRead, otherRead, listRead] = [
      observe(() => mine.points),
      observe(() => other.points),
      observe(() => board.current.components.length),
    ];
    // Mine is taken back and run again behind each of these.
    foreign('extend', point);
    foreign('extend', point);
    expect([mineRead(), otherRead(), listRead()]).toEqual([0, 2, 0]);
    own(sent[0]!);
    expect([mineRead(), otherRead(), listRead()]).toEqual([0, 2, 0]);
    // The foreign `begin` was confirmed first, so the own stroke was run again behind it and moved
    // from place 0 to 1.
    expect(board.current.components.indexOf(mine)).toBe(1);
  });

  it('comes back from a new connection without waking anybody', () => {
    const { image, board, foreign, frames } = member();
    foreign('begin', point);
    foreign('complete');
    const stroke = board.current.components[0] as Stroke;
    const reads = observe(() => [
      board.current.components,
      stroke.points,
      isPilvoWrappedObjectAccessible(stroke),
    ]);
    // Taken before `waiting` begins, so the snapshot stands at frame 4 (two enters, `begin`,
    // `complete`) and that stroke lives in the queue alone. With `ack` 0 its action, `c` 1, is
    // kept and runs again on the loaded state.
    const d = JSON.parse([...writeSnapshot(image.capture())].join(''));
    const waiting = board.begin(point);
    const count = reads();
    image.destroy();
    const next = new Image({
      library: smallLibrary,
      snapshotFrame: { snap: { f: frames.length, ts: 1, d }, session: SESSION, ack: 0, member: 1 },
      originalImage: image,
    });
    expect(next.trigger).toBe(board);
    expect(board.current.components).toEqual([stroke, waiting]);
    expect(next.waiting).toHaveLength(1);
    expect(reads()).toBe(count);
  });

  it('skips what fails, whole and everywhere, and tells a component that it is gone', () => {
    const { board, foreign, skipped } = member();
    board.setGlobalState({ kept: true });
    const stroke = board.begin(point);
    const reads = observe(() => isPilvoWrappedObjectAccessible(stroke));
    // A local failure goes to the caller and leaves the queue as it was, so `skipped` below lists
    // only the four foreign ones.
    expect(() => board.explode(0)).toThrow('full');
    foreign('explode', 0);
    foreign('constructor');
    foreign('begin', { $: 2, n: 0 });
    // `JSON.parse` makes `__proto__` an own key; in an object literal it would set the prototype
    // and never reach the check.
    foreign('setGlobalState', JSON.parse('{"__proto__": {"x": 1}}'));
    expect(skipped.mock.calls.map(([, error]) => error.message)).toEqual([
      'full',
      'unknown operation "constructor"',
      'unknown mark',
      'forbidden key',
    ]);
    expect(board.current.components).toEqual([stroke]);
    expect(board.globalState).toEqual({ kept: true });
    foreign('clean');
    // Behind the foreign action, the own stroke stands again.
    expect([reads(), isPilvoWrappedObjectAccessible(stroke)]).toEqual([0, true]);
    board.clean();
    expect([reads(), isPilvoWrappedObjectAccessible(stroke)]).toEqual([1, false]);
  });

  it('refuses at the caller what others could not get', () => {
    const { board, sent } = member();
    const deep = Array.from({ length: 70 }).reduce<unknown>((inner) => [inner], 0);
    for (const value of [NaN, () => {}, new Map(), board.current, deep, 'x'.repeat(1_000_001)])
      expect(() => board.setGlobalState({ value })).toThrow();
    expect(() => (board.current.name = 'x')).toThrow('outside an action');
    expect(sent).toEqual([]);
    // A key `$` of the caller's own travels escaped, `{$: 1}` as `{$: 1, v: {$: 1}}`, and comes
    // back as it was.
    expect(board.setGlobalState({ a: { $: 1 }, b: 2 })).toEqual({ a: { $: 1 }, b: 2 });
    expect(board.setGlobalState({ b: undefined })).toEqual({ a: { $: 1 } });
  });
});

it('plain data survives JSON', () => {
  // Packed, the list is `[{$: 0}, {$: 1, v: {$: 0}}, {b: {$: 0}}]`, and the record around it is
  // escaped too for its own `$`. `toStrictEqual` matters: `toEqual` would take `{b: undefined}`
  // for `{}`.
  const data = { a: [undefined, { $: 0 }, { b: undefined }], $: null };
  expect(unpack(JSON.parse(JSON.stringify(pack(data))))).toStrictEqual(data);
});
