/*
 * Opens, closes and lists courseware on the shared board. A file, its tab and its pages are
 * matched by one key, the directory that begins the path of its scenes. The room's rows are copied
 * into observable fields, from which the computed getters make tabs and material items. Steps on
 * tabs need a writable room: without one, opening and closing are postponed, while the other
 * operations throw by way of `assertBoard`. Downloads and uploads are left to two helpers, which
 * read this store or call back into it.
 */
import {
  action,
  actionBound,
  computed,
  makeObservable,
  observable,
  observableRef,
  runInAction,
  when,
} from 'mobx';
import { toMaterialItem, type MaterialAnswer, type MaterialItem } from '../../services/upload';
import { EduLogger } from '../../session-core';
import type { Room } from '../../whiteboard/types';
import type { CoursewareRecord } from '../../wire/resources';
import type { AppStore } from '../root/app-store';
import { CoursewareDownloads, type DownloadItem } from './downloads';
import { directoryOf, getResourcePath, isBoardKey, isDirectoryOf, OWN_PAGES } from './resource-path';
import { coursewareOf, pagesOf, placeOf, toMaterialListEntry, type DynamicTaskItem } from './room-courseware';
import { BOARD_TAB, resourceOfDirectory, tabsOf, type BoardResourceItem } from './tabs';
import { BoardTools } from './tools';
import { CoursewareUpload, type FileRequest } from './upload';

/**
 * The files of the cloud disk and their tabs. Lists and tabs live in the room's global state: the operations
 * write there, and the `update…` methods copy it here whenever anybody has.
 */
export abstract class BoardCourseware extends BoardTools {
  /**
   * Kept apart from the other tabs, so that the board comes first and can't be filtered out as
   * closed.
   */
  _boardItem = BOARD_TAB;
  /** Closed tabs too. */
  _resourcesList: BoardResourceItem[] = [];
  /**
   * The records as the room holds them; `personalResources` makes the items for display.
   */
  _personalResources: CoursewareRecord[] = [];
  /** Key of the directory that is shown. */
  resourceUuid = BOARD_TAB.resourceUuid;
  /** Its pages are slides or those of a document, which are fitted into the view. */
  isSlideShown = false;
  /**
   * What the room has published. `CoursewareDownloads.downloadAll` goes through this same list.
   */
  courseWareList: DynamicTaskItem[] = [];
  whiteboardContainer?: HTMLElement;
  /**
   * It reads `allResources` and `courseWareList` from this store whenever it needs them, so it
   * isn't told when they change.
   */
  readonly downloads = new CoursewareDownloads(this);
  /**
   * Functions and not values, since the service may not exist yet when the board is built. `ready`
   * is what lets an upload outlive an outage before its record is listed.
   */
  readonly upload = new CoursewareUpload({
    service: () => this.uploadService,
    sender: () => this.sender,
    ready: () => this.boardIsBack(),
    list: (record) => this.addMaterial(record),
  });

  constructor(appStore: AppStore) {
    super(appStore);
    // The lists are observed by reference: replace them, as a change inside one would go
    // unnoticed. `resetCourseware` is named as a type argument because it is protected.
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
      resetCourseware: action,
    });
  }

  get resourcesList(): BoardResourceItem[] {
    return [this._boardItem, ...this._resourcesList.filter(({ show }) => show)];
  }

  get activeIndex(): number {
    // `findIndex` gives -1 when the shown directory has no open tab, and the board's tab at 0 then
    // counts as the active one.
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
    // Files of the host come first, so a lookup by id finds the public one if both lists hold it.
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
    // Both lists are replaced as a whole. Without a room, `shared` reads an empty state.
    const { dynamicTaskUuidList, materialList } = this.shared;
    this.courseWareList = dynamicTaskUuidList;
    this._personalResources = materialList;
  }

  updateLocalSceneState(): void {
    this.resourceUuid = this.shownKey;
    // Judged by the first page of the shown directory, so the room must be joined by now.
    this.isSlideShown = Boolean(this.room!.state.sceneState.scenes[0]?.ppt);
  }

  updateLocalResourceList(): void {
    const { roomScenes } = this.shared;
    const shown = roomScenes[this.shownKey];
    // A late list may have taken back where the shown tab is.
    const place = shown && { [this.shownKey]: { ...shown, ...placeOf(this.room!.state.sceneState) } };
    // The place is laid over the room's rows for this one reading and isn't written back. If the
    // shown directory has no row, nothing is added.
    const { board, courseware } = tabsOf({ ...roomScenes, ...place }, this.allResources);
    // Without a row for the board its last known place stays, which `returnToBoard` relies on.
    this._boardItem = board ?? this._boardItem;
    this._resourcesList = courseware;
  }

  override updatePageHistory(): void {
    super.updatePageHistory();
    const published = this.courseWareList.find(({ resourceName }) =>
      isDirectoryOf(this.shownKey, resourceName),
    );
    // Those who can't write stop here, since `publish` would throw for them.
    if (!this.writableRoom || !published) return;
    this.publish(published);
  }

  /** Everybody fetches what is shown, so that the next pages are there in time. */
  async autoFetchDynamicTask(): Promise<void> {
    const key = this.shownKey;
    // Looks in the personal list of the room, so courseware that the host brings as public isn't
    // fetched from here.
    const shown = this.shared.materialList.find(({ resourceUuid }) => isDirectoryOf(key, resourceUuid));
    if (!isBoardKey(key) && shown?.taskUuid) await this.downloads.fetchAhead(shown.taskUuid);
  }

  // Tabs

  openTabsOf = (ids: readonly string[]): BoardResourceItem[] =>
    this.resourcesList.slice(1).filter(({ resourceUuid: key }) => ids.some((id) => isDirectoryOf(key, id)));

  /** Does nothing for those who only watch. */
  changeSceneItem(resourceUuid: string): void {
    const room = this.writableRoom;
    // The whole method runs again later, so the path is looked up in the state of that moment and
    // not of the click.
    if (!room) return this.postpone('page', () => this.changeSceneItem(resourceUuid));
    const path = this.pathOfTab(resourceUuid);
    if (!path) return;
    // Setting the path of a tab that is already shown could turn its page, so in that case just
    // the camera moves.
    if (this.shownKey !== resourceUuid) room.setScenePath(path);
    else this.moveCamera();
    // Read again after the move, so that it names the directory the room is in now.
    const resourceName = this.shownKey;
    const shown = resourceOfDirectory(resourceName, this.allResources);
    if (shown) this.publish({ resourceName, taskUuid: shown.taskUuid, resourceUuid: shown.id });
    // Set here at once, so that the tab bar doesn't wait for the room's notice.
    this.resourceUuid = resourceUuid;
  }

  /** The pages stay in the room, and with them what was drawn on them. */
  closeMaterial(resourceUuid: string): void {
    const room = this.writableRoom;
    // The key holds the id, so closing two tabs during an outage makes two requests.
    if (!room) return this.postpone(`close ${resourceUuid}`, () => this.closeMaterial(resourceUuid));
    const tab = this.shared.roomScenes[resourceUuid];
    if (!tab) return;
    const isShown = this.shownKey === resourceUuid;
    // For the shown tab the room's present place overrides the row, which may lag behind. It has
    // to be read before the class moves, as the scene state then describes the board. `show` comes
    // late in the spread so that nothing turns it on again.
    const left = { ...tab, ...(isShown && placeOf(room.state.sceneState)), resourceUuid, show: false };
    this.lists.write([{ list: 'roomScenes', id: resourceUuid, value: left }]);
    if (isShown) this.returnToBoard();
  }

  resetBoardScenes(): void {
    this.assertBoard();
    const tabs = Object.keys(this.shared.roomScenes).map((id) => ({ list: 'roomScenes', id }) as const);
    // An entry without a `value` strikes its row off. The two whole keys are cleared in the same
    // write.
    this.lists.write(tabs, { currentSceneInfo: undefined, roomScenes: undefined });
    EduLogger.info('重置白板全局自定义业务分页状态');
  }

  // The personal list

  syncLocalPersonalCourseWareList(): void {
    // Sets the list as a whole: what the room had listed before gives way to the host's files, or
    // to an empty list if the host names none.
    this.board.setGlobalState({ materialList: this.internalResources.map(toMaterialListEntry) });
  }

  removeMaterialList = async (resourceUuids: string[]): Promise<void> => {
    // Checked before the service is asked, so that no file is deleted while the room can't be
    // told.
    this.assertBoard();
    const answer = await this.uploadService.removeMaterials({ resourceUuids, ...this.sender });
    // Collected now, because the rows with their tasks are gone after the write. Files without a
    // task have no download to free.
    const gone = this.personalResources.filter(({ id, taskUuid }) => taskUuid && resourceUuids.includes(id));
    // Files that are gone must not stay in the list.
    await this.boardIsBack();
    // One action, so that observers don't see the files gone while their tabs are still there.
    runInAction(() => {
      const isGone = (key: string) => resourceUuids.some((id) => isDirectoryOf(key, id));
      // Keys of tabs are directories and may differ from the ids, so they are compared through
      // `isDirectoryOf`. Closed tabs are struck off too.
      const tabs = Object.keys(this.shared.roomScenes).filter(isGone);
      this.lists.write([
        ...resourceUuids.map((id) => ({ list: 'materialList', id }) as const),
        ...tabs.map((id) => ({ list: 'roomScenes', id }) as const),
      ]);
      // If the class is on a page of a deleted file, it is led away; otherwise it stays where it
      // is.
      if (isGone(this.shownKey)) this.returnToBoard();
      // Copied right away, so that a caller who awaited the removal finds the list already
      // shorter.
      this.updateCourseWareList();
    });
    EduLogger.info('remove removeMaterialList success', answer);
    // Without their rows, nobody could free the space of their downloads.
    for (const { taskUuid } of gone) await this.downloads.forget(taskUuid);
  };

  getFileInQueryMaterial(resourceName: string): Promise<MaterialAnswer> {
    return this.uploadService.getFileInQueryMaterial({ roomUuid: this.sender.roomUuid, resourceName });
  }

  /**
   * Arrow fields, here and below, keep their `this` when they are handed on as callbacks.
   */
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

  /**
   * Empties the local copies and stops what is under way, without writing to the room, whose lists
   * stay for the others.
   */
  protected resetCourseware(): void {
    this.downloads.abortAll();
    this.upload.cancel();
    this._personalResources = [];
    this._resourcesList = [];
    this.courseWareList = [];
    this.isSlideShown = false;
  }

  /** For steps whose caller has to learn that they weren't taken. */
  protected get board(): Room {
    this.assertBoard();
    return this.room!;
  }

  protected assertBoard(): void {
    // A room that can't be written to counts as not connected, so this also throws during an
    // outage.
    if (!this.writableRoom) throw new Error('The whiteboard is not connected');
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

  protected get shared() {
    // Callers get the same shape with and without a room, and need no check of their own.
    return coursewareOf(this.room ? this.globalState : {});
  }

  private get shownKey(): string {
    return getResourcePath(this.room!.state.sceneState.contextPath);
  }

  /**
   * For work that took a while, and whose line may have broken meanwhile: resolves when that is there again, and
   * rejects when the board has ended.
   */
  protected async boardIsBack(): Promise<void> {
    // An ended board also ends the wait, or the caller would hang for good; `assertBoard` then
    // turns that case into a rejection.
    await when(() => !this.online || this.line !== 'reconnecting');
    this.assertBoard();
  }

  /** To the page that the class was on before the courseware. */
  private returnToBoard(): void {
    // The `!` holds because `pathOfTab` answers for the board's key before it looks for any file.
    this.board.setScenePath(this.pathOfTab(OWN_PAGES)!);
  }

  /** The page that a tab was left on. */
  private pathOfTab(key: string): string | undefined {
    // With the board at page 1 and path `/1` this gives `/1`; at page 0 it gives `OWN_PAGES`.
    if (isBoardKey(key)) return this._boardItem.currentPage ? this._boardItem.scenePath : OWN_PAGES;
    // A closed tab isn't found here, so its file opens at page 0.
    const tab = this.resourcesList.find(({ resourceUuid }) => resourceUuid === key);
    const resource = this.allResources.find(({ id }) => directoryOf(id) === key);
    // For the tab `deck` at page 1, the second page is named `2`, which makes `/deck/2`.
    const name = resource && pagesOf(resource)[tab?.currentPage ?? 0]?.name;
    // Without a known page name the path stored in the tab serves. With no tab either there is no
    // path, and `changeSceneItem` does nothing.
    return name ? `/${key}/${name}` : tab?.scenePath;
  }

  protected publish({ resourceName, taskUuid, resourceUuid }: DynamicTaskItem): void {
    // The published list holds one entry at a time: a new one takes the place of the last.
    this.board.setGlobalState({ dynamicTaskUuidList: [{ resourceName, taskUuid, resourceUuid }] });
  }

  private addMaterial(record: CoursewareRecord): void {
    const { resourceUuid: id } = record;
    // A file that is listed already keeps its row, name included, even if the new record differs.
    if (this.shared.materialList.some(({ resourceUuid }) => resourceUuid === id)) return;
    this.lists.write([{ list: 'materialList', id, value: record }]);
  }
}
