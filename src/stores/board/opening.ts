import { action, makeObservable } from 'mobx';
import { redact } from '../../base/redact';
import { insertAudioPlugin, insertVideoPlugin } from '../../services/board-tools';
import type { SceneDefinition } from '../../whiteboard/types';
import type { AppStore } from '../root/app-store';
import { BoardCourseware } from './courseware';
import { directoryOf } from './resource-path';
import { namedPages, pagesOf, type DynamicTaskItem } from './room-courseware';

interface SceneItems extends DynamicTaskItem {
  scenes: readonly Pick<SceneDefinition, 'name' | 'ppt'>[];
  page: number;
}

const PLAYER_SIZES = { video: { width: 480, height: 270 }, audio: { width: 480, height: 86 } };

/** Brings files onto the board: slides and documents as pages, films and sounds as players, pictures as they are. */
export abstract class BoardOpening extends BoardCourseware {
  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, { putCourseResource: action });
  }

  putSceneByResourceUuid = async (id: string): Promise<void> => {
    const resource = this.allResources.find((item) => item.id === id);
    if (!resource) return console.log('未找到uuid相关的课件', id);
    const { type, url } = resource;
    if (type === 'ppt' || type === 'word' || type === 'pdf') await this.putCourseResource(id);
    else if (type === 'video' || type === 'audio') await this.putAV(url, type);
    else if (type === 'image') await this.putImage(url);
  };

  /**
   * An open file is shown where it was left, any other from its beginning. The pages go first: when the room
   * refuses them, no tab is left that leads nowhere.
   */
  async putCourseResource(id: string): Promise<void> {
    const resource = this.allResources.find((item) => item.id === id);
    if (!resource) return;
    const { board: room } = this;
    const open = this.openTabsOf([id])[0];
    if (open) return this.changeSceneItem(open.resourceUuid);
    const scenes = pagesOf(resource);
    const sceneName = scenes[0]?.name;
    if (!sceneName) throw new Error('the file has no converted pages');
    const key = directoryOf(id);
    room.putScenes(`/${key}`, scenes);
    room.restartSlides(`/${key}/${sceneName}`);
    const names = { resourceUuid: id, resourceName: resource.name };
    this.updateBoardSceneItems({ ...names, scenes, page: 0, taskUuid: resource.taskUuid }, false);
    const place = { contextPath: `/${key}/`, index: 0, sceneName, scenePath: `/${key}/${sceneName}` };
    const tab = { ...place, totalPage: scenes.length, ...names, show: true };
    this.lists.write([{ list: 'roomScenes', id: key, value: tab }]);
    const isShown = room.state.sceneState.scenePath === place.scenePath;
    room.setScenePath(place.scenePath);
    // A turn to another page fits it by itself, once the view of this one is kept.
    if (isShown) this.moveCamera();
  }

  /** In the middle of what is seen: a laptop's board has no room for it beside the middle. */
  async putAV(url: string, type: 'video' | 'audio'): Promise<void> {
    console.log('open media ', redact(url), ' type', type);
    const { width, height } = PLAYER_SIZES[type];
    const insert = type === 'video' ? insertVideoPlugin : insertAudioPlugin;
    const { x, y } = this.board.convertToPointInWorld(this.middle);
    insert(this.board, { url, originX: x - width / 2, originY: y - height / 2, width, height });
  }

  async putImage(url: string): Promise<void> {
    this.assertBoard();
    const { fetchImageFromUrl, insertImageAtPoint } = await import('./pictures');
    const image = await fetchImageFromUrl(url);
    await this.boardIsBack();
    const { x: coordinateX, y: coordinateY } = this.middle;
    // It fits the window; the board may show less, and nothing before it is on the page.
    const { width, height } = this.board.views!.views[0]!.screen.visionRectangle;
    const part = Math.min(1, width / image.width || 1, height / image.height || 1);
    const size = { width: part * image.width, height: part * image.height };
    insertImageAtPoint(this.board, { ...image, ...size, coordinateX, coordinateY });
  }

  updateBoardSceneItems({ scenes, page, ...task }: SceneItems, put: boolean): void {
    this.publish(task);
    if (!put) return;
    const directory = `/${directoryOf(task.resourceName)}`;
    this.board.putScenes(directory, scenes);
    this.board.setScenePath(`${directory}/${scenes[page]?.name ?? ''}`);
  }

  /** Fetches the first courseware of the launch options and shows it. */
  async fetchRoomScenes(): Promise<SceneDefinition[] | undefined> {
    const [first] = this.appStore.params.config.courseWareList;
    if (!first) return [];
    const { resourceName, resourceUuid, taskUuid = '', taskProgress, convert } = first;
    await this.downloads.fetchAhead(taskUuid);
    if (!convert || taskProgress?.convertedPercentage !== 100) return undefined;
    const scenes = namedPages(taskProgress.convertedFileList);
    const page = this.findResourcePage(resourceName);
    this.updateBoardSceneItems({ scenes, resourceName, resourceUuid, taskUuid, page }, true);
    return scenes;
  }

  findResourcePage(resourceName: string): number {
    return this.resourcesList.find((tab) => tab.resourceName === resourceName)?.currentPage ?? 0;
  }
  /** In pixels of the board's element. */
  private get middle() {
    const { clientWidth = 0, clientHeight = 0 } = this.whiteboardContainer ?? {};
    return { x: clientWidth / 2, y: clientHeight / 2 };
  }
}
