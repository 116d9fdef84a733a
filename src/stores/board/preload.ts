import { BizLogger } from '../../services/biz-logger';

/** Fetches what the whiteboard needs ahead of the join. The join asks for it again, and tells of a failure. */
export function preloadBoard(appIdentifier: string): void {
  import('./board-client')
    .then(({ prepareJoin }) => prepareJoin(appIdentifier))
    .catch((error: unknown) => BizLogger.warn('[board] preload', error));
}
