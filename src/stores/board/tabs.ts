import type { MaterialItem } from '../../services/upload';
import { isBoardKey, isDirectoryOf, OWN_PAGES } from './resource-path';
import type { RoomSceneInfo } from './room-courseware';

/** One tab above the board. */
export interface BoardResourceItem {
  file: { name: string; type: 'board' | 'ppt' };
  resourceUuid: string;
  resourceName: string;
  taskUuid: string;
  /** From 0. */
  currentPage: number;
  totalPage: number;
  scenePath: string;
  show: boolean;
}

export const BOARD_TAB: BoardResourceItem = {
  file: { name: 'board', type: 'board' },
  resourceUuid: 'init',
  resourceName: 'init',
  taskUuid: '',
  currentPage: 0,
  totalPage: 1,
  scenePath: OWN_PAGES,
  show: true,
};

const pageOf = ({ index, totalPage, scenePath }: RoomSceneInfo) => ({
  currentPage: index,
  totalPage: Number(totalPage),
  scenePath,
});

/** A directory is named by its file's id, or by the file's name when `fetchRoomScenes` has put it. */
export const resourceOfDirectory = (key: string, resources: readonly MaterialItem[]) =>
  resources.find(({ id }) => isDirectoryOf(key, id)) ??
  resources.find(({ name }) => isDirectoryOf(key, name));

/** A file of somebody else's launch options is in no list here: its tab has the name that it was opened by. */
function coursewareTab(key: string, left: RoomSceneInfo, resource?: MaterialItem): BoardResourceItem {
  const { name = left.resourceName, taskUuid = '' } = resource ?? {};
  const file = { name, type: 'ppt' } as const;
  return { file, resourceUuid: key, resourceName: name, taskUuid, ...pageOf(left), show: left.show };
}

/** The board's own tab, when the room has been on it, and those of the courseware, open or closed. */
export function tabsOf(roomScenes: Record<string, RoomSceneInfo>, resources: readonly MaterialItem[]) {
  const entries = Object.entries(roomScenes);
  const [, own] = entries.findLast(([key]) => isBoardKey(key)) ?? [];
  const courseware = entries
    .filter(([key]) => !isBoardKey(key))
    .map(([key, left]) => coursewareTab(key, left, resourceOfDirectory(key, resources)));
  return { board: own && { ...BOARD_TAB, ...pageOf(own) }, courseware };
}
