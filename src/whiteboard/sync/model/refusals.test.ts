import { expect, it } from 'vitest';
import { capture, isLoadable, writeSnapshot } from '../engine/snapshot';
import { ApplianceManager } from './appliance-manager';
import { MAX_COMPONENTS } from './components/component-container';
import type { Editable } from './index';
import { drawRectangle, meet, select } from './testing/class';

it.each<[operation: 'setMemberState' | 'setViewState', partial: object]>([
  ['setMemberState', { strokeColor: null }],
  ['setMemberState', { strokeColor: [1, 'red', 3] }],
  ['setMemberState', { strokeWidth: undefined }],
  ['setMemberState', { textSize: 1e9 }],
  ['setMemberState', { currentApplianceName: 'constructor' }],
  ['setMemberState', { pencilOptions: null }],
  ['setViewState', { mode: 'director' }],
  ['setViewState', { width: {} }],
])('%s refuses %j', (operation, partial) => {
  const board = meet(1).boards[0]!;
  const states = () => [board.getMemberState(), board.getViewState()];
  const before = states();
  expect(() => board[operation](partial)).toThrow('invalid');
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
  while (shapes() < MAX_COMPONENTS) paste(Math.min(1000, MAX_COMPONENTS - shapes()));

  const image = { uuid: 'a', centerX: 0, centerY: 0, width: 9, height: 9, locked: false };
  expect(() => board.insertImage(image)).toThrow('the page is full');
  select(board, ...(board.scene.components as Editable[]));
  expect(() => board.duplicate(0, 0)).toThrow('the page is full');
  expect(shapes()).toBe(MAX_COMPONENTS);
  board.delete();
  expect(shapes()).toBe(0);
});

it('the snapshot of a board is taken, and not one with a row missing', () => {
  const board = meet(2).boards[0]!;
  select(board, drawRectangle(board, [0, 0], [9, 9]));
  const rows = JSON.parse([...writeSnapshot(capture(board))].join('')) as unknown[];
  expect([rows, rows.slice(0, -1)].map((one) => isLoadable(one, ApplianceManager))).toEqual([true, false]);
});
