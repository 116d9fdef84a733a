import { BizLogger } from '../../services/biz-logger';

/** Fetches the whiteboard's code ahead of the join. The join asks for it again, and tells of a failure. */
export function preloadBoard(): void {
  import('./board-client')
    .then(({ preloadDrawing }) => preloadDrawing())
    .catch((error: unknown) => BizLogger.warn('[board] preload', error));
}
