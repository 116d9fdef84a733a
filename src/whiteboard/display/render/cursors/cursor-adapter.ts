import type { ReactNode } from 'react';
import type { MemberDisplayer } from '../../../sync/model/index';

/** Pixels from a pointer to the edges of the screen, as far as a mark may need to know. */
export interface RoomBeside {
  right: number;
  below: number;
}

/** Draws the cursors of the other members; the application brings one. */
export interface CursorAdapter {
  /** What stands with its top left corner at the member's pointer; null shows nothing. */
  render(member: MemberDisplayer, room: RoomBeside): ReactNode;
}
