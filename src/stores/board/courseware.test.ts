/*
 * Plays whole members against a shared board and checks what the room ends up holding: tabs,
 * pages, file lists, downloads and rights. Tests that need a board join through `teacherIn`, under
 * a room name of their own, so that nothing is left over from another test. Uploads, removals and
 * the courseware cache are replaced by spies, while scenes and global state go through the room.
 * What has to travel through the room is polled for with `PATIENCE`; what the acting store changes
 * itself is mostly read at once.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { coursewareCache } from '../../services/courseware-cache';
import { finishedProgress, type CoursewareRecord } from '../../wire/resources';
import { Role } from '../../wire/rest';
import type { AppStoreParams } from '../root/params';
import { Member } from '../testing/member';
import { PATIENCE, withBoards } from '../testing/viewer';
import type { BoardStore } from './index';
import type { FileRequest } from './upload';

/**
 * Tests cut the line of one room through this, by the name they joined it under.
 */
const boards = withBoards();

/** As a host page brings it: its pages have no names. */
const DECK: CoursewareRecord = {
  resourceUuid: 'deck',
  resourceName: 'Fractions',
  ext: 'pptx',
  size: 1,
  url: '',
  updateTime: 1,
  convert: true,
  taskUuid: 'task',
  taskProgress: finishedProgress(
    [1, 2].map((page) => ({ ppt: { width: 960, height: 540, src: `http://cdn/${page}.png` } })),
  ),
};
/**
 * It has no task and no pages, so it stands for a file that is listed but can't be downloaded as a
 * converted package.
 */
const SONG: CoursewareRecord = {
  resourceUuid: 'song',
  resourceName: 'Song',
  ext: 'mp3',
  size: 1,
  url: '',
  updateTime: 1,
};

/**
 * Resolves when the board counts its first pages, so tests may use `board.room!` without a check.
 * Leaving is registered before the wait, so that a test that times out here still leaves its room.
 */
async function teacherIn(room: string, config: Partial<AppStoreParams['config']> = {}) {
  const member = await Member.inClass('tom', { room, role: Role.teacher, config });
  const board = member.store.boardStore as BoardStore;
  onTestFinished(() => member.act(() => member.room.leave()));
  await vi.waitUntil(() => board.totalPage, PATIENCE);
  return { board, store: member.store };
}

/**
 * One string for each open tab, with the page counted from 0: the deck on its second page reads
 * `Fractions 1`.
 */
const tabsOf = ({ resourcesList }: BoardStore) =>
  resourcesList.map(({ file, currentPage }) => `${file.name} ${currentPage}`);

it("shows the host's first courseware under its name, at the page it was left on, until the tabs are reset", async () => {
  const stored = new Set<string>();
  // Downloads await this promise and fail when it yields false, so it is true for this test and is
  // put back afterwards.
  coursewareCache.isServed = Promise.resolve(true);
  onTestFinished(() => void (coursewareCache.isServed = Promise.resolve(false)));
  vi.spyOn(coursewareCache, 'hasTaskUUID').mockImplementation(async (task) => stored.has(task));
  // Reports no progress. The 100 below therefore comes from the list being built again after the
  // package is stored.
  vi.spyOn(coursewareCache, 'startDownload').mockImplementation(async (task) => void stored.add(task));
  vi.spyOn(coursewareCache, 'clearAllCache').mockImplementation(async () => stored.clear());
  const { board } = await teacherIn('brought', { courseWareList: [DECK] });
  const shown = () => board.room!.state.sceneState.scenePath;
  const progress = () => board.downloadList.map((item) => item.progress);

  await board.fetchRoomScenes();
  // The directory carries the name of the file, not its id, and the nameless pages are counted
  // from 1.
  await expect.poll(shown, PATIENCE).toBe('/Fractions/1');
  await expect.poll(() => board.totalPage, PATIENCE).toBe(2);
  board.changePage(1);
  await expect.poll(() => tabsOf(board), PATIENCE).toEqual(['board 0', 'Fractions 1']);
  // Back to the board's own pages, while the tab of the deck stays open on its second page.
  board.changeSceneItem('init');
  await expect.poll(shown, PATIENCE).toBe('/init');
  await board.fetchRoomScenes();
  // The second call has to find the open tab again and not begin at page 1.
  await expect.poll(shown, PATIENCE).toBe('/Fractions/2');

  expect(progress()).toEqual([100]);
  await board.deleteAllCache();
  expect(progress()).toEqual([0]);
  // This goes through the courseware that the room has published, not through the rows of the
  // download list.
  await board.downloadAll();
  expect(progress()).toEqual([100]);

  // The tab of the board survives, because `resourcesList` puts it first whatever the room's rows
  // say.
  board.resetBoardScenes();
  await expect.poll(() => tabsOf(board), PATIENCE).toEqual(['board 0']);
});

it("lists the host's personal files, and an upload only once and only when it has a record", async () => {
  const { board, store } = await teacherIn('personal', { personalCourseWareList: [DECK, SONG] });
  const names = () => board.personalResources.map(({ name }) => name);
  // The names come back by way of the room's global state, hence the poll.
  board.syncLocalPersonalCourseWareList();
  await expect.poll(names, PATIENCE).toEqual(['Fractions', 'Song']);
  await board.putSceneByResourceUuid('deck');
  await expect.poll(() => tabsOf(board), PATIENCE).toEqual(['board 0', 'Fractions 0']);

  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  // An answer without a record, one with an id that is already listed, and a new one. The first
  // accounts for the single error, the second is dropped without one, and the third is listed.
  const results = [
    {},
    { ...SONG, resourceName: 'Again' },
    { ...SONG, resourceUuid: 'new', resourceName: 'New' },
  ];
  for (const result of results) {
    // Spying again on the same method gives the same spy, so each round just swaps the answer.
    vi.spyOn(store.uploadService!, 'handleUpload').mockResolvedValue(result as CoursewareRecord);
    await board.handleUpload({} as FileRequest);
  }
  await expect.poll(names, PATIENCE).toEqual(['Fractions', 'Song', 'New']);
  // The loading mark has to be gone after the failed upload as well as after the others.
  expect([errors.mock.calls.length, board.fileLoading]).toEqual([1, false]);
});

// Each row holds the deed, the page before it, the page expected after it, and the deed as code.
// Going back to `/1` shows that the class returns to the page it had left, not to the first one.
it.each([
  ['closes a tab that nobody sees', '/1', '/1', async (board: BoardStore) => board.closeMaterial('deck')],
  ['deletes a file that nobody sees', '/1', '/1', (board: BoardStore) => board.removeMaterialList(['deck'])],
  [
    'deletes a file beside the shown one',
    '/deck/2',
    '/deck/2',
    (board) => board.removeMaterialList(['song']),
  ],
  ['closes the shown tab', '/deck/2', '/1', async (board) => board.closeMaterial('deck')],
  ['deletes the shown file', '/deck/2', '/1', (board) => board.removeMaterialList(['deck'])],
] satisfies [string, string, string, (board: BoardStore) => Promise<void>][])(
  'who %s leads the class from %s to %s',
  async (deed, from, to, run) => {
    // The deed without its spaces names the room, which gives each row a fresh one.
    const { board, store } = await teacherIn(deed.replaceAll(' ', ''), {
      personalCourseWareList: [DECK, SONG],
    });
    vi.spyOn(store.uploadService!, 'removeMaterials').mockResolvedValue(undefined as never);
    board.syncLocalPersonalCourseWareList();
    // Gives the board a second page, `/1`. Its tab is then at page 1, so `pathOfTab` answers with
    // the remembered path and not with the start of the board.
    board.setTool('blank-page');
    await board.putSceneByResourceUuid('deck');
    board.changePage(1);
    // Rows that begin on the board open the deck too, so that there is a hidden tab to close or
    // delete.
    if (from === '/1') board.changeSceneItem('init');
    const shown = () => board.room!.state.sceneState.scenePath;
    expect(shown()).toBe(from);
    await run(board);
    // No poll here: the deed has moved the room by the time it resolves.
    expect(shown()).toBe(to);
  },
);

it('opens files with any id once, each beside the pages of the board', async () => {
  // Ids that clash with something: the name of a page of the board, the key of its tab, the
  // separator of paths, and a key that sets the prototype when assigned on an ordinary object.
  const ids = ['1', 'init', 'a/b', '', '__proto__'];
  const { board } = await teacherIn('ids', {
    courseWareList: ids.map((id) => ({ ...DECK, resourceUuid: id, resourceName: `file ${id}` })),
  });
  board.setTool('blank-page');
  // Ten openings have to give five tabs beside the board's, in the order of the first five.
  for (const id of [...ids, ...ids]) await board.putSceneByResourceUuid(id);
  expect(tabsOf(board)).toEqual(['board 1', ...ids.map((id) => `file ${id} 0`)]);
  board.changePage(1);
  for (const { resourceUuid, file } of board.resourcesList) {
    board.changeSceneItem(resourceUuid);
    // Two pages everywhere: the board has its first and the blank one, each deck its two slides.
    // The file name stands on both sides just to tell which id broke.
    expect([file.name, board.activeSceneName, board.totalPage]).toEqual([file.name, resourceUuid, 2]);
  }
  // The slice is a copy without the board's tab, so closing tabs doesn't disturb the loop.
  for (const { resourceUuid } of board.resourcesList.slice(1)) board.closeMaterial(resourceUuid);
  expect(tabsOf(board)).toEqual(['board 1']);
});

it('lists an upload, and strikes a deleted file off, when the board is back from an outage', async () => {
  const { board, store } = await teacherIn('outage');
  // Breaks the line while the service is still working, so that its answer arrives when nothing
  // can be written to the room.
  const duringOutage = async <T>(answer: T) => {
    await boards.cut('outage', 300);
    await vi.waitUntil(() => board.line === 'reconnecting', PATIENCE);
    return answer;
  };
  vi.spyOn(store.uploadService!, 'handleUpload').mockImplementation(() => duringOutage(SONG));
  vi.spyOn(store.uploadService!, 'removeMaterials').mockImplementation(() => duringOutage({} as never));
  const names = () => board.personalResources.map(({ name }) => name);
  // `listed` may come only after the line is back and the record is written, so the names need no
  // poll.
  expect(await board.upload.send(new File(['la'], 'Song.mp3'))).toBe('listed');
  expect(names()).toEqual(['Song']);
  // Waits for the board by itself, then copies the shortened list into the store before it
  // resolves.
  await board.removeMaterialList(['song']);
  expect(names()).toEqual([]);
});

it('says that a grant failed when there is no board', async () => {
  const tom = Member.offline('tom', { role: Role.teacher });
  await tom.store.boardStore.grantBoardPermission('amy2');
  await tom.store.boardStore.revokeBoardPermission('amy2');
  // Switching somebody who has no rights yet counts as granting, and so fails with the words of a
  // grant.
  await tom.store.boardStore.switchPermission('amy2');
  const refused = 'toast.failed_to_authorize_whiteboard';
  expect(tom.told).toEqual([refused, 'toast.failed_to_deauthorize_whiteboard', refused]);
});

it('says that a grant has succeeded only when the service agrees', async () => {
  const { board, store } = await teacherIn('rights');
  const amy = await Member.inClass('amy', { room: 'rights' });
  onTestFinished(() => amy.act(() => amy.room.leave()));
  await board.grantBoardPermission(amy.uuid);
  expect(store.uiStore.toast$.value.eventName).toBe('toast.granted_board_success');
  // Amy must be able to write first. Otherwise her refusal below would show no more than that she
  // has no board to write on.
  await vi.waitUntil(() => amy.store.boardStore.room?.isWritable, PATIENCE);
  // Who may write may not let others write.
  await amy.store.boardStore.grantBoardPermission('ben2');
  expect(amy.told.at(-1)).toBe('toast.failed_to_authorize_whiteboard');
});

it('shows an open deck where it was left, and begins a closed one anew', async () => {
  // The name of the deck has a dash in it, like the keys of the slide state, which end in a dash
  // and the page's index.
  const slides = [1, 2].map((page) => ({
    name: String(page),
    ppt: { width: 960, height: 540, src: `pptx://cdn/dynamicConvert/de-ck/${page}.slide` },
  }));
  const { board } = await teacherIn('anew', { courseWareList: [{ ...DECK, scenes: slides }] });
  const state = () => board.room!.state.globalState.__pptState;
  const seen = { sequenceSteps: { main: 3 } };
  const playing = { film: { playing: true, currentTime: 2 } };
  await board.putSceneByResourceUuid('deck');
  board.changePage(1);
  // The key is replaced as a whole, so what the slides have put there is spread in first. The
  // `other` entries belong to a different deck and have to outlive everything below.
  board.room!.setGlobalState({
    __pptState: {
      ...(state() as object),
      'de-ck-0': seen,
      'other-0': seen,
      mediaStates: { 'de-ck-1': playing, 'other-1': playing },
    },
  });
  board.changeSceneItem('init');
  await board.putSceneByResourceUuid('deck');
  expect(board.room!.state.sceneState.scenePath).toBe('/deck/2');
  // Leaving an open deck for the board keeps both its page and the steps played on it.
  expect(state()).toMatchObject({ 'de-ck-0': seen });

  board.closeMaterial('deck');
  await board.putSceneByResourceUuid('deck');
  expect(board.room!.state.sceneState.scenePath).toBe('/deck/1');
  // After closing, the deck starts on its first page with its steps emptied, while the other deck
  // keeps its steps and its playing film.
  expect(state()).toMatchObject({
    pageIndex: 0,
    'de-ck-0': {},
    'other-0': seen,
    mediaStates: { 'other-1': playing },
  });
  // `toMatchObject` accepts `{}` for a filled object and overlooks extra keys. The text shows that
  // the old steps are really gone and that nothing is left of the second slide.
  expect(JSON.stringify(state())).not.toMatch(/de-ck-0":{"seq|de-ck-1/);
});

it('does what the teacher asks for during an outage when the line is back, and each thing once', async () => {
  const { board } = await teacherIn('away', { courseWareList: [DECK] });
  const ben = await Member.inClass('ben', { room: 'away' });
  onTestFinished(() => ben.act(() => ben.room.leave()));
  // What both members are compared by: the page, the number of open tabs and the full screen.
  const look = ({ room, resourcesList, isFullScreen }: BoardStore) => [
    room?.state.sceneState.scenePath,
    resourcesList.length,
    isFullScreen,
  ];
  await board.putSceneByResourceUuid('deck');
  for (const _page of [1, 2, 3]) board.setTool('blank-page');
  board.changePage(0);

  await boards.cut('away', 300);
  await vi.waitUntil(() => board.line === 'reconnecting', PATIENCE);
  board.closeMaterial('deck');
  // Three clicks on a dead line are expected to move the class by one page, to `/1`, not by three.
  for (const _click of [1, 2, 3]) board.changeFooterMenu('next_page');
  board.setTool('pen');
  board.changeHexColor('#102030');
  board.zoomBoard('fullscreen');
  // Tool, colour and full screen answer the teacher at once, before the room has heard of them.
  expect([board.selector, board.currentColor, board.isFullScreen]).toEqual(['pen', '#102030', true]);

  // Ben is asked first, since his store can know these things only from the room.
  await expect.poll(() => look(ben.store.boardStore as BoardStore), PATIENCE).toEqual(['/1', 1, true]);
  expect(look(board)).toEqual(['/1', 1, true]);
  // `#102030` is 16, 32, 48 in decimal, and the tool `pen` is the room's `pencil`.
  const pen = { currentApplianceName: 'pencil', strokeColor: [16, 32, 48] };
  expect(board.room!.state.memberState).toMatchObject(pen);
});

it('forgets a click of an outage that leads nowhere by then, and no other', async () => {
  const { board } = await teacherIn('nowhere', { courseWareList: [DECK] });
  await board.putSceneByResourceUuid('deck');
  await boards.cut('nowhere', 300);
  await vi.waitUntil(() => board.line === 'reconnecting', PATIENCE);
  // With the deck closed the board has one page left, so the click that follows has no next page
  // to go to.
  board.closeMaterial('deck');
  board.changeFooterMenu('next_page');
  board.zoomBoard('fullscreen');
  const shared = () => [tabsOf(board), board.room!.state.globalState.isFullScreen];
  // The full screen was asked for after the click that leads nowhere, and still has to arrive.
  await expect.poll(shared, PATIENCE).toEqual([['board 0'], true]);
});

it('lists the files of two people whose uploads end at the same moment', async () => {
  const { board, store } = await teacherIn('both');
  const bob = await Member.inClass('bob', { room: 'both', role: Role.assistant });
  onTestFinished(() => bob.act(() => bob.room.leave()));
  const other = bob.store.boardStore as BoardStore;
  await vi.waitUntil(() => other.totalPage, PATIENCE);
  const file = new File(['la'], 'Song.mp3');
  // Each member's service answers with an id of its own, so the two records can't be taken for the
  // same file.
  const send = ({ boardStore, uploadService }: typeof store, resourceUuid: string) => {
    vi.spyOn(uploadService!, 'handleUpload').mockResolvedValue({ ...SONG, resourceUuid });
    return (boardStore as BoardStore).upload.send(file);
  };
  expect(await Promise.all([send(store, 'hers'), send(bob.store, 'his')])).toEqual(['listed', 'listed']);
  // Sorted, because it isn't settled whose row reaches the room first.
  const listed = () => [board, other].map((at) => at.personalResources.map(({ id }) => id).sort());
  // Both stores must show both ids. If each upload wrote back the whole list it had read, one of
  // the two would be lost.
  await expect.poll(listed, PATIENCE).toEqual(Array(2).fill(['hers', 'his']));
});
