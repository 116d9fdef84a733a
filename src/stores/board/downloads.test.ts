/*
 * Checks the states of the download list against a cache whose packages move only when the test
 * says so. `fetching` holds the handles of the packages on their way, and `stored` stands for what
 * the cache contains. Both are emptied before each test, together with the promise that tells
 * whether a worker serves the page.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { coursewareCache } from '../../services/courseware-cache';
import type { MaterialItem } from '../../services/upload';
import { EduLogger } from '../../session-core';
import { CoursewareDownloads } from './downloads';

/** Packages on their way, which the test moves on. */
const fetching = new Map<string, { report(percent: number): void; finish(): void; fail(): void }>();
const stored = new Set<string>();

beforeEach(() => {
  fetching.clear();
  stored.clear();
  coursewareCache.isServed = Promise.resolve(true);
  vi.spyOn(EduLogger, 'info').mockImplementation(() => {});
  vi.spyOn(coursewareCache, 'hasTaskUUID').mockImplementation(async (task) => stored.has(task));
  // The promise stays open until the test settles it through the handles in `fetching`.
  vi.spyOn(coursewareCache, 'startDownload').mockImplementation(
    (task, onProgress) =>
      new Promise((resolve, reject) => {
        const controller = new AbortController();
        const fail = () => reject(new Error('cut'));
        const report = (percent: number) => onProgress!(percent, controller);
        // An abort rejects just like a broken line, so the class has to tell the two apart by the
        // signal.
        controller.signal.onabort = fail;
        // Stored before it resolves, so that the list built next finds the package in the cache.
        fetching.set(task, { report, fail, finish: () => resolve(void stored.add(task)) });
        // Hands the controller over at once; before a first report there would be nothing to
        // abort.
        report(0);
      }),
  );
  // A function returned from `beforeEach` runs as the cleanup after each test.
  return () => {
    vi.restoreAllMocks();
    coursewareCache.isServed = Promise.resolve(false);
  };
});

it('fetches before any list was built, and lets each download end without touching the others', async () => {
  const tasks = ['a', 'b', 'c'];
  const allResources = tasks.map((taskUuid) => ({ taskUuid }) as MaterialItem);
  const downloads = new CoursewareDownloads({ allResources, courseWareList: [] });
  const rows = () =>
    downloads.downloadList.map(({ progress, download, hasFailed }) =>
      hasFailed ? 'failed' : `${progress}${download ? '…' : ''}`,
    );
  let serve = (_isServed: boolean) => {};
  // Held open, so that the rows can be seen before any package has started.
  coursewareCache.isServed = new Promise((resolve) => (serve = resolve));
  const [a, b, c] = tasks.map((task) => downloads.startDownload(task));
  await vi.waitFor(() => expect(rows()).toEqual(['0…', '0…', '0…']));
  serve(true);
  await vi.waitFor(() => expect(fetching.size).toBe(3));
  // Reports 10, 20 and 30, so that a mixed-up row would show.
  for (const [index, task] of tasks.entries()) fetching.get(task)!.report(10 * (index + 1));

  await downloads.cancelDownload('a');
  await a;
  // A cancelled download goes back to 0 and isn't marked as failed, unlike `b` below.
  expect(rows()).toEqual(['0', '20…', '30…']);

  fetching.get('b')!.fail();
  await b;
  expect(rows()).toEqual(['0', 'failed', '30…']);

  fetching.get('c')!.finish();
  await c;
  expect(rows()).toEqual(['0', 'failed', '100']);
});

it('fetches ahead only what a worker will read, and after a failure only what is asked for', async () => {
  const shelf = { allResources: [{ taskUuid: 'a' } as MaterialItem], courseWareList: [] };
  const downloads = new CoursewareDownloads(shelf);
  const turnPage = async () => {
    fetching.clear();
    const ahead = downloads.fetchAhead('a');
    // A timer lets the waiting promises run first, so a download that is going to start has
    // started by now.
    await new Promise((resolve) => setTimeout(resolve));
    const [download] = fetching.values();
    download?.fail();
    await ahead;
    return download ? 'fetched' : 'left';
  };
  coursewareCache.isServed = Promise.resolve(false);
  expect(await turnPage()).toBe('left');
  await downloads.startDownload('a');
  // Asked for by hand, it fails before it reaches the cache, and its row says so.
  expect([fetching.size, downloads.downloadList[0]!.hasFailed]).toEqual([0, true]);
  // Also forgets the failure just made; otherwise the first turn below would be left too.
  downloads.abortAll();
  coursewareCache.isServed = Promise.resolve(true);
  // The first turn fetches and breaks off, which keeps the second from trying again.
  expect([await turnPage(), await turnPage()]).toEqual(['fetched', 'left']);

  const asked = downloads.startDownload('a');
  await vi.waitFor(() => expect(fetching.size).toBe(1));
  downloads.abortAll();
  await asked;
  // A download that was aborted hasn't failed, so it may be fetched ahead again.
  expect(await turnPage()).toBe('fetched');
});
