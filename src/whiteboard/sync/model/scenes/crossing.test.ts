/*
 * Two members act at the same time: one turns or removes the page while the other draws, writes or
 * deletes on it. What was done must land on the page its author had before them, not on the one
 * the room shows by then. `cross` sets up such a meeting; whatever the two do between two calls of
 * `settle`, neither has heard of the other's part. The tests then compare the widths of the
 * shapes, page by page, on both boards, which shows where things landed and that the boards agree.
 */
import { expect, it } from 'vitest';
import { strict } from '../../engine/testing/strict';
import { ApplianceNames } from '../appliances/appliance-names';
import type { ApplianceManager, Editable, TextareaBox } from '../index';
import { drag, drawRectangle, meet, select } from '../testing/class';
import type { Commit } from '../undo/steps';

strict();

/**
 * A page that this board doesn't have counts as one without shapes.
 */
const shapesOf = (board: ApplianceManager, name: string) =>
  (board.scenes.getScene([name])?.components ?? []).filter((shape) => 'protoKey' in shape) as Editable[];

const textBox = (originalText: string): TextareaBox => ({
  scale: 1,
  width: 40,
  height: 20,
  textLines: [],
  originalText,
});

/** Tom turns from page "init" to "a", with a square on each, before he hears what Sue does on "init". */
function cross(before: (sue: ApplianceManager) => void, meanwhile: (sue: ApplianceManager) => void) {
  const { boards, settle } = meet(2);
  const [tom, sue] = boards as [ApplianceManager, ApplianceManager];
  tom.putScenes([], [{ name: 'a' }]);
  // "init" comes last, so the room is back on it when Sue begins.
  for (const name of ['a', 'init']) {
    tom.changeScene([name]);
    drawRectangle(tom, [0, 0], [10, 10]);
  }
  settle();
  before(sue);
  settle();
  tom.releaseAllTextarea();
  // Tom's turn and what Sue does next cross: she still has "init" before her, and he has already
  // left it.
  tom.changeScene(['a']);
  meanwhile(sue);
  settle();
  // By board, then by page with "init" first, then by shape.
  const widths = () =>
    boards.map((board) => ['init', 'a'].map((name) => shapesOf(board, name).map(({ width }) => width)));
  return { tom, sue, settle, widths };
}

/**
 * It ends where it began, so it shows up as a width of 0.
 */
const line = (sue: ApplianceManager) => {
  sue.createBezierCurve({ x: 0, y: 0 });
  return sue.completePencilPainting(0, 0);
};
const write = (sue: ApplianceManager, letters: string) => {
  // Found on "init" by name, whichever page the room shows.
  const text = shapesOf(sue, 'init').find((shape) => 'textareaBox' in shape)!;
  sue.updateTextarea(textBox(letters), text.identifier);
};
const beginText = (sue: ApplianceManager) => {
  sue.setMemberState({ currentApplianceName: ApplianceNames.text });
  drag(sue, {}, [0, 0]);
};

// The 10 in each list is Tom's square. The other widths come from Sue: 0 for a line, 40 for a text
// box, and the drag's extent for a rectangle. Her shape that goes from 20 to 40 during the
// crossing must end as one of 40, not as two.
it.each<
  [
    what: string,
    before: (sue: ApplianceManager) => void,
    meanwhile: (sue: ApplianceManager) => void,
    widths: [init: number[], a: number[]],
  ]
>([
  ['a line', () => {}, line, [[10, 0], [10]]],
  ['a shape', () => {}, (sue) => drawRectangle(sue, [0, 0], [30, 30]), [[10, 30], [10]]],
  [
    'the rest of a shape',
    (sue) => {
      sue.setMemberState({ currentApplianceName: ApplianceNames.rectangle });
      sue.onMouseDown({ x: 0, y: 0 });
      sue.onMouseMove({ x: 20, y: 20 });
    },
    (sue) => {
      sue.onMouseMove({ x: 40, y: 40 });
      sue.onMouseUp({ x: 40, y: 40 });
    },
    [[10, 40], [10]],
  ],
  ['a text', () => {}, (sue) => (beginText(sue), write(sue, 'hey')), [[10, 40], [10]]],
  ['the first letter of a text', beginText, (sue) => write(sue, 'h'), [[10, 40], [10]]],
  [
    'more letters of a text',
    (sue) => (beginText(sue), write(sue, 'h')),
    (sue) => write(sue, 'he'),
    [[10, 40], [10]],
  ],
  ['clearing the page', () => {}, (sue) => sue.cleanCurrentScene(true), [[], [10]]],
  [
    'deleting what was selected',
    (sue) => select(sue, ...shapesOf(sue, 'init')),
    (sue) => sue.delete(),
    [[], [10]],
  ],
])('%s stays on its page when somebody turns it meanwhile', (_, before, meanwhile, expected) => {
  const { sue, settle, widths } = cross(before, meanwhile);
  expect(widths()).toEqual([expected, expected]);
  // The next thing is for the page that she has before her now.
  line(sue);
  settle();
  // Sue has heard of the turn by now, so the new line is added on "a" and "init" stays as it was.
  expect(widths()[0]).toEqual([expected[0], [...expected[1], 0]]);
  expect(shapesOf(sue, 'init').every(({ selectable }) => selectable)).toBe(true);
});

it('who sees the page turn while he draws a line can take it back on its page', () => {
  let commit: Commit | null = null;
  const { sue, tom, settle, widths } = cross(
    (board) => board.createBezierCurve({ x: 0, y: 0 }),
    () => {},
  );
  // The line was begun before the turn and is finished after Sue has heard of it. It still belongs
  // to "init".
  commit = sue.completePencilPainting(0, 0);
  settle();
  expect(widths()[1]).toEqual([[10, 0], [10]]);
  sue.execute(commit!.undo);
  settle();
  expect(widths()).toEqual(Array.from({ length: 2 }, () => [[10], [10]]));
  // Undoing works on "init" without turning the room back to it.
  expect(tom.getCurrentScenePath()).toEqual(['a']);
});

it('a line goes with its page when that is removed meanwhile, and the next one is there', () => {
  const { boards, settle } = meet(2);
  const [tom, sue] = boards as [ApplianceManager, ApplianceManager];
  tom.putScenes([], [{ name: 'a' }]);
  line(sue);
  settle();
  tom.removeScenes(['init']);
  line(sue);
  settle();
  line(sue);
  settle();
  // The first line went with "init", and so did the second, which Sue drew before she heard of the
  // removal. Only the third is on "a".
  for (const board of boards) expect(shapesOf(board, 'a')).toHaveLength(1);
});
