import type { LibraryNode } from '../../contract';
import { createLibraryNodeFetcher } from '../model/loader/script-loader';

/** When the drawing model and its renderers are fetched. */
export enum AsyncModuleLoadMode {
  /** With the first room. */
  WhenNeeded = 'whenNeeded',
  AtOnce = 'atOnce',
}

const fetchNode = createLibraryNodeFetcher({}, async () => (await import('./drawing-unit')).register());

/** One model for all rooms of the page. */
export const libraryNodeFetcher = (): Promise<LibraryNode> => fetchNode();

export function setAsyncModuleLoadMode(mode: AsyncModuleLoadMode): void {
  // A room that needs it tries again, and then the failure has somebody to hear it.
  if (mode === AsyncModuleLoadMode.AtOnce) fetchNode().catch(() => {});
}
