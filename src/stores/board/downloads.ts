/*
 * Keeps a row for each file of the shelf and moves packages into and out of the cache. A download
 * first makes sure of its row, then takes reports through `takeProgress`, and at the end the whole
 * list is built again from the cache. `controllers` and `failed` carry over what the cache can't
 * tell: what is under way and what broke off. Rows and progress are replaced rather than changed,
 * since they are observed by reference.
 */
import { action, makeObservable, observableRef, runInAction } from 'mobx';
import { coursewareCache } from '../../services/courseware-cache';
import { CourseWareCacheState } from '../../services/enums';
import type { MaterialItem } from '../../services/upload';
import { EduLogger, GenericErrorWrapper } from '../../session-core';

export interface DownloadItem extends MaterialItem {
  /** 0 to 100. */
  progress: number;
  /**
   * Whether the cache held the package when the list was last built; progress reports leave it as
   * it is.
   */
  status: CourseWareCacheState;
  /** It is being downloaded. */
  download?: boolean;
  /** The last try broke off. */
  hasFailed?: boolean;
}

/** What there is to download. */
interface Shelf {
  /**
   * Read afresh at each use, so the owner may replace both lists at any time.
   */
  readonly allResources: readonly MaterialItem[];
  readonly courseWareList: readonly { taskUuid: string }[];
}

/**
 * Handed to `catch`: it throws again, so the caller still gets a rejection, just a wrapped one.
 */
const passOn = (error: unknown): never => {
  throw GenericErrorWrapper(error);
};

/** Which converted files are in this browser's cache, and their way into it and out of it. */
export class CoursewareDownloads {
  downloadList: DownloadItem[] = [];
  /** Per cent, by task. */
  progressMap: Record<string, number> = {};
  /** Of the downloads under way, by task. There is none before the first bytes. */
  private readonly controllers = new Map<string, AbortController | undefined>();
  /**
   * Tasks whose last try broke off. It keeps `fetchAhead` away and survives a new list, unlike the
   * rows.
   */
  private readonly failed = new Set<string>();
  private lastRefresh: Promise<unknown> = Promise.resolve();

  constructor(private readonly shelf: Shelf) {
    makeObservable<this, 'takeProgress'>(this, {
      downloadList: observableRef,
      progressMap: observableRef,
      updateDownloadById: action,
      takeProgress: action,
    });
  }

  /** One after the other, so that an older look into the cache never has the last word. */
  refreshState(): Promise<void> {
    // Waits for the refresh before it. Of two overlapping ones, the slower could otherwise put its
    // older answer over the newer.
    const refresh = this.lastRefresh.then(() => this.buildList());
    // The chain goes on after a failure, while the caller still gets the rejection from `refresh`.
    this.lastRefresh = refresh.catch(() => {});
    return refresh;
  }

  updateDownloadById(taskUuid: string, patch: Partial<DownloadItem>): void {
    // Without a row the patch would be lost in silence, so callers must have built the list first.
    if (!this.isListed(taskUuid)) throw new Error(`no courseware has the task ${taskUuid}`);
    this.downloadList = this.downloadList.map((item) =>
      item.taskUuid === taskUuid ? { ...item, ...patch } : item,
    );
  }

  async internalDownload(taskUuid: string): Promise<void> {
    // This look stands outside the `try`: if it fails, the caller learns of it, whereas a failed
    // download is just logged.
    if (await coursewareCache.hasTaskUUID(taskUuid))
      return EduLogger.info(`文件已缓存.... taskUuid: ${taskUuid}`);
    try {
      EduLogger.info(`正在下载中.... taskUuid: ${taskUuid}`);
      await this.download(taskUuid);
      EduLogger.info(`下载完成.... taskUuid: ${taskUuid}`);
    } catch (error) {
      EduLogger.info(`下载失败.... taskUuid: ${taskUuid}, ${String(error)}`);
    }
  }

  async startDownload(taskUuid: string): Promise<void> {
    await this.internalDownload(taskUuid).catch(passOn);
    // Runs after a failed download too, and that is how its row gets `hasFailed` and loses its
    // bar.
    await this.refreshState().catch(passOn);
  }

  /** Without being asked. What has failed in this class isn't fetched whole again and again. */
  async fetchAhead(taskUuid: string): Promise<void> {
    // Without a worker nothing is tried and no failure is noted, unlike in `startDownload`.
    if (!this.failed.has(taskUuid) && (await coursewareCache.isServed)) await this.startDownload(taskUuid);
  }

  async cancelDownload(taskUuid: string): Promise<void> {
    this.controllers.get(taskUuid)?.abort();
    // Taken out before the list is built, or `itemOf` would still show the download as under way.
    this.controllers.delete(taskUuid);
    await this.refreshState().catch(passOn);
  }

  async deleteSingle(taskUuid: string): Promise<void> {
    try {
      // The list is built after the deletion, so that the row falls back to 0. A failure of either
      // step ends in the log and doesn't reach the caller.
      await coursewareCache.deleteTaskUUID(taskUuid);
      await this.refreshState();
      EduLogger.info(`删除完成.... taskUuid: ${taskUuid}`);
    } catch {
      EduLogger.info(`删除失败.... taskUuid: ${taskUuid}`);
    }
  }

  /** Of a file that is no more. */
  async forget(taskUuid: string): Promise<void> {
    // Stops the package first, so that it doesn't go on arriving for a file that is deleted.
    this.controllers.get(taskUuid)?.abort();
    await this.deleteSingle(taskUuid);
  }

  async deleteAllCache(): Promise<void> {
    try {
      await coursewareCache.clearAllCache();
      await this.refreshState();
      EduLogger.info('删除全部缓存完成....');
    } catch (error) {
      EduLogger.info(`删除全部缓存失败....: ${String(error)}`);
    }
  }

  async downloadAll(): Promise<void> {
    try {
      // One package at a time. One that breaks off doesn't stop the rest, because
      // `internalDownload` logs it and returns.
      for (const { taskUuid } of this.shelf.courseWareList) await this.startDownload(taskUuid);
      await this.refreshState();
      EduLogger.info('全部下载成功....');
    } catch (error) {
      EduLogger.info(`全部下载失败....: ${String(error)}`);
    }
  }

  /** At the end of a class. */
  abortAll(): void {
    // Entries without a controller have had no report yet and can't be aborted.
    for (const controller of this.controllers.values()) controller?.abort();
    this.controllers.clear();
    this.failed.clear();
  }

  private isListed(taskUuid: string): boolean {
    return taskUuid !== '' && this.downloadList.some((item) => item.taskUuid === taskUuid);
  }

  private async download(taskUuid: string): Promise<void> {
    // A download may be asked for before any list was built, and the patch in the next step needs
    // a row.
    if (!this.isListed(taskUuid)) await this.refreshState();
    this.updateDownloadById(taskUuid, { download: true, hasFailed: false });
    // An entry without a controller already means under way, because `itemOf` asks with `has`. A
    // controller that is there from another download of the task is left alone.
    if (!this.controllers.has(taskUuid)) this.controllers.set(taskUuid, undefined);
    // A new try clears the old failure, so that a list built meanwhile shows a bar and not an
    // error.
    this.failed.delete(taskUuid);
    let own: AbortController | undefined;
    try {
      // Inside the `try`, so that a page without a worker counts as a failed download.
      if (!(await coursewareCache.isServed)) throw new Error('This page has no worker to read it');
      await coursewareCache.startDownload(taskUuid, (percent, controller) => {
        own = controller;
        // A report that comes after the abort would put the controller back into the map and show
        // the bar again.
        if (!controller.signal.aborted) this.takeProgress(taskUuid, percent, controller);
      });
    } catch (error) {
      // Cancelling isn't a failure. If no report came, `own` is still undefined, and the error
      // counts as one.
      if (!own?.signal.aborted) this.failed.add(taskUuid);
      throw error;
    } finally {
      // Compared first, because a later download of the same task may have put its own controller
      // there by now.
      if (this.controllers.get(taskUuid) === own) this.controllers.delete(taskUuid);
    }
  }

  private takeProgress(taskUuid: string, progress: number, controller: AbortController): void {
    this.controllers.set(taskUuid, controller);
    // A bar doesn't run backwards: after 40 a report of 30 is dropped. A new try can begin at 0,
    // because the list built after a failure has set the progress back.
    if (progress < (this.progressMap[taskUuid] ?? 0)) return;
    this.progressMap = { ...this.progressMap, [taskUuid]: progress };
    // Its file may have been deleted meanwhile.
    if (this.isListed(taskUuid)) this.updateDownloadById(taskUuid, { progress });
  }

  private async buildList(): Promise<void> {
    const resources = this.shelf.allResources;
    // All looks into the cache end before anything is shown. If one of them fails, the old list
    // stays.
    const cached = await Promise.all(resources.map(({ taskUuid }) => coursewareCache.hasTaskUUID(taskUuid)));
    const list = resources.map((resource, index) => this.itemOf(resource, cached[index]!));
    // Rows and progress change together, so that no observer sees them disagree.
    runInAction(() => {
      this.downloadList = list;
      this.progressMap = Object.fromEntries(list.map(({ taskUuid, progress }) => [taskUuid, progress]));
    });
  }

  /** A download under way keeps its bar. */
  private itemOf(resource: MaterialItem, isCached: boolean): DownloadItem {
    const { taskUuid } = resource;
    // The cache has the last word: a stored package is at 100 even if an entry in `controllers`
    // remains.
    if (isCached) return { ...resource, progress: 100, status: CourseWareCacheState.Cached };
    const missing = { ...resource, progress: 0, status: CourseWareCacheState.NotCached };
    // Neither stored nor under way: the row is at 0, and `failed` tells whether a try broke off.
    if (!this.controllers.has(taskUuid)) return { ...missing, hasFailed: this.failed.has(taskUuid) };
    // Keeps the last reported figure, so building the list during a download at 40 doesn't throw
    // the bar back to 0.
    return { ...missing, download: true, progress: this.progressMap[taskUuid] ?? 0 };
  }
}
