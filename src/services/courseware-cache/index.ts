import { CoursewareCache } from './courseware-cache';
import { bringWorker } from './register';

export { CoursewareCache };
export type { OnProgress } from './download';

/** The page's one. The worker has its own. */
export const coursewareCache = new CoursewareCache();

export async function registerServiceWorker(path?: string): Promise<void> {
  coursewareCache.isServed = bringWorker(path);
  await coursewareCache.isServed;
}
