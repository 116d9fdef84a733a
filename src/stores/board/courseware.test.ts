import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import type { Running } from '../../../local-services/main';
import { startServices } from '../../../local-services/testing/services';
import { BizLogger } from '../../services/biz-logger';
import { coursewareCache } from '../../services/courseware-cache';
import { EduLogger } from '../../session-core';
import { RoomPhase } from '../../whiteboard/types';
import { finishedProgress, type CoursewareRecord } from '../../wire/resources';
import { Role } from '../../wire/rest';
import type { AppStoreParams } from '../root/params';
import { Member } from '../testing/member';
import type { BoardStore } from './index';
import type { FileRequest } from './upload';

const PATIENCE = { timeout: 15_000, interval: 10 };

let services: Running;
beforeAll(async () => {
  EduLogger.setLogLevel('None');
  BizLogger.setLogLevel(false);
  for (const level of ['debug', 'info', 'log'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  // The camera glides; nobody looks.
  vi.stubGlobal('requestAnimationFrame', () => 0);
  vi.stubGlobal('cancelAnimationFrame', () => {});
  await import('./board-client');
  services = await startServices();
  globalThis.LOCAL_SERVICES = { port: services.host.settings.port };
});
afterAll(() => services.close());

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
const SONG: CoursewareRecord = {
  resourceUuid: 'song',
  resourceName: 'Song',
  ext: 'mp3',
  size: 1,
  url: '',
  updateTime: 1,
};

async function teacherIn(room: string, config: Partial<AppStoreParams['config']> = {}) {
  const member = await Member.inClass('tom', { room, role: Role.teacher, config });
  const board = member.store.boardStore as BoardStore;
  onTestFinished(() => member.act(() => member.room.leave()));
  await vi.waitUntil(() => board.totalPage, PATIENCE);
  return { board, store: member.store };
}

const tabsOf = ({ resourcesList }: BoardStore) =>
  resourcesList.map(({ file, currentPage }) => `${file.name} ${currentPage}`);

it("shows the host's first courseware under its name, at the page it was left on, until the tabs are reset", async () => {
  const stored = new Set<string>();
  vi.spyOn(coursewareCache, 'hasTaskUUID').mockImplementation(async (task) => stored.has(task));
  vi.spyOn(coursewareCache, 'startDownload').mockImplementation(async (task) => void stored.add(task));
  vi.spyOn(coursewareCache, 'clearAllCache').mockImplementation(async () => stored.clear());
  const { board } = await teacherIn('brought', { courseWareList: [DECK] });
  const shown = () => board.room!.state.sceneState.scenePath;
  const progress = () => board.downloadList.map((item) => item.progress);

  await board.fetchRoomScenes();
  await expect.poll(shown, PATIENCE).toBe('/Fractions/1');
  await expect.poll(() => board.totalPage, PATIENCE).toBe(2);
  board.changePage(1);
  await expect.poll(() => tabsOf(board), PATIENCE).toEqual(['board 0', 'Fractions 1']);
  board.changeSceneItem('init');
  await expect.poll(shown, PATIENCE).toBe('/init');
  await board.fetchRoomScenes();
  await expect.poll(shown, PATIENCE).toBe('/Fractions/2');

  expect(progress()).toEqual([100]);
  await board.deleteAllCache();
  expect(progress()).toEqual([0]);
  await board.downloadAll();
  expect(progress()).toEqual([100]);

  board.resetBoardScenes();
  await expect.poll(() => tabsOf(board), PATIENCE).toEqual(['board 0']);
});

it("lists the host's personal files, and an upload only once and only when it has a record", async () => {
  const { board, store } = await teacherIn('personal', { personalCourseWareList: [DECK, SONG] });
  const names = () => board.personalResources.map(({ name }) => name);
  board.syncLocalPersonalCourseWareList();
  await expect.poll(names, PATIENCE).toEqual(['Fractions', 'Song']);
  await board.putSceneByResourceUuid('deck');
  await expect.poll(() => tabsOf(board), PATIENCE).toEqual(['board 0', 'Fractions 0']);

  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const results = [
    {},
    { ...SONG, resourceName: 'Again' },
    { ...SONG, resourceUuid: 'new', resourceName: 'New' },
  ];
  for (const result of results) {
    vi.spyOn(store.uploadService!, 'handleUpload').mockResolvedValue(result as CoursewareRecord);
    await board.handleUpload({} as FileRequest);
  }
  await expect.poll(names, PATIENCE).toEqual(['Fractions', 'Song', 'New']);
  expect([errors.mock.calls.length, board.fileLoading]).toEqual([1, false]);
});

it('fits a size that came during a reconnection afterwards, and else leaves the camera alone', async () => {
  const { board } = await teacherIn('resized');
  let resize = () => {};
  vi.stubGlobal('ResizeObserver', function (listener: () => void) {
    resize = listener;
    return { observe() {}, disconnect() {} };
  });
  vi.spyOn(board.room!, 'bindHtmlElement').mockImplementation(() => {});
  const phase = vi.spyOn(board.room!, 'phase', 'get');
  const fit = vi.spyOn(board, 'moveCamera');
  const turnTo = (next: RoomPhase) => {
    phase.mockReturnValue(next);
    board.boardClient!.emit('onPhaseChanged', next);
  };
  board.mount({ clientWidth: 800, clientHeight: 450 } as HTMLElement);
  turnTo(RoomPhase.Reconnecting);
  resize();
  expect(fit).not.toHaveBeenCalled();
  turnTo(RoomPhase.Connected);
  expect(fit).toHaveBeenCalledOnce();
  turnTo(RoomPhase.Reconnecting);
  turnTo(RoomPhase.Connected);
  expect(fit).toHaveBeenCalledOnce();
});
