/*
 * Checks that the lists which a room shares, of open decks, uploaded files and users who may
 * write, keep everybody's changes when several people make them at about the same time. `enter`
 * brings boards into a room with uploads replaced by stubs, and `slowDown` holds back a board's
 * socket messages, so that it acts on old lists and its own changes arrive late. Two tests play a
 * fixed order of events; the last plays random ones with cuts, and compares the boards with a set
 * of what should be there.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { finishedProgress, type CoursewareRecord } from '../../wire/resources';
import { Role } from '../../wire/rest';
import { dice } from '../testing/dice';
import { Member } from '../testing/member';
import { PATIENCE, withBoards } from '../testing/viewer';
import type { BoardStore } from './index';
import type { FileRequest } from './upload';

const boards = withBoards();

const FILE: CoursewareRecord = {
  resourceUuid: '',
  resourceName: 'Fractions',
  ext: 'pptx',
  size: 1,
  url: '',
  updateTime: 1,
  convert: true,
  taskUuid: 'task',
  taskProgress: finishedProgress([{ ppt: { width: 960, height: 540, src: 'http://cdn/1.png' } }]),
};
const IDS = ['a', 'b', 'c', 'd'];

async function enter(name: string, room: string, role: Role): Promise<BoardStore> {
  // The ids carry the prefix that entries of the kind "deck" have, so an entry's name can be
  // passed on as the id of its file.
  const courseWareList = IDS.map((id) => ({ ...FILE, resourceUuid: `deck ${id}` }));
  const member = await Member.inClass(name, { room, role, config: { courseWareList } });
  onTestFinished(() => member.act(() => member.room.leave()));
  const service = member.store.uploadService!;
  // Uploading and removing touch no storage here; what is left to test is the list in the room.
  vi.spyOn(service, 'removeMaterials').mockResolvedValue(undefined as never);
  vi.spyOn(service, 'handleUpload').mockImplementation(async ({ resourceUuid }) => ({
    ...FILE,
    resourceUuid,
  }));
  const board = member.store.boardStore as BoardStore;
  // `updatePagination` counts pages once the board is online in a room, so a count means that it
  // has joined.
  await vi.waitUntil(() => board.totalPage, PATIENCE);
  return board;
}

/** Until it connects anew, messages of this page come late, both ways. */
function slowDown({ room }: BoardStore, delay: () => number): void {
  // Walks through inner fields down to the WebSocket. If one is renamed, `Reflect.get` throws on
  // the missing part.
  const at = ['vennor', 'socketSession', 'connection', 'socket'];
  const socket = at.reduce<object>((part, name) => Reflect.get(part, name) as object, room!) as WebSocket;
  // Each message starts its own timer at once but also waits for the one before: with delays of
  // 200 and 50 sent together, both are delivered after 200, in order.
  const inOrder = <T>(deliver: (message: T) => void) => {
    let last = Promise.resolve();
    return (message: T) => {
      const arrival = new Promise((resolve) => setTimeout(resolve, delay()));
      last = last.then(() => arrival).then(() => deliver(message));
    };
  };
  const { send, onmessage } = socket;
  socket.send = inOrder((text: string) => {
    // A message whose turn comes after the socket has closed is lost, as on a broken line.
    if (socket.readyState === socket.OPEN) send.call(socket, text);
  });
  // Calls the handler saved above, since `socket.onmessage` is now this wrapper and would call
  // itself. Once the handler has been removed, late messages are dropped.
  socket.onmessage = inOrder((event: MessageEvent) => {
    if (socket.onmessage) onmessage!.call(socket, event);
  });
}

type Change = (board: BoardStore, id: string, isThere: boolean) => unknown;

/**
 * `isThere` is the state to reach. The keys are also the first word of an entry's name.
 */
const CHANGES: Record<string, Change> = {
  deck: (board, id, isThere) => (isThere ? board.putSceneByResourceUuid(id) : board.closeMaterial(id)),
  file: (board, id, isThere) =>
    isThere ? board.handleUpload({ resourceUuid: id } as FileRequest) : board.removeMaterialList([id]),
  user: (board, id, isThere) => (isThere ? board.grantUserPermission(id) : board.revokeUserPermission(id)),
};

/**
 * Leaves out the first tab, which stands for no deck. Sorting makes boards comparable whatever
 * order the entries came in.
 */
const entriesOf = ({ resourcesList, personalResources, grantUsers }: BoardStore) =>
  [
    ...resourcesList.slice(1).map(({ resourceUuid }) => resourceUuid),
    ...personalResources.map(({ id }) => id),
    ...grantUsers,
  ].toSorted();

it('writes again what a late list took back, and not what somebody has removed', async () => {
  const [tom, bob] = [await enter('tom', 'late', Role.teacher), await enter('bob', 'late', Role.assistant)];
  const areEverywhere = (...entries: string[]) =>
    expect.poll(() => [tom, bob].map(entriesOf), PATIENCE).toEqual([entries, entries]);
  // Neither has heard of the other.
  await Promise.all([tom.putSceneByResourceUuid('deck a'), bob.putSceneByResourceUuid('deck b')]);
  await Promise.all([tom.grantBoardPermission('user a'), bob.grantBoardPermission('user b')]);
  await areEverywhere('deck a', 'deck b', 'user a', 'user b');
  bob.closeMaterial('deck a');
  await bob.revokeUserPermission('user a');
  await bob.putSceneByResourceUuid('deck c');
  // The poll below passes at its first match. This pause gives a board time to bring back a
  // removed entry by mistake.
  await new Promise((resolve) => setTimeout(resolve, 300));
  await areEverywhere('deck b', 'deck c', 'user b');
});

it('gives nobody back the right that somebody else took from him, though the line hangs half way', async () => {
  const [tom, bob, eve] = [
    await enter('tom', 'half', Role.teacher),
    await enter('bob', 'half', Role.assistant),
    await enter('eve', 'half', Role.assistant),
  ];
  await tom.grantBoardPermission('user a');
  await vi.waitUntil(() => bob.grantUsers.length, PATIENCE);
  let messages = 0;
  // Counts messages of both directions. The second takes 500 ms, and later ones of its direction
  // queue up behind it.
  slowDown(bob, () => (messages++ === 1 ? 500 : 0));
  await bob.revokeUserPermission('user a');
  // Eve has to know of the removal first, or her own grant could rightly be based on a list with
  // "user a".
  await vi.waitUntil(() => !eve.grantUsers.length, PATIENCE);
  await eve.grantUserPermission('user b');
  // Outlasts the 500 ms, so that bob has heard the late message and had time to react to it.
  await new Promise((resolve) => setTimeout(resolve, 800));
  for (const board of [tom, bob, eve])
    await expect.poll(() => board.grantUsers, PATIENCE).toEqual(['user b']);
});

const SEEDS = Array.from({ length: Number(process.env.COUNT ?? 2) }, (_, i) => i + 1);

it.each(SEEDS)('keeps what each of two people said last of a tab, a file or a right (%d)', async (seed) => {
  const room = `lists${seed}`;
  const people = [await enter('tom', room, Role.teacher), await enter('bob', room, Role.assistant)];
  const roll = dice(seed);
  const there = new Set<string>();
  const story: string[] = [];
  const areBack = () => vi.waitUntil(() => people.every(({ line }) => line === 'fine'), PATIENCE);
  for (let step = 0; step < 80; step++) {
    const n = roll(2);
    const board = people[n]!;
    // Each has entries of his own, so that their order in time doesn't matter.
    const [kind, change] = Object.entries(CHANGES)[roll(3)]!;
    // `n` picks the person and his half of the ids: 0 has "a" and "b", 1 has "c" and "d".
    const entry = `${kind} ${IDS[2 * n + roll(2)]}`;
    // Turns round what the acting board shows at the moment, so each step asks for a real change.
    const isWanted = !entriesOf(board).includes(entry);
    if (isWanted) there.add(entry);
    else there.delete(entry);
    story.push(`${n} ${entry} ${isWanted}`);
    await change(board, entry, isWanted);
    // Slowing the same socket again wraps it once more, and the delays add up until it is
    // replaced.
    if (roll(10) === 0) slowDown(board, () => roll(200));
    if (roll(3) === 0) await new Promise((resolve) => setTimeout(resolve, roll(100)));
    if (roll(20) > 0) continue;
    await boards.cut(room, roll(300), board.localUserUuid);
    // Without this, `areBack` might still find the lines fine from before the cut.
    await new Promise((resolve) => setTimeout(resolve, 100));
    // A grant isn't put off but fails while the client is disconnected, so the next step waits for
    // the line.
    await areBack();
  }
  // The story stands on both sides of the comparison, so it can't cause a difference but is
  // printed with one.
  const seen = () => people.map((board) => [...story, 'at last', ...entriesOf(board)]);
  const wanted = [...story, 'at last', ...[...there].toSorted()];
  await expect.poll(seen, PATIENCE).toEqual([wanted, wanted]);
});
