import type { ReactNode } from 'react';
import type { MemberDisplayer } from '../../../sync/model/index';

/** Draws the cursors of the other members; the application brings one. */
export interface CursorAdapter {
  /** What stands with its top left corner at the member's pointer; null shows nothing. */
  render(member: MemberDisplayer): ReactNode;
}
