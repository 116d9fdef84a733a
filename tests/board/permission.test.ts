/*
 * These tests follow what a student may do on a board as permission comes and goes, and how
 * somebody's stay ends by removal or by leaving. `lesson` gives a teacher and a student without
 * permission, and `standOf` reads in one go the tools, mode, writability and toasts of a client.
 * The toasts pile up in the page for the whole test, so the expected lists grow from step to step
 * and also reveal a message shown twice.
 */
import { expect, it } from 'vitest';
import { Role, RoomType } from '../../src/wire/rest';
import { usePeople, useServices } from '../support/use';
import { newBoardId, paint, useBoardPage, type Painter } from './use';

const services = useServices({ env: useBoardPage() });
const people = usePeople();

/**
 * More than a student gets: of these, Amy has `register` while reading and also `selection` and
 * `pen` while writing. The other two stay hidden from her in both cases.
 */
const TOOLS = ['selection', 'pen', 'cloud', 'register', 'student_list'];

async function lesson() {
  const boardId = newBoardId();
  const tom = await paint(services(), people, 'tom', { boardId, role: Role.teacher });
  const amy = await paint(services(), people, 'amy', { boardId });
  await amy.page.evaluate(
    (tools) => board.installTools(tools.map((value) => ({ value, label: value }))),
    TOOLS,
  );
  return { boardId, tom, amy };
}

const standOf = ({ page }: Painter) =>
  page.evaluate(() => ({
    tools: board.tools.map(({ value }) => value),
    tool: board.currentSelector,
    mode: board.room!.state.broadcastState.mode,
    isWritable: board.room!.isWritable,
    told: toasts,
  }));

it('lets a student write while the teacher allows it, whatever else happens on the board', async () => {
  const { tom, amy } = await lesson();
  const reading = { tools: ['register'], mode: 'follower', isWritable: false };
  // `toMatchObject` ignores what is not listed, so the chosen tool is left open here. Arrays must
  // match in full, so an extra tool or toast fails.
  expect(await standOf(amy)).toMatchObject({ ...reading, told: [] });
  const write = amy.page.evaluate(() => board.room!.setGlobalState({ x: 1 }));
  await expect(write).rejects.toThrow('you can only call it when room is writable');

  await tom.grant('amy');
  await amy.canWrite();
  const writing = { tools: ['selection', 'pen', 'register'], mode: 'freedom', isWritable: true };
  const accepted = 'toast.teacher_accept_whiteboard';
  await expect.poll(() => standOf(amy)).toMatchObject({ ...writing, tool: 'selection', told: [accepted] });

  await amy.tool('pen');
  await amy.page.mouse.move(100, 100);
  await amy.page.mouse.down();
  await amy.page.mouse.move(200, 150, { steps: 5 });
  // None of this is hers: her pen stays where it is.
  await tom.page.evaluate(() => board.zoomBoard('fullscreen'));
  await tom.grant('ben');
  // Both changes must have reached Amy while her button is down. Otherwise the second half of the
  // stroke could be over before they could disturb it.
  await amy.page.waitForFunction(() => board.isFullScreen && board.checkUserPermission('ben'));
  await amy.page.mouse.move(300, 100, { steps: 5 });
  await amy.page.mouse.up();
  for (let i = 0; i < 3; i++) await tom.tool('blank-page');
  await amy.page.waitForFunction(() => board.currentPage === 4);
  // Draws without choosing the pen again, so the tool has to outlast the three page turns.
  await amy.drag([100, 100], [300, 300]);
  // The interrupted stroke must count as one thing on the first page. Had it been cut in two,
  // `init` would be 2.
  for (const painter of [tom, amy]) await painter.see({ init: 1, 1: 0, 2: 0, 3: 1 });
  expect(await standOf(amy)).toMatchObject({ ...writing, tool: 'pen', told: [accepted] });

  await tom.page.evaluate(() => board.revokeBoardPermission('amy'));
  await amy.canWrite(false);
  await expect
    .poll(() => standOf(amy))
    .toMatchObject({ ...reading, told: [accepted, 'toast.teacher_cancel_whiteboard'] });
  // The grants to Amy and Ben and the one withdrawal, each told to the teacher once. Amy heard
  // nothing of Ben's.
  expect((await standOf(tom)).told).toEqual([
    'toast.granted_board_success',
    'toast.granted_board_success',
    'toast.revoke_board_success',
  ]);
});

it('ends for who is removed by the service, and can be left then', async () => {
  const { boardId, tom, amy } = await lesson();
  await amy.page.evaluate(() => {
    board.boardClient!.on('onKickedWithReason', (reason) => void toasts.push(reason));
  });
  await services().push('board', { room: boardId, user: 'amy', message: { t: 'kick', reason: 'enough' } });
  await amy.page.waitForFunction(() => toasts.includes('enough'));
  // The phase and the online flag are read before `leave`, to show what the removal itself did.
  // Leaving must still succeed on a room that is already disconnected, and it puts the zoom back
  // to 100.
  const left = await amy.page.evaluate(async () => {
    const { phase } = board.room!;
    const { online } = board;
    await board.leave();
    return { phase, online, ready: board.ready, zoom: board.zoomValue };
  });
  expect(left).toEqual({ phase: 'disconnected', online: false, ready: false, zoom: 100 });
  await tom.page.evaluate(() => board.room!.disconnect());
  // The first call has ended the room, so a second one is refused with an error instead of being
  // ignored.
  const again = tom.page.evaluate(() => board.room!.disconnect());
  await expect(again).rejects.toThrow('room did disconnect');
});

it.each(['at once', 'when the line is there'])(
  'leaves no member behind when the class is left during the join, %s',
  async (moment) => {
    const { boardId, tom } = await lesson();
    const membersOf = ({ page }: Painter) => page.evaluate(() => board.room!.state.roomMembers.length);
    // Ben does not come through `paint`, which returns only after the board is joined. Here the
    // join has to be started by hand, so that it can be interrupted.
    const boardToken = await services().token('board', { room: boardId, user: 'ben' });
    const ben = await people.open(services().origin);
    await ben.page.waitForFunction(() => 'openBoard' in globalThis);
    const visitor = {
      boardId,
      boardToken,
      userUuid: 'ben',
      userName: 'ben',
      userRole: Role.student,
      roomType: RoomType.smallClass,
      moment,
    };
    const outcome = ben.page.evaluate(async (who) => {
      // Both outcomes become a text right away. The join fails while `leave` is still awaited, and
      // without a handler by then it would count as an unhandled rejection.
      const joining = openBoard(who).then(
        () => 'joined',
        (error: Error) => error.message,
      );
      if (who.moment !== 'at once') {
        // Its code comes with the first join.
        while (!board.boardClient) await new Promise((resolve) => setTimeout(resolve));
        // Waits for the first phase change of the client, so that leaving meets a connection
        // already under way. The other case leaves right after `openBoard` is called.
        await new Promise((resolve) => board.boardClient!.once('onPhaseChanged', resolve));
      }
      await board.leave();
      return joining;
    }, visitor);
    expect(await outcome).toBe('the board was left while it was being joined');
    // Amy is at the board too but may not write, and this count of one leaves her out. It is
    // polled because an unfinished join may take a moment to disappear.
    await expect.poll(() => membersOf(tom)).toBe(1);
  },
);
