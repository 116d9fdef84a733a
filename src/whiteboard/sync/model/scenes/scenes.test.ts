/*
 * Puts, moves and removes pages and compares the whole tree, written as one string of paths,
 * together with the page that is shown. That covers order, names and directories in one
 * comparison. Further tests take up names that are already in use, two members adding at once,
 * calls that must be refused without a trace, and the slide beneath a page's drawings.
 */
import { expect, it } from 'vitest';
import { strict } from '../../engine/testing/strict';
import type { ApplianceManager } from '../index';
import { drawRectangle, meet } from '../testing/class';

strict();

const slide = (src: string) => ({ src, width: 800, height: 600 });
/**
 * A directory's own pages come before those of its subdirectories, so "init x/y/a" is the order of
 * the tree.
 */
const paths = (board: ApplianceManager) => board.getAllScenePaths().map((path) => path.join('/'));
const shown = (board: ApplianceManager) => board.getCurrentScenePath().join('/');

// When the shown page goes, its own directory is searched first. With "init", "a" and "x/c",
// removing "a" leads back to "init", although "x/c" follows in the tree. Removing "x/y/a" empties
// "y" and then "x", so both vanish. "init" moved into "x", where that name is taken, has no number
// at its end and becomes "init1".
it.each<[what: string, change: (board: ApplianceManager) => void, scenes: string, current: string]>([
  ['nothing yet', () => {}, 'init', 'init'],
  ['at a place', (b) => b.putScenes([], [{ name: 'a' }, { name: 'b' }], 0), 'a b init', 'init'],
  ['at the end', (b) => b.putScenes([], [{ name: 'a' }, { name: 'b' }], -1), 'init a b', 'init'],
  ['in a new directory', (b) => b.putScenes(['x', 'y'], [{ name: 'a' }]), 'init x/y/a', 'init'],
  [
    'the shown page goes, the next one comes',
    (b) => (b.putScenes([], [{ name: 'a' }, { name: 'b' }]), b.changeScene(['a']), b.removeScenes(['a'])),
    'init b',
    'b',
  ],
  [
    'the last page goes, the one before comes',
    (b) => (
      b.putScenes([], [{ name: 'a' }]),
      b.putScenes(['x'], [{ name: 'c' }]),
      b.changeScene(['a']),
      b.removeScenes(['a'])
    ),
    'init x/c',
    'init',
  ],
  [
    'an emptied directory goes with its last page',
    (b) => (
      b.putScenes(['x', 'y'], [{ name: 'a' }]),
      b.changeScene(['x', 'y', 'a']),
      b.removeScenes(['x', 'y', 'a'])
    ),
    'init',
    'init',
  ],
  ['a board is never without a page', (b) => b.removeScenes([]), 'init', 'init'],
  ['what is gone already', (b) => b.removeScenes(['x', 'y']), 'init', 'init'],
  ['renamed while shown', (b) => b.moveScene(['init'], ['first']), 'first', 'first'],
  [
    'into a directory that has the name',
    (b) => (b.putScenes(['x'], [{ name: 'init' }]), b.moveScene(['init'], ['x'])),
    'x/init x/init1',
    'x/init1',
  ],
])('pages: %s', (_, change, scenes, current) => {
  const { boards } = meet(1);
  change(boards[0]!);
  expect([paths(boards[0]!).join(' '), shown(boards[0]!)]).toEqual([scenes, current]);
});

// The number of drawings tells whether page "7" is still the old one: 1 if it was kept, 0 if a new
// page took its place. A blank page never takes a place, and the name after "7" is "8".
it.each<
  [what: string, before: string | undefined, after: string | undefined, scenes: string, drawings: number]
>([
  ['the same slide keeps the page', 'a.png', 'a.png', 'init 7', 1],
  ['another slide replaces it', 'a.png', 'b.png', 'init 7', 0],
  ['a blank page gets a free name', undefined, undefined, 'init 7 8', 1],
  ['a blank page replaces no slide', 'a.png', undefined, 'init 7 8', 1],
])('a page whose name is taken: %s', (_, before, after, scenes, drawings) => {
  const { boards } = meet(1);
  const board = boards[0]!;
  const put = (src?: string) => board.putScenes([], [{ name: '7', ppt: src ? slide(src) : undefined }]);
  put(before);
  board.changeScene(['7']);
  // Drawn between the two puts and on the shown page, so a replacement has something to lose and
  // must also become the page that is shown.
  drawRectangle(board, [0, 0], [50, 50]);
  put(after);
  expect(paths(board).join(' ')).toBe(scenes);
  expect(board.scene.componentsCount).toBe(drawings);
});

it('two members who add a page at once get one each', () => {
  const { boards, settle } = meet(2);
  // Neither board has heard of the other yet, so both ask for "1" at the same place. Once they
  // have settled, one of the pages has become "2".
  for (const board of boards) board.putScenes([], [{ name: '1' }], 1);
  settle();
  // Sorted, so only the names are compared and not the order.
  for (const board of boards) expect(paths(board).toSorted()).toEqual(['1', '2', 'init']);
});

it('refuses what would leave the board without a page', () => {
  const { boards } = meet(1);
  const board = boards[0]!;
  expect(() => board.changeScene(['nowhere'])).toThrow('cannot find scene with path /nowhere');
  expect(() => board.putScenes(['init'], [{ name: 'a' }])).toThrow('/init is a scene');
  // As text, "/a/b" is read as page "b" in directory "a", so a name with a slash couldn't be found
  // again.
  expect(() => board.putScenes([], [{ name: 'a/b' }])).toThrow('invalid scene name "a/b"');
  // None of the refused calls has left a page or directory behind.
  expect([paths(board), shown(board)]).toEqual([['init'], 'init']);
});

it('a slide lies below the drawings and goes only when asked', () => {
  const { boards } = meet(1);
  const board = boards[0]!;
  board.putScenes([], [{ name: 'a', ppt: slide('a.png') }]);
  board.changeScene(['a']);
  const rectangle = drawRectangle(board, [0, 0], [50, 50]);
  // The slide comes first in the list. It is 800 wide and centred on 0, so it begins at -400.
  expect(board.scene.components.map(({ originX }) => originX)).toEqual([-400, rectangle.originX]);
  // With true the slide stays; with false, below, it goes too.
  board.cleanCurrentScene(true);
  expect(board.getScene()?.ppt?.src).toBe('a.png');
  const commit = board.cleanCurrentScene(false)!;
  expect([board.scene.components, board.getScene()?.ppt]).toEqual([[], undefined]);
  board.execute(commit.undo);
  // The rectangle went with the earlier call, so this undo brings back the slide alone.
  expect(board.scene.components).toHaveLength(1);
});
