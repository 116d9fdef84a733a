import {
  CACHE_NAME,
  completionMark,
  completionMarks,
  convertedPath,
  getLocation,
  isFileOf,
  MEDIA_CACHE_NAME,
  packageUrl,
  SHARED_CACHE_NAME,
  sharedFiles,
  type ConvertType,
} from './addresses';
import { getContentType } from './content-types';
import { Download, type OnProgress } from './download';
import { readBody } from './read-body';
import { ZipReader, type ZipEntry } from './zip-reader';

/** Each entry holds the thread for a moment, and a deck has a thousand: all at once freeze the class. */
const ENTRIES_AT_ONCE = 2;
const MEGABYTE = 1_048_576;

/** Ms for the files that all decks share, about half a megabyte. */
const SHARED_FILES_MS = 60_000;

/** A page without a secure context has none, and a sandboxed frame throws at the question. */
function hasCaches(): boolean {
  try {
    return Boolean(globalThis.caches);
  } catch {
    return false;
  }
}

/** The package is whole without them, and the worker also keeps them when a slide asks. */
async function keepSharedFiles(): Promise<void> {
  const cache = await caches.open(SHARED_CACHE_NAME);
  const signal = AbortSignal.timeout(SHARED_FILES_MS);
  await Promise.allSettled(
    sharedFiles().map(async (url) => (await cache.match(url)) ?? cache.add(new Request(url, { signal }))),
  );
}

/** Some of a package's files couldn't be stored. The others are there. */
export class IncompletePackage extends Error {}

/** The unpacked files of converted courseware, in the cache from which the worker answers. */
export class CoursewareCache {
  /** Tasks that this page is downloading, or has downloaded. */
  readonly downloadList = new Set<string>();
  orvanaCaches?: Promise<Cache>;
  /** Whether a worker answers from it. Else nothing reads what is stored. */
  isServed: Promise<boolean> = Promise.resolve(false);
  private readonly running = new Map<string, Download>();

  constructor() {
    this.startObserver();
  }

  startObserver(): void {
    if (!hasCaches() || !globalThis.BroadcastChannel) return;
    new BroadcastChannel('notificationChannel').onmessage = (event) => console.log('evt', event);
  }

  openCache(name: string): Promise<Cache> {
    this.orvanaCaches ??= caches.open(name);
    if ('window' in globalThis) Object.assign(globalThis, { orvanaCaches: this.orvanaCaches });
    return this.orvanaCaches;
  }

  /** Resolves when the package is stored. A call during the download shares it, and its controller. */
  async startDownload(taskUuid: string, onProgress?: OnProgress): Promise<void> {
    if (!hasCaches()) return;
    // Another tab, or the browser in need of space, may have deleted it since.
    if (this.downloadList.has(taskUuid) && !this.running.has(taskUuid) && (await this.hasTaskUUID(taskUuid)))
      return console.log('already downloaded');
    const running = this.running.get(taskUuid);
    return (running && !running.isCancelled ? running : this.begin(taskUuid)).follow(onProgress);
  }

  /** True once the whole package is stored: single files come into the cache whenever a slide shows. */
  async hasTaskUUID(taskUuid: string): Promise<boolean> {
    if (!taskUuid || !hasCaches()) return false;
    const cache = await this.openCache(CACHE_NAME);
    const marks = await Promise.all(completionMarks(taskUuid).map((mark) => cache.match(mark)));
    return marks.some(Boolean);
  }

  async deleteTaskUUID(taskUuid: string): Promise<void> {
    if (!taskUuid || !hasCaches()) return;
    // First the marks: if the page is closed half way, what is left doesn't pass for the package.
    const files = await this.openCache(CACHE_NAME);
    await Promise.all(completionMarks(taskUuid).map((mark) => files.delete(mark)));
    this.downloadList.delete(taskUuid);
    await this.deleteFiles(({ url }) => isFileOf(taskUuid, url));
  }

  async clearAllCache(): Promise<void> {
    if (hasCaches()) await Promise.all([this.deleteFiles(() => true), caches.delete(SHARED_CACHE_NAME)]);
    this.downloadList.clear();
    this.orvanaCaches = undefined;
  }

  async deleteCache(): Promise<void> {
    const deleted = hasCaches() && (await caches.delete(CACHE_NAME));
    console.log(`remove orvana cache successfully: ${deleted}`);
    this.orvanaCaches = undefined;
  }

  /** The size of all files, in megabytes. */
  async calculateCache(): Promise<number> {
    if (!hasCaches()) return 0;
    const cache = await this.openCache(CACHE_NAME);
    let bytes = 0;
    for (const key of await cache.keys()) bytes += (await (await cache.match(key))?.blob())?.size ?? 0;
    return bytes / MEGABYTE;
  }

  /** Despite its name: the megabytes that this origin uses. */
  async availableSpace(): Promise<number> {
    const estimate = await navigator.storage?.estimate?.();
    return (estimate?.usage ?? 0) / MEGABYTE;
  }

  async handleZipFile(response: Response): Promise<void> {
    await this.unpack(await readBody(response), response.url);
  }

  /** Stores the package that came from `url`. It has no say outside the folder of its own task. */
  async unpack(archive: Blob, url: string): Promise<void> {
    const entries = await this.createZipReader(archive).getEntries();
    const source = convertedPath(url);
    if (!source) throw new Error(`${url} is no courseware package`);
    const { type } = source;
    console.log('cacheType ', type, ' url ', url);

    const taskUuid = source.path.replace(/\.zip$/, '');
    const mark = completionMark(taskUuid, type);
    const own = entries.filter(({ filename, directory }) => {
      const location = new URL(getLocation(filename, type)).href;
      return !directory && isFileOf(taskUuid, location) && location !== new URL(mark).href;
    });
    if (!own.length) throw new Error(`The package holds no file of task ${taskUuid}`);
    await this.cacheResources(own, type);
    await (await this.openCache(CACHE_NAME)).put(mark, new Response());
  }

  /** One entry that fails doesn't stop the others. */
  async cacheResources(entries: ZipEntry[], type: ConvertType): Promise<void> {
    const waiting = entries.values();
    let cause: unknown;
    const work = async () => {
      for (const entry of waiting)
        await this.cacheEntry(entry, type).catch((error: unknown) => (cause ??= error));
    };
    await Promise.all(Array.from({ length: ENTRIES_AT_ONCE }, work));
    if (cause) throw new IncompletePackage(`A file can't be stored: ${(cause as Error).message}`, { cause });
  }

  async cacheEntry(entry: ZipEntry, type: ConvertType): Promise<void> {
    const location = getLocation(entry.filename, type);
    const [folder = ''] = entry.filename.split('/');
    if (entry.directory || !isFileOf(folder, location)) return;
    const headers = { 'Content-Type': getContentType(entry.filename) };
    const response = new Response(await entry.getData(), { headers });
    await (await this.openCache(CACHE_NAME)).put(location, response);
  }

  createZipReader(archive: Blob): ZipReader {
    return new ZipReader(archive);
  }

  getZipReader(archive: Blob): Promise<ZipReader> {
    return Promise.resolve(this.createZipReader(archive));
  }

  getContentType(fileName: string): string {
    return getContentType(fileName);
  }

  getLocation(entryName: string, type: ConvertType): string {
    return getLocation(entryName, type);
  }

  private begin(taskUuid: string): Download {
    const download = new Download(packageUrl(taskUuid), async () => {
      try {
        await this.fetchPackage(taskUuid, download);
        await keepSharedFiles();
      } catch (error) {
        if (this.running.get(taskUuid) === download) this.downloadList.delete(taskUuid);
        throw error;
      } finally {
        if (this.running.get(taskUuid) === download) this.running.delete(taskUuid);
      }
    });
    this.running.set(taskUuid, download);
    this.downloadList.add(taskUuid);
    return download;
  }

  private async fetchPackage(taskUuid: string, download: Download): Promise<void> {
    const { url, controller } = download;
    // Kept in the browser's own cache too, the package would take its space twice.
    const response = await fetch(url, { signal: controller.signal, cache: 'no-store' });
    if (response.status !== 200)
      throw new Error(`download task ${JSON.stringify(taskUuid)} failed with status ${response.status}`);
    // Read even when it isn't needed: Firefox reports a worker's answer that is broken off as an error.
    const archive = await readBody(response, (share) => download.advance(Math.round(share * 100)));
    // The worker answers when it has stored the package. Until it serves the page, the page does it.
    if (!(await this.hasTaskUUID(taskUuid))) await this.unpack(archive, new URL(url).href);
  }

  private async deleteFiles(isMeant: (key: Request) => boolean): Promise<void> {
    for (const cache of [await this.openCache(CACHE_NAME), await caches.open(MEDIA_CACHE_NAME)])
      await Promise.all((await cache.keys()).filter(isMeant).map((key) => cache.delete(key)));
  }
}
