/*
 * Plays several members of one room against each other and checks what each board then tells. meet
 * gives one board for each member, with ids counted from 1; settle is called between a change on
 * one board and the reading on another. The cases cover shared views, first settings, a member
 * that leaves in the middle of a stroke, and the merging of shared records.
 */
import { expect, it } from 'vitest';
import { AdminObserverId } from '../../engine/index';
import { strict } from '../../engine/testing/strict';
import { ApplianceNames } from '../appliances/appliance-names';
import type { ApplianceManager, Editable } from '../index';
import { meet } from '../testing/class';
import { ViewMode } from './view-state';

strict();

const view = (originX: number) => ({ originX, originY: 0, width: 800, height: 600, pixelWidth: 1 });

it('followers see what the broadcaster shows, and go on when another one takes over', () => {
  const { boards, settle, leave } = meet(3);
  const [teacher, student, free] = boards as [ApplianceManager, ApplianceManager, ApplianceManager];
  // Reads all three views from the third member's board, so the values of the other two have had
  // to reach it.
  const seen = () =>
    boards.map((_, i) => free.getViewState(i + 1)).map(({ mode, originX }) => [mode, originX]);
  teacher.setViewState({ mode: ViewMode.Broadcaster, ...view(5) });
  free.setViewState({ mode: ViewMode.Freedom, ...view(70) });
  // The student's own 99 doesn't last, since a follower takes the broadcaster's rectangle.
  student.setViewState({ mode: ViewMode.Follower, ...view(99) });
  settle();
  // Sent without a mode: the teacher stays the broadcaster and the follower moves from 5 to 10.
  teacher.setViewState(view(10));
  settle();
  expect(seen()).toEqual([
    [ViewMode.Broadcaster, 10],
    [ViewMode.Follower, 10],
    [ViewMode.Freedom, 70],
  ]);
  // Who reads without a member follows too.
  expect(free.getViewState(AdminObserverId)).toMatchObject({ mode: ViewMode.Follower, originX: 10 });
  leave(teacher);
  expect([free.getBroadcasterId(), free.getViewState(AdminObserverId).mode]).toEqual([
    undefined,
    ViewMode.Freedom,
  ]);
  // The student wasn't asked again. It stayed a follower when the teacher left, so the new
  // broadcast reaches it at once.
  free.setViewState({ mode: ViewMode.Broadcaster, ...view(20) });
  settle();
  expect(student.getViewState()).toMatchObject({ mode: ViewMode.Follower, originX: 20 });
  expect(student.getBroadcasterId()).toBe(3);
});

it('everybody begins with a pencil in a colour of their own', () => {
  const { boards } = meet(4);
  const board = boards[0]!;
  const states = boards.map((_, i) => board.getMemberState(i + 1)!);
  // Joined into text because a Set compares arrays by identity and would count four even if the
  // colours were equal.
  expect(new Set(states.map(({ strokeColor }) => strokeColor.join())).size).toBe(4);
  expect(states[0]).toMatchObject({
    currentApplianceName: ApplianceNames.pencil,
    strokeWidth: 4,
    textSize: 16,
  });
  // The observer has no member, yet gets a state with black as its colour, while an id that nobody
  // has gets undefined.
  expect(board.getMemberState(AdminObserverId)).toMatchObject({ strokeColor: [0, 0, 0] });
  expect(board.getMemberState(9)).toBeUndefined();
  expect(board.getMemberIdWithUserId('member3')).toBe(3);
});

it('what a member was drawing stays when the member leaves, though the page was turned', () => {
  const { boards, settle, leave } = meet(2);
  const [tom, sue] = boards as [ApplianceManager, ApplianceManager];
  sue.createBezierCurve({ x: 0, y: 0 });
  settle();
  const [stroke] = tom.scene.components as Editable[];
  // Tom turns to another page before Sue leaves, so her stroke has to be ended on a page that he
  // isn't looking at.
  tom.putScenes([], [{ name: 'a' }]);
  tom.changeScene(['a']);
  leave(sue);
  // The stroke can be selected once Sue's leaving has ended it, and it is still there when Tom
  // turns back.
  expect(stroke!.selectable).toBe(true);
  expect(tom.getMemberDisplayers().map((member) => member.memberId)).toEqual([1]);
  tom.changeScene(['init']);
  expect(tom.scene.components).toEqual([stroke]);
});

it('what the members share is merged key by key', () => {
  const { boards, settle } = meet(2);
  const [tom, sue] = boards as [ApplianceManager, ApplianceManager];
  tom.setGlobalState({ follow: true, page: 1 });
  tom.putInvisiblePlugin('quiz', { open: true, answer: 1 });
  settle();
  // A key given as undefined is gone for readers, while the keys that aren't named, such as follow
  // and open, keep their values.
  sue.setGlobalState({ page: undefined });
  sue.updateAttributesInvisiblePlugin('quiz', { answer: undefined });
  settle();
  expect(tom.getGlobalState()).toEqual({ currentSceneIndex: 0, follow: true });
  expect(tom.getAttributesWithInvisiblePlugin('quiz')).toEqual({ open: true });
});
