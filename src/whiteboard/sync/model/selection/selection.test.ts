import { describe, expect, it } from 'vitest';
import { strict } from '../../engine/testing/strict';
import { ApplianceNames } from '../appliances/appliance-names';
import { EditorRectangleSpace, type ApplianceManager, type Editable } from '../index';
import { drag, drawRectangle, meet, select } from '../testing/class';

strict();

const boxOf = (board: ApplianceManager) =>
  board.scene.components.find((component) => component instanceof EditorRectangleSpace);
const place = ({ originX, originY, width, height }: Editable) => [originX, originY, width, height];

/** A square of 100 from the origin, and one of 50 beside it. */
function withSquares() {
  const { boards, settle } = meet(2);
  const [tom, sue] = boards as [ApplianceManager, ApplianceManager];
  const shapes = [drawRectangle(tom, [0, 0], [100, 100]), drawRectangle(tom, [200, 0], [250, 50])] as const;
  settle();
  return { tom, sue, shapes, settle };
}

describe('selecting', () => {
  it.each<[what: string, from: [number, number], to: [number, number], taken: number]>([
    ['around both', [-10, -10], [300, 200], 2],
    ['across an edge', [-10, 20], [30, 40], 1],
    ['inside a hollow shape', [20, 20], [80, 80], 0],
    ['beside them', [300, 300], [400, 400], 0],
  ])('by a rectangle %s', (_, from, to, taken) => {
    const { tom, shapes } = withSquares();
    tom.setMemberState({ currentApplianceName: ApplianceNames.selector });
    drag(tom, {}, from, to);
    expect(shapes.filter((shape) => shape.selectedBy === 1)).toHaveLength(taken);
    expect(boxOf(tom)?.includeComponents.length ?? 0).toBe(taken);
    tom.setMemberState({ currentApplianceName: ApplianceNames.pencil });
    expect([boxOf(tom), shapes[0].selectedBy]).toEqual([undefined, undefined]);
  });

  it('a component has one holder, until that member leaves', () => {
    const { boards, settle, leave } = meet(2);
    const [tom, sue] = boards as [ApplianceManager, ApplianceManager];
    const shape = drawRectangle(tom, [0, 0], [100, 100]);
    settle();
    select(tom, shape);
    select(sue, sue.scene.components[0] as Editable);
    settle();
    expect(shape.selectedBy).toBe(1);
    expect(sue.delete()).toBeNull();
    leave(tom);
    expect(sue.scene.components).toHaveLength(1);
    select(sue, sue.scene.components[0] as Editable);
    expect((sue.scene.components[0] as Editable).selectedBy).toBe(2);
  });
});

describe('changing a selection', () => {
  it.each<[target: string, to: [number, number], shift: boolean, big: number[], small: number[]]>([
    ['RB', [500, 200], false, [0, 0, 200, 200], [400, 0, 100, 100]],
    ['R', [500, 200], false, [0, 0, 200, 100], [400, 0, 100, 50]],
    ['L', [-250, 50], false, [-250, 0, 200, 100], [150, 0, 100, 50]],
    ['RB', [500, 100], true, [0, 0, 200, 200], [400, 0, 100, 100]],
  ])('by the handle %s to %j', (target, to, shift, big, small) => {
    const { tom, sue, shapes, settle } = withSquares();
    select(tom, ...shapes);
    const box = boxOf(tom)!;
    if (shift) tom.onKeyDown({ kind: 'lock' });
    const begin: [number, number] = [target === 'L' ? 0 : 250, 100];
    const commit = drag(tom, { targetsMap: { [box.identifier]: target } }, begin, to)!;
    expect(shapes.map(place)).toEqual([big, small]);
    expect([box.originX, box.width]).toEqual([big[0], 500]);
    tom.execute(commit.undo);
    settle();
    expect(sue.scene.components.slice(0, 2).map((c) => c.width)).toEqual([100, 50]);
  });

  it('moves what was selected, or what the drag began on', () => {
    const { tom, shapes } = withSquares();
    tom.setMemberState({ currentApplianceName: ApplianceNames.selector });
    const hit = { hitTestIdentifies: [shapes[1].identifier] };
    expect(drag(tom, hit, [200, 10], [210, 20], [230, 40])).not.toBeNull();
    expect(shapes.map(place)).toEqual([
      [0, 0, 100, 100],
      [230, 30, 50, 50],
    ]);
    expect(boxOf(tom)?.originX).toBe(230);
  });

  it('leaves a locked image where it is', () => {
    const { boards } = meet(1);
    const board = boards[0]!;
    board.insertImage({ uuid: 'u', centerX: 50, centerY: 50, width: 100, height: 100, locked: true });
    const image = board.scene.components[0] as Editable;
    const hit = { hitTestIdentifies: [image.identifier] };
    board.setMemberState({ currentApplianceName: ApplianceNames.selector });
    drag(board, hit, [50, 50]);
    expect(boxOf(board)?.isLocked).toBe(true);
    drag(board, hit, [50, 50], [90, 90]);
    board.delete();
    board.setMemberState({ currentApplianceName: ApplianceNames.eraser });
    drag(board, hit, [50, 50]);
    expect(board.scene.components.map((c) => c.originX)).toEqual([0]);
    board.lockImage('u', false);
    drag(board, hit, [50, 50]);
    expect(board.scene.components).toEqual([]);
    expect(() => board.lockImage('u', false)).toThrow('uuid u not found');
  });
});

it('duplicates and pastes to the centre of the view, as components of their own', () => {
  const { tom, shapes } = withSquares();
  tom.setViewState({ originX: 0, originY: 0, width: 1000, height: 1000, pixelWidth: 2 });
  select(tom, shapes[0]);
  const copied = tom.copy()!;
  const commit = tom.duplicate(10, -10)!;
  const copies = tom.scene.components.filter((c) => (c as Editable).selectedBy === 1) as Editable[];
  expect(copies.map(place)).toEqual([[470, 430, 100, 100]]);
  expect(Object.keys(commit.undo)).toEqual([copies[0]!.protoKey]);
  expect(copies[0]!.protoKey).not.toBe(shapes[0].protoKey);
  tom.setMemberState({ currentApplianceName: ApplianceNames.pencil });
  expect(tom.copy()).toBeNull();
  tom.paste(copied, 0, 0);
  expect(tom.scene.componentsCount).toBe(4);
  expect(() => tom.paste({ components: [{ classId: 41 }] }, 0, 0)).toThrow('not the snapshot of a component');
});

it('the eraser takes each touched component, whoever drew it or still types it', () => {
  const { tom, sue, shapes, settle } = withSquares();
  tom.setMemberState({ currentApplianceName: ApplianceNames.text });
  drag(tom, {}, [400, 400]);
  tom.updateTextarea({ scale: 1, width: 9, height: 9, textLines: [], originalText: 'a' });
  settle();
  sue.setMemberState({ currentApplianceName: ApplianceNames.eraser });
  const hits = sue.scene.components.map((c) => c.identifier);
  sue.onMouseDown({ x: 0, y: 0 });
  const first = sue.onMouseMove({ x: 1, y: 0, hitTestIdentifies: hits.slice(0, 1) });
  sue.onMouseMove({ x: 2, y: 0, hitTestIdentifies: hits });
  expect(Object.keys(first!.undo)).toEqual([shapes[0].protoKey]);
  settle();
  expect(tom.scene.componentsCount).toBe(0);
});
