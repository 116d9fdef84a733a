/*
 * Drives boards from `meet` up to a limit, or hands them a malformed value, and expects an error
 * instead of a change. The limits are on the fields of a member's state, the components of a page,
 * the number and depth of pages, and the size of the whole board. Several tests go on after the
 * refusal, to show that the board still works and holds what it held before. The last one checks
 * that a snapshot with a row cut off isn't accepted.
 */
import { expect, it } from 'vitest';
import { capture, isLoadable, writeSnapshot } from '../engine/snapshot';
import { ApplianceManager } from './appliance-manager';
import { ApplianceNames } from './appliances/appliance-names';
import { MAX_COMPONENTS } from './components/component-container';
import { TextareaShape } from './components/textarea-shape';
import type { Editable } from './index';
import { drag, drawRectangle, meet, select } from './testing/class';

// Each row breaks the check of one field. The length limit counts JSON text, so a `shapeType` of
// 200 letters is 202 characters with its quotes and fails a limit of 200. 'constructor' is a
// property that objects inherit, but not one of the appliance names' values.
it.each<[operation: 'setMemberState' | 'setViewState', partial: object]>([
  ['setMemberState', { strokeColor: null }],
  ['setMemberState', { strokeColor: [1, 'red', 3] }],
  ['setMemberState', { strokeWidth: undefined }],
  ['setMemberState', { textSize: 1e9 }],
  ['setMemberState', { currentApplianceName: 'constructor' }],
  ['setMemberState', { pencilOptions: null }],
  ['setMemberState', { pencilOptions: { ballast: 'x'.repeat(200) } }],
  ['setMemberState', { shapeType: 'x'.repeat(200) }],
  ['setViewState', { mode: 'director' }],
  ['setViewState', { width: {} }],
])('%s refuses %j', (operation, partial) => {
  const board = meet(1).boards[0]!;
  const states = () => [board.getMemberState(), board.getViewState()];
  const before = states();
  expect(() => board[operation](partial)).toThrow('invalid');
  // The refused field must not have been merged into either state before the error came.
  expect(states()).toEqual(before);
});

it('a pointer is refused a place that is no number', () => {
  expect(() => meet(1).boards[0]!.cancelPencilPainting({} as number, 0)).toThrow('invalid');
});

it('a page takes no more than it can bear, and can be emptied then', () => {
  const board = meet(1).boards[0]!;
  const shapes = () => board.scene.componentsCount;
  const first = drawRectangle(board, [0, 0], [9, 9]).snapshot();
  const paste = (length: number) => board.paste({ components: Array.from({ length }, () => first) }, 0, 0);
  // The last paste asks just for what is left, so the count ends at the limit exactly and the next
  // single component is one too many.
  while (shapes() < MAX_COMPONENTS) paste(Math.min(1000, MAX_COMPONENTS - shapes()));

  const image = { uuid: 'a', centerX: 0, centerY: 0, width: 9, height: 9, locked: false };
  expect(() => board.insertImage(image)).toThrow('the page is full');
  select(board, ...(board.scene.components as Editable[]));
  expect(() => board.duplicate(0, 0)).toThrow('the page is full');
  expect(shapes()).toBe(MAX_COMPONENTS);
  // The refused `duplicate` has left the selection as it was, so this deletes the whole full page.
  board.delete();
  expect(shapes()).toBe(0);
});

it('a board takes thousands of pages at once, but not without end, and none that lies too deep', () => {
  const board = meet(1).boards[0]!;
  const put = (count: number, depth = 0) =>
    board.putScenes(
      Array<string>(depth).fill('a'),
      Array.from({ length: count }, () => ({ name: '1' })),
    );
  put(9000);
  // 9000 pages all ask for the name "1" and get "1" to "9000".
  expect(board.getSceneNames([]).at(-1)).toBe('9000');
  // The board has "init" and 9000 pages, so 1000 more would make 10,001, one above the limit of
  // 10,000.
  expect(() => put(1000)).toThrow('too many pages');
  // The depth is checked before the count: 64 directories are more than the 20 allowed, and
  // nothing is made on the way.
  expect(() => put(1, 64)).toThrow('too deep');
  // Each in directories of its own.
  const bury = (i: number) => board.putScenes([`a${i}`, ...Array<string>(19).fill('a')], [{ name: '1' }]);
  // Directories count as well. Each call adds 20 of them, the deepest path allowed, and one page.
  // From 9001, 47 calls lead to 9988, and the 48th would reach 10,009.
  expect(() => Array.from({ length: 100 }, (_, i) => bury(i))).toThrow('too many pages');
});

it('a long text is not copied until no page can load the board any more', () => {
  const { boards, settle } = meet(2);
  const [board, other] = boards as [ApplianceManager, ApplianceManager];
  const long = 'x'.repeat(20_000);
  const write = () => {
    board.setMemberState({ currentApplianceName: ApplianceNames.text });
    drag(board, {}, [0, 0]);
    board.updateTextarea({ scale: 1, width: 9, height: 9, textLines: [long], originalText: long });
    board.releaseAllTextarea();
  };
  const selectAll = () => {
    const texts = board.scene.components.filter((component) => component instanceof TextareaShape);
    select(board, ...texts);
    return texts;
  };
  const double = () => {
    selectAll();
    board.duplicate(0, 0);
  };
  // Thirteen doublings would make 8192 copies of a text of 20,000 letters, so the refusal has to
  // come on the way.
  const doubleOften = () => Array.from({ length: 13 }, double);
  write();
  expect(doubleOften).toThrow('the board is full');

  const sizes = selectAll().map(({ identifier }) => [identifier, { scale: 1, width: 9, height: 9 }]);
  const ballast = { bold: true, ballast: 'x'.repeat(500_000) };
  // No component is added here, but the one call would write half a million letters into each of
  // the texts.
  expect(() => board.updateTextareaFormat(ballast, Object.fromEntries(sizes))).toThrow('the board is full');

  // Somebody is still on the page that is removed, so the snapshot has it.
  settle();
  other.releaseAllTextarea();
  settle();
  board.putScenes([], [{ name: 'a' }]);
  board.removeScenes(['init']);
  write();
  const copies = () => board.scene.componentsCount;
  expect(doubleOften).toThrow('the board is full');
  // The text on the removed page still takes up room in the board, so fewer copies fit on the new
  // page than on the first.
  expect(copies()).toBeLessThan(sizes.length);
});

it('the snapshot of a board is taken, and not one with a row missing', () => {
  const board = meet(2).boards[0]!;
  select(board, drawRectangle(board, [0, 0], [9, 9]));
  // The snapshot is written in pieces, which are one JSON array only when joined.
  const rows = JSON.parse([...writeSnapshot(capture(board))].join('')) as unknown[];
  expect([rows, rows.slice(0, -1)].map((one) => isLoadable(one, ApplianceManager))).toEqual([true, false]);
});
