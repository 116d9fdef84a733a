import type { Color } from '../../primitives';
import { rgb } from './shapes/figure';

interface Members {
  getMemberState(memberId: number): { strokeColor: Color } | undefined;
}

/** The colour of what shows a member's hand: frames and boxes. None for a member that has left. */
export function colorOf(members: Members, memberId: number | undefined): string | undefined {
  const color = memberId === undefined ? undefined : members.getMemberState(memberId)?.strokeColor;
  return color && rgb(color);
}
