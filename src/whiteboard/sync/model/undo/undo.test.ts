/*
 * Covers undo at two levels. The first tests run real boards, alone or joined by meet, and pass
 * the commits returned by drags and deletions back to execute; settle is called before one board
 * is checked for what another did. The last group drives UndoStack alone with made-up commits and
 * mock callbacks, to check its pages, its chunks and its step counts.
 */
import { describe, expect, it, vi } from 'vitest';
import { strict } from '../../engine/testing/strict';
import { ApplianceNames } from '../appliances/appliance-names';
import type { ApplianceManager, Editable } from '../index';
import { drag, drawRectangle, meet, select } from '../testing/class';
import type { Commit, StepMap } from './steps';
import { UndoStack } from './undo-stack';

strict();

const editables = (board: ApplianceManager) =>
  board.scene.components.filter((c) => 'protoKey' in c) as Editable[];
/**
 * Origin and width are enough to tell the shapes of these tests apart: [100, 50] starts at x 100
 * and is 50 wide.
 */
const places = (board: ApplianceManager) => editables(board).map(({ originX, width }) => [originX, width]);

/** Draws it once more, so that its commit is at hand. */
function rectangle(board: ApplianceManager, x: number): Commit {
  board.setMemberState({ currentApplianceName: ApplianceNames.rectangle });
  return drag(board, {}, [x, 0], [x + 50, 50])!;
}

describe('undo across members', () => {
  it('takes back the own step alone, and not twice', () => {
    const { boards, settle } = meet(2);
    const [tom, sue] = boards as [ApplianceManager, ApplianceManager];
    const drawn = rectangle(tom, 0);
    rectangle(sue, 100);
    settle();
    tom.execute(drawn.undo);
    settle();
    expect(places(sue)).toEqual([[100, 50]]);
    tom.execute(drawn.redo);
    // The second redo must find the component that the first one created, and add nothing.
    tom.execute(drawn.redo);
    settle();
    // Tom's rectangle now comes last: undo removed it, and redo added it again behind Sue's.
    expect(places(sue)).toEqual([
      [100, 50],
      [0, 50],
    ]);
  });

  it('a component that somebody else has changed or removed breaks nothing', () => {
    const { boards, settle } = meet(2);
    const [tom, sue] = boards as [ApplianceManager, ApplianceManager];
    const shape = drawRectangle(tom, [0, 0], [50, 50]);
    select(tom, shape);
    // Dragging from x 10 to x 110 shifts the shape by 100, so its origin goes from 0 to 100.
    const moved = drag(tom, { hitTestIdentifies: [shape.identifier] }, [10, 10], [110, 10])!;
    tom.setMemberState({ currentApplianceName: ApplianceNames.pencil });
    settle();
    expect(places(sue)).toEqual([[100, 50]]);
    select(sue, editables(sue)[0]!);
    const deleted = sue.delete()!;
    settle();
    // Sue has deleted the shape, so this undo finds no component and changes nothing.
    tom.execute(moved.undo);
    sue.execute(deleted.undo);
    // The same step works now: Sue's undo has brought the shape back at 100, and this one returns
    // it to 0.
    tom.execute(moved.undo);
    settle();
    for (const board of boards) expect(places(board)).toEqual([[0, 50]]);
  });

  it('a step for a page that is gone does nothing', () => {
    const { boards } = meet(1);
    const board = boards[0]!;
    board.putScenes([], [{ name: 'a' }]);
    board.changeScene(['a']);
    const drawn = rectangle(board, 0);
    board.removeScenes(['a']);
    // The step carries the path of the removed page, so it must not fall back to the page that is
    // now shown.
    board.execute(drawn.redo);
    expect(places(board)).toEqual([]);
  });
});

it('an inserted image joins the next step, and nothing is recorded while undo is off', () => {
  const { boards } = meet(1);
  const board = boards[0]!;
  const image = { uuid: 'u', centerX: 0, centerY: 0, width: 80, height: 60, locked: false };
  board.insertImage(image);
  // Inserting returns no commit here; the pending creation comes out with the next mouse event.
  const commit = board.onMouseDown({ x: 0, y: 0 })!;
  expect(editables(board)).toHaveLength(1);
  board.execute(commit.undo);
  expect(editables(board)).toHaveLength(0);
  board.insertImage(image);
  board.setEnableExecute(false);
  board.setEnableExecute(true);
  // Switching off dropped the pending creation, so there is nothing left to take.
  expect(board.onMouseLeave({ x: 0, y: 0 })).toBeNull();
});

describe('the undo stack', () => {
  // One step is a little over 99,000 letters as JSON, so the number of steps decides how many
  // chunks a commit needs.
  const commit = (path: string, size = 1): Commit => {
    const steps = (key: string): StepMap =>
      Object.fromEntries(
        Array.from({ length: size }, (_, i) => [
          `${key}${i}.`,
          { path: [path], create: { text: 'x'.repeat(99_000) } },
        ]),
      );
    return { undo: steps('undo'), redo: steps('redo') };
  };
  const make = () => {
    const execute = vi.fn<(steps: StepMap) => void>();
    const [onCanUndoStepsUpdate, onCanRedoStepsUpdate] = [
      vi.fn<(n: number) => void>(),
      vi.fn<(n: number) => void>(),
    ];
    const stack = new UndoStack({ execute, onCanUndoStepsUpdate, onCanRedoStepsUpdate });
    stack.setCurrentScenePath('/a');
    return { stack, execute, onCanUndoStepsUpdate, onCanRedoStepsUpdate };
  };

  it('keeps each page apart', () => {
    const { stack, execute } = make();
    stack.commit(commit('a'));
    stack.commit(commit('b'));
    stack.undo();
    // Page a has nothing left to undo by now, and b's commit must stay untouched, hence the single
    // call below.
    stack.undo();
    expect(execute.mock.calls.map(([steps]) => steps['undo0.']?.path)).toEqual([['a']]);
    expect([stack.canUndoSteps, stack.canRedoSteps]).toEqual([0, 1]);
    stack.setCurrentScenePath('/b');
    expect([stack.canUndoSteps, stack.canRedoSteps]).toEqual([1, 0]);
  });

  it('sends large steps in pieces, and keeps one that could not be sent', () => {
    const { stack, execute } = make();
    stack.commit(commit('a', 7));
    // Just the first call throws, so the later undo can show that the commit was kept.
    execute.mockImplementationOnce(() => {
      throw new Error('not writable');
    });
    expect(() => stack.undo()).toThrow('not writable');
    expect(stack.canUndoSteps).toBe(1);
    execute.mockClear();
    stack.undo();
    // Three steps make about 297,100 letters and a fourth would pass the limit of 300,000, so
    // seven go out as 3, 3 and 1.
    expect(execute.mock.calls.map(([steps]) => Object.keys(steps).length)).toEqual([3, 3, 1]);
  });

  it('offers to undo a text while it is typed, and tells only of changes', () => {
    const { stack, onCanUndoStepsUpdate, onCanRedoStepsUpdate } = make();
    for (const hasText of [true, true, false, true]) stack.onTextareaUpdate(hasText);
    stack.commit(commit('a'));
    stack.undo();
    // The repeated true is silent. The commit is silent too: it takes the place of the typed text,
    // and the count stays 1 until undo makes it 0.
    expect(onCanUndoStepsUpdate.mock.calls.flat()).toEqual([1, 0, 1, 0]);
    expect(onCanRedoStepsUpdate.mock.calls.flat()).toEqual([1]);
  });
});
