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
