import { CoursewareCache } from './courseware-cache';

export { CoursewareCache };
export type { OnProgress } from './download';
export { registerServiceWorker } from './register';

/** The page's one. The worker has its own. */
export const coursewareCache = new CoursewareCache();
