import { expect, it } from 'vitest';
import { strict } from '../../engine/testing/strict';
import { ApplianceNames } from '../appliances/appliance-names';
import { TextareaShape, type ApplianceManager } from '../index';
import { drag, meet, select } from '../testing/class';
import type { TextareaBox } from './textarea-records';

strict();

const box = (originalText: string, scale = 1): TextareaBox => ({
  scale,
  width: 40,
  height: 20,
  textLines: [],
  originalText,
});
const texts = (board: ApplianceManager) =>
  board.scene.components.filter((component) => component instanceof TextareaShape);
const shown = (board: ApplianceManager) => texts(board).map((text) => text.textareaBox.originalText);

function writing(count = 1) {
  const { boards, settle } = meet(count);
  for (const board of boards) {
    board.setMemberState({ currentApplianceName: ApplianceNames.text, textSize: 24 });
    drag(board, {}, [0, 0]);
  }
  settle();
  return { boards, board: boards[0]!, settle };
}

it('a new text area has the size of its member, and vanishes when nobody types', () => {
  const { board } = writing();
  expect(texts(board).map((text) => [text.textSize, text.currentScale, text.editedBy])).toEqual([
    [16, 1.5, 1],
  ]);
  expect(drag(board, {}, [50, 0])).toBeNull();
  expect(texts(board).map(({ originX }) => originX)).toEqual([50]);
  expect([board.releaseAllTextarea(), texts(board)]).toEqual([null, []]);
});

it('an edit is one step: made, changed, emptied', () => {
  const { board } = writing();
  const [text] = texts(board);
  for (const typed of ['h', 'he', 'hey']) board.updateTextarea(box(typed), text!.identifier);
  const made = board.setMemberStateWithCommitter({
    currentApplianceName: ApplianceNames.selector,
  }).committer!;
  const hit = { hitTestIdentifies: [text!.identifier] };
  const edit = () => [0, 1].map(() => drag(board, hit, [0, 0]));
  edit();
  expect(text!.editedBy).toBe(1);
  board.updateTextarea(box('hello'));
  const changed = board.releaseAllTextarea()!;
  edit();
  board.updateTextarea(box(''));
  const emptied = board.releaseAllTextarea()!;
  const history = [emptied, changed, made].map(({ undo }) => (board.execute(undo), shown(board).join()));
  expect(history).toEqual(['hello', 'hey', '']);
  board.execute(made.redo);
  expect(texts(board).map((again) => [again.textareaBox.originalText, again.editedBy])).toEqual([
    ['hey', undefined],
  ]);
});

it('format and size change what the member holds, and undo puts them back', () => {
  const { board } = writing();
  const [text] = texts(board);
  board.updateTextarea(box('a'));
  board.setMemberState({ currentApplianceName: ApplianceNames.selector });
  drag(board, { hitTestIdentifies: [text!.identifier] }, [0, 0]);
  expect(board.updateTextareaFormat({ bold: true }, {})).toBeNull();
  const size = { scale: 1, width: 50, height: 20 };
  const bold = board.updateTextareaFormat({ bold: true }, { [text!.identifier]: size })!;
  const large = board.updateTextareaFontSize(32)!;
  expect([text!.format.bold, text!.currentScale, text!.width]).toEqual([true, 2, 100]);
  board.execute(large.undo);
  board.execute(bold.undo);
  expect([text!.format.bold, text!.currentScale, text!.width]).toEqual([false, 1, 40]);
  board.updateTextareaFontSize(32);
  board.updateTextareaScale(3);
  expect(text!.currentScale).toBe(3);
});

it('one member can end all edits, and nobody loses a text', () => {
  const { boards, board, settle } = writing(2);
  for (const [i, member] of boards.entries()) member.updateTextarea(box(`text ${i}`));
  settle();
  board.releaseAllTextarea();
  settle();
  for (const member of boards) {
    expect(member.hasEditingTextarea()).toBe(false);
    expect(shown(member)).toEqual(['text 0', 'text 1']);
  }
});

it('who chooses a tool leaves what the others type alone, until he points at it', () => {
  const { boards, board, settle } = writing(2);
  for (const [i, member] of boards.entries()) member.updateTextarea(box(`text ${i}`));
  settle();
  const typing = () => boards.map((member) => member.hasEditingTextarea());
  board.setMemberState({ currentApplianceName: ApplianceNames.selector });
  settle();
  expect(typing()).toEqual([false, true]);
  const others = texts(board)[1]!;
  select(board, others);
  settle();
  expect(typing()).toEqual([true, true]);
  drag(board, { hitTestIdentifies: [others.identifier] }, [0, 0]);
  settle();
  expect(typing()).toEqual([true, false]);
  for (const member of boards) expect(shown(member)).toEqual(['text 0', 'text 1']);
});
