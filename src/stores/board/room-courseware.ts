import type { MaterialItem } from '../../services/upload';
import type { GlobalState, SceneDefinition, SceneStateRecord } from '../../whiteboard/types';
import type { ConvertedFile, CoursewareRecord } from '../../wire/resources';

/** Where a tab was left, also for those who come later. */
export interface RoomSceneInfo {
  contextPath: string;
  index: number;
  sceneName: string;
  scenePath: string;
  totalPage: number;
  resourceUuid: string;
  resourceName: string;
  /** The tab is open. */
  show: boolean;
}

/** The courseware shown last, for everybody to fetch. */
export interface DynamicTaskItem {
  resourceName: string;
  taskUuid: string;
  resourceUuid: string;
}

const listOf = <T>(value: unknown): T[] => (Array.isArray(value) ? (value as T[]) : []);

/** What the members of a room share about their courseware. A new room has none of the keys. */
export const coursewareOf = ({
  materialList,
  dynamicTaskUuidList,
  roomScenes,
  currentSceneInfo,
}: GlobalState) => ({
  materialList: listOf<CoursewareRecord>(materialList),
  dynamicTaskUuidList: listOf<DynamicTaskItem>(dynamicTaskUuidList),
  roomScenes: (roomScenes ?? {}) as Record<string, RoomSceneInfo>,
  currentSceneInfo: currentSceneInfo as Omit<RoomSceneInfo, 'show'> | undefined,
});

export const placeOf = ({ contextPath, index, sceneName, scenePath, scenes }: SceneStateRecord) => ({
  contextPath,
  index: index || 0,
  sceneName,
  scenePath,
  totalPage: scenes.length,
});

/** Converted pages as scenes of the board, named by their number. */
const scenesOf = (pages: readonly ConvertedFile[] = []): SceneDefinition[] =>
  pages.map(({ ppt }, index) => ({
    name: String(index + 1),
    componentCount: 1,
    ...(ppt && { ppt: { width: ppt.width, height: ppt.height, src: ppt.src } }),
  }));

export const namedPages = (pages: ConvertedFile[] = []): SceneDefinition[] =>
  pages.every(({ name }) => name) ? pages : scenesOf(pages);

/** A record of the launch options may bring its pages only as the conversion has listed them. */
export const pagesOf = ({ scenes, taskProgress }: MaterialItem): SceneDefinition[] =>
  namedPages(scenes?.length ? scenes : taskProgress?.convertedFileList);

export function toMaterialListEntry(record: CoursewareRecord): CoursewareRecord {
  const { ext, resourceName, resourceUuid, size, taskProgress, updateTime, url, taskUuid = '' } = record;
  const scenes = scenesOf(taskProgress?.convertedFileList);
  return { ext, resourceName, resourceUuid, size, taskProgress, updateTime, url, taskUuid, scenes };
}
