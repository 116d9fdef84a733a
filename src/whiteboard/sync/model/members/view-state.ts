import type { Rectangle } from '../../../primitives';

/** Whose camera and scene a member sees. */
export enum ViewMode {
  Broadcaster = 'broadcaster',
  Follower = 'follower',
  Freedom = 'freedom',
}

/** What a member's view shows, in scene units, and the tie between its screen and the scene. */
export interface ViewStateRecord extends Rectangle {
  mode: ViewMode;
  pixelWidth: number;
}

const NOTHING: Rectangle = { originX: 0, originY: 0, width: 0, height: 0 };

/**
 * For a member that takes up a mode. A new one has somebody else's view, and whoever follows would be sent
 * there: without a view they wait for the broadcaster's own.
 */
export const beginning = (mode: ViewMode): Partial<ViewStateRecord> => ({
  ...(mode === ViewMode.Broadcaster && NOTHING),
  mode,
});
