import type { LibraryNode } from '../engine/index';
import type { DrawingModules } from './drawing-node';

/** When the drawing model and its renderers are fetched. */
export enum AsyncModuleLoadMode {
  /** With the first room. */
  WhenNeeded = 'whenNeeded',
  AtOnce = 'atOnce',
}

/** One model for all rooms of the page. */
export const libraryNodeFetcher = async (): Promise<LibraryNode<DrawingModules>> =>
  (await import('./drawing-node')).drawingNode;

export function setAsyncModuleLoadMode(mode: AsyncModuleLoadMode): void {
  // A room that needs it tries again, and then the failure has somebody to hear it.
  if (mode === AsyncModuleLoadMode.AtOnce) libraryNodeFetcher().catch(() => {});
}
