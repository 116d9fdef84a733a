import { action, actionBound, computed, makeObservable, observable, observableRef, runInAction } from 'mobx';
import { redact } from '../../base/redact';
import { insertAudioPlugin, insertVideoPlugin } from '../../services/board-tools';
import { toMaterialItem, type MaterialAnswer, type MaterialItem } from '../../services/upload';
import { EduLogger } from '../../session-core';
import type { Room, SceneDefinition } from '../../whiteboard/types';
import type { ConvertedFile, CoursewareRecord } from '../../wire/resources';
import type { AppStore } from '../root/app-store';
import { CoursewareDownloads, type DownloadItem } from './downloads';
import { getResourcePath, isBoardKey, OWN_PAGES } from './resource-path';
import {
  coursewareOf,
  placeOf,
  scenesOf,
  toMaterialListEntry,
  type DynamicTaskItem,
} from './room-courseware';
import { BOARD_TAB, resourceOfDirectory, tabsOf, type BoardResourceItem } from './tabs';
import { BoardTools } from './tools';
import { CoursewareUpload, type FileRequest } from './upload';

interface SceneItems extends DynamicTaskItem {
  scenes: readonly Pick<SceneDefinition, 'name' | 'ppt'>[];
  page: number;
}

const PLAYER_SIZES = { video: { width: 480, height: 270 }, audio: { width: 480, height: 86 } };

const namedPages = (pages: ConvertedFile[] = []): SceneDefinition[] =>
  pages.every(({ name }) => name) ? pages : scenesOf(pages);

/** A record of the launch options may bring its pages only as the conversion has listed them. */
const pagesOf = ({ scenes, taskProgress }: MaterialItem): SceneDefinition[] =>
  namedPages(scenes?.length ? scenes : taskProgress?.convertedFileList);

/**
 * The files of the cloud disk and their tabs. Lists and tabs live in the room's global state: the operations
 * write there, and the `update…` methods copy it here whenever anybody has.
 */
export abstract class BoardCourseware extends BoardTools {
  _boardItem = BOARD_TAB;
  /** Closed tabs too. */
  _resourcesList: BoardResourceItem[] = [];
  _personalResources: CoursewareRecord[] = [];
  /** Key of the directory that is shown. */
  resourceUuid = BOARD_TAB.resourceUuid;
  /** Its pages are slides or those of a document, which are fitted into the view. */
  isSlideShown = false;
  courseWareList: DynamicTaskItem[] = [];
  whiteboardContainer?: HTMLElement;
  readonly downloads = new CoursewareDownloads(this);
  readonly upload = new CoursewareUpload({
    service: () => this.uploadService,
    sender: () => this.sender,
    list: (record) => this.addMaterial(record),
  });

  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable<this, 'resetCourseware'>(this, {
      _boardItem: observableRef,
      _resourcesList: observableRef,
      _personalResources: observableRef,
      resourceUuid: observable,
      isSlideShown: observable,
      courseWareList: observableRef,
      resourcesList: computed,
      publicResources: computed,
      personalResources: computed,
      updateCourseWareList: action,
      updateLocalSceneState: action,
      updateLocalResourceList: action,
      changeSceneItem: actionBound,
      closeMaterial: actionBound,
      putCourseResource: action,
      resetCourseware: action,
    });
  }

  get resourcesList(): BoardResourceItem[] {
    return [this._boardItem, ...this._resourcesList.filter(({ show }) => show)];
  }

  get activeIndex(): number {
    return Math.max(
      0,
      this.resourcesList.findIndex(({ resourceUuid }) => resourceUuid === this.resourceUuid),
    );
  }

  get activeSceneName(): string {
    return this.resourcesList[this.activeIndex]?.resourceUuid ?? '';
  }

  get publicResources(): MaterialItem[] {
    return this.appStore.params.config.courseWareList.map(toMaterialItem);
  }

  get internalResources(): CoursewareRecord[] {
    return this.appStore.params.config.personalCourseWareList ?? [];
  }

  get personalResources(): MaterialItem[] {
    return this._personalResources.map(toMaterialItem);
  }

  get allResources(): MaterialItem[] {
    return [...this.publicResources, ...this.personalResources];
  }

  get fileLoading(): boolean {
    return this.upload.fileLoading;
  }

  get downloadList(): DownloadItem[] {
    return this.downloads.downloadList;
  }

  get progressMap(): Record<string, number> {
    return this.downloads.progressMap;
  }

  // What the room says

  updateCourseWareList(): void {
    const { dynamicTaskUuidList, materialList } = this.shared;
    this.courseWareList = dynamicTaskUuidList;
    this._personalResources = materialList;
  }

  updateLocalSceneState(): void {
    this.resourceUuid = this.shownKey;
    this.isSlideShown = Boolean(this.room!.state.sceneState.scenes[0]?.ppt);
  }

  updateLocalResourceList(): void {
    const { board, courseware } = tabsOf(this.shared.roomScenes, this.allResources);
    this._boardItem = board ?? this._boardItem;
    this._resourcesList = courseware;
  }

  override updatePageHistory(): void {
    super.updatePageHistory();
    const room = this.writableRoom;
    const published = this.courseWareList.find(({ resourceName }) => resourceName === this.shownKey);
    if (!room || !published) return;
    const { scenes, index } = room.state.sceneState;
    this.updateBoardSceneItems({ ...published, scenes, page: index }, false);
  }

  /** Everybody fetches what is shown, so that the next pages are there in time. */
  async autoFetchDynamicTask(): Promise<void> {
    const key = this.shownKey;
    const shown = this.shared.materialList.find(({ resourceUuid }) => resourceUuid === key);
    if (!isBoardKey(key) && shown?.taskUuid) await this.downloads.fetchAhead(shown.taskUuid);
  }

  // Tabs

  /** Does nothing for those who only watch. */
  changeSceneItem(resourceUuid: string): void {
    const room = this.writableRoom;
    if (!room) return;
    const path = this.pathOfTab(resourceUuid);
    if (!path) return;
    if (this.shownKey !== resourceUuid) room.setScenePath(path);
    this.moveCamera();
    const resourceName = this.shownKey;
    const shown = resourceOfDirectory(resourceName, this.allResources);
    if (shown) this.publish({ resourceName, taskUuid: shown.taskUuid, resourceUuid: shown.id });
    this.resourceUuid = resourceUuid;
  }

  /** The pages stay in the room, and with them what was drawn on them. */
  closeMaterial(resourceUuid: string): void {
    const room = this.writableRoom;
    const { roomScenes } = this.shared;
    const tab = roomScenes[resourceUuid];
    if (!room || !tab) return;
    const closed = { ...tab, ...placeOf(room.state.sceneState), resourceUuid, show: false };
    room.setGlobalState({ roomScenes: { ...roomScenes, [resourceUuid]: closed } });
    room.setScenePath('');
  }

  resetBoardScenes(): void {
    this.board.setGlobalState({ currentSceneInfo: undefined, roomScenes: undefined });
    EduLogger.info('重置白板全局自定义业务分页状态');
  }

  // Opening

  putSceneByResourceUuid = async (id: string): Promise<void> => {
    const resource = this.resourceWith(id);
    if (!resource) return console.log('未找到uuid相关的课件', id);
    const { type, url } = resource;
    if (type === 'ppt' || type === 'word' || type === 'pdf') await this.putCourseResource(id);
    else if (type === 'video' || type === 'audio') await this.putAV(url, type);
    else if (type === 'image') await this.putImage(url);
  };

  /** The pages go first: when the room refuses them, no tab is left that leads nowhere. */
  async putCourseResource(id: string): Promise<void> {
    const resource = this.resourceWith(id);
    if (!resource) return;
    const { board: room } = this;
    const scenes = pagesOf(resource);
    const sceneName = scenes[0]?.name;
    if (!sceneName) throw new Error('the file has no converted pages');
    room.putScenes(`/${id}`, scenes);
    const names = { resourceUuid: id, resourceName: resource.name };
    this.updateBoardSceneItems({ ...names, scenes, page: 0, taskUuid: resource.taskUuid }, false);
    const place = { contextPath: `/${id}/`, index: 0, sceneName, scenePath: `/${id}/${sceneName}` };
    const tab = { ...place, totalPage: scenes.length, ...names, show: true };
    room.setGlobalState({ roomScenes: { ...this.shared.roomScenes, [id]: tab } });
    room.setScenePath(place.scenePath);
  }

  /** In the middle of the page: a laptop's board has no room for it beside the middle. */
  async putAV(url: string, type: 'video' | 'audio'): Promise<void> {
    console.log('open media ', redact(url), ' type', type);
    const { width, height } = PLAYER_SIZES[type];
    const insert = type === 'video' ? insertVideoPlugin : insertAudioPlugin;
    insert(this.board, { url, originX: -width / 2, originY: -height / 2, width, height });
  }

  async putImage(url: string): Promise<void> {
    const { fetchImageFromUrl, insertImageAtPoint } = await import('./pictures');
    const image = await fetchImageFromUrl(url);
    const { clientWidth = 0, clientHeight = 0 } = this.whiteboardContainer ?? {};
    insertImageAtPoint(this.board, { ...image, coordinateX: clientWidth / 2, coordinateY: clientHeight / 2 });
  }

  updateBoardSceneItems({ scenes, page, ...task }: SceneItems, put: boolean): void {
    this.publish(task);
    if (!put) return;
    this.board.putScenes(`/${task.resourceName}`, scenes);
    this.board.setScenePath(`/${task.resourceName}/${scenes[page]?.name ?? ''}`);
  }

  /** Fetches the first courseware of the launch options and shows it. */
  async fetchRoomScenes(): Promise<SceneDefinition[] | undefined> {
    const [first] = this.appStore.params.config.courseWareList;
    if (!first) return [];
    const { resourceName, resourceUuid, taskUuid = '', taskProgress, convert } = first;
    await this.startDownload(taskUuid);
    if (!convert || taskProgress?.convertedPercentage !== 100) return undefined;
    const scenes = namedPages(taskProgress.convertedFileList);
    const page = this.findResourcePage(resourceName);
    this.updateBoardSceneItems({ scenes, resourceName, resourceUuid, taskUuid, page }, true);
    return scenes;
  }

  findResourcePage(resourceName: string): number {
    return this.resourcesList.find((tab) => tab.resourceName === resourceName)?.currentPage ?? 0;
  }

  // The personal list

  syncLocalPersonalCourseWareList(): void {
    this.board.setGlobalState({ materialList: this.internalResources.map(toMaterialListEntry) });
  }

  removeMaterialList = async (resourceUuids: string[]): Promise<void> => {
    // Asked first: files that are gone must not stay in the list.
    const { board: room } = this;
    const answer = await this.uploadService.removeMaterials({ resourceUuids, ...this.sender });
    const stays = (id: string) => !resourceUuids.includes(id);
    const gone = this.personalResources.filter(({ id, taskUuid }) => taskUuid && !stays(id));
    runInAction(() => {
      const { materialList, roomScenes } = this.shared;
      room.setGlobalState({
        materialList: materialList.filter(({ resourceUuid }) => stays(resourceUuid)),
        roomScenes: Object.fromEntries(Object.entries(roomScenes).filter(([key]) => stays(key))),
      });
      if (resourceUuids.length) room.setScenePath('');
      this.updateCourseWareList();
    });
    EduLogger.info('remove removeMaterialList success', answer);
    // Without their rows, nobody could free the space of their downloads.
    for (const { taskUuid } of gone) await this.downloads.forget(taskUuid);
  };

  getFileInQueryMaterial(resourceName: string): Promise<MaterialAnswer> {
    return this.uploadService.getFileInQueryMaterial({ roomUuid: this.sender.roomUuid, resourceName });
  }

  handleUpload = (request: FileRequest): Promise<void> => this.upload.handleUpload(request);
  cancelUpload = async (): Promise<void> => this.upload.cancel();

  refreshState = (): Promise<void> => this.downloads.refreshState();
  startDownload = (taskUuid: string): Promise<void> => this.downloads.startDownload(taskUuid);
  internalDownload = (taskUuid: string): Promise<void> => this.downloads.internalDownload(taskUuid);
  updateDownloadById = (taskUuid: string, patch: Partial<DownloadItem>): void =>
    this.downloads.updateDownloadById(taskUuid, patch);
  cancelDownload = (taskUuid: string): Promise<void> => this.downloads.cancelDownload(taskUuid);
  deleteSingle = (taskUuid: string): Promise<void> => this.downloads.deleteSingle(taskUuid);
  deleteAllCache = (): Promise<void> => this.downloads.deleteAllCache();
  downloadAll = (): Promise<void> => this.downloads.downloadAll();

  protected resetCourseware(): void {
    this.downloads.abortAll();
    this.upload.cancel();
    this._personalResources = [];
    this._resourcesList = [];
    this.courseWareList = [];
    this.isSlideShown = false;
  }

  /** For steps whose caller has to learn that they weren't taken. */
  private get board(): Room {
    const room = this.writableRoom;
    if (!room) throw new Error('The whiteboard is not connected');
    return room;
  }

  private get uploadService() {
    const { uploadService } = this.appStore;
    if (!uploadService) throw new Error('The class is not connected');
    return uploadService;
  }

  private get sender() {
    const { roomUuid, userUuid } = this.appStore.roomInfo;
    return { roomUuid, userUuid };
  }

  private get shared() {
    return coursewareOf(this.room ? this.globalState : {});
  }

  private get shownKey(): string {
    return getResourcePath(this.room!.state.sceneState.contextPath);
  }

  private resourceWith(id: string): MaterialItem | undefined {
    return this.allResources.find((resource) => resource.id === id);
  }

  /** The page that a tab was left on. */
  private pathOfTab(key: string): string | undefined {
    if (isBoardKey(key)) return this._boardItem.currentPage ? this._boardItem.scenePath : OWN_PAGES;
    const tab = this.resourcesList.find(({ resourceUuid }) => resourceUuid === key);
    const resource = this.resourceWith(key);
    const name = resource && pagesOf(resource)[tab?.currentPage ?? 0]?.name;
    return name ? `/${key}/${name}` : tab?.scenePath;
  }

  private publish({ resourceName, taskUuid, resourceUuid }: DynamicTaskItem): void {
    this.board.setGlobalState({ dynamicTaskUuidList: [{ resourceName, taskUuid, resourceUuid }] });
  }

  private addMaterial(record: CoursewareRecord): void {
    const { materialList } = this.shared;
    if (materialList.some(({ resourceUuid }) => resourceUuid === record.resourceUuid)) return;
    this.board.setGlobalState({ materialList: [...materialList, record] });
  }
}
