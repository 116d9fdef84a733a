import type { BoardResourceItem, DownloadItem, DynamicTaskItem, MaterialItem } from '../contract';
import { BoardTools } from './tools';

const notYet = async (): Promise<void> => {
  throw new Error('this classroom has no courseware yet');
};

const BOARD_TAB: BoardResourceItem = {
  file: { name: 'board', type: 'board' },
  resourceUuid: 'init',
  resourceName: 'init',
  taskUuid: '',
  currentPage: 0,
  totalPage: 1,
  scenePath: '/init',
  show: true,
};

/** The place of the cloud disk. Until it comes there are no files, and so nothing to open or to fetch. */
export abstract class BoardCourseware extends BoardTools {
  readonly courseWareList: DynamicTaskItem[] = [];
  readonly resourcesList: BoardResourceItem[] = [BOARD_TAB];
  readonly activeSceneName: string = BOARD_TAB.resourceUuid;
  readonly personalResources: MaterialItem[] = [];
  readonly publicResources: MaterialItem[] = [];
  readonly downloadList: DownloadItem[] = [];

  refreshState = async (): Promise<void> => {};
  changeSceneItem = (): void => {};
  closeMaterial = (): void => {};
  putSceneByResourceUuid = notYet;
  handleUpload = notYet;
  cancelUpload = notYet;
  removeMaterialList = notYet;
  startDownload = notYet;
  deleteSingle = notYet;
}
