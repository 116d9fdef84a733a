import type { Rectangle } from '../../../primitives';
import type { SceneNode } from '../components/scene-node';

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
  /**
   * Where the member's tools work: what its screen showed when it last began something. Others may have
   * turned the page since. Members of older clients have none, and work where the room is.
   */
  page?: SceneNode;
}

/** A page by its identifier. */
export type ViewChange = Partial<Omit<ViewStateRecord, 'page'>> & { page?: string };

const NOTHING: Rectangle = { originX: 0, originY: 0, width: 0, height: 0 };

/**
 * For a member that takes up a mode. A new one has somebody else's view, and whoever follows would be sent
 * there: without a view they wait for the broadcaster's own.
 */
export const beginning = (mode: ViewMode): ViewChange => ({
  ...(mode === ViewMode.Broadcaster && NOTHING),
  mode,
});
