import * as mobx from 'mobx';
import * as mobxReact from 'mobx-react-lite';
import type { LibraryNode } from '../engine/index';
import * as pilvo from '../engine/toolkit/for-models';
import { createLibraryNodeFetcher } from '../model/loader/script-loader';

/** When the drawing model and its renderers are fetched. */
export enum AsyncModuleLoadMode {
  /** With the first room. */
  WhenNeeded = 'whenNeeded',
  AtOnce = 'atOnce',
}

/** What a unit may ask for, by key. */
const OUTSIDE_MODULES = {
  pilvo,
  // The way to the slide renderer and not the renderer: a class without slides never loads it.
  'pennet-ppt': () => import('../../ppt/index'),
  mobx,
  'mobx-react-lite': mobxReact,
  url: URL,
};

const fetchNode = createLibraryNodeFetcher(OUTSIDE_MODULES, async () =>
  (await import('./drawing-unit')).register(),
);

/** One model for all rooms of the page. */
export const libraryNodeFetcher = (): Promise<LibraryNode> => fetchNode();

export function setAsyncModuleLoadMode(mode: AsyncModuleLoadMode): void {
  // A room that needs it tries again, and then the failure has somebody to hear it.
  if (mode === AsyncModuleLoadMode.AtOnce) fetchNode().catch(() => {});
}
