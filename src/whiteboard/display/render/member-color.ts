import type { Color } from '../../primitives';
import { rgb } from './shapes/figure';

interface Members {
  getMemberState(memberId: number): { strokeColor: Color } | undefined;
}

/** A member's colour, as long as the member is there. */
export function colorOf(members: Members, memberId: number | undefined): string | undefined {
  const color = memberId === undefined ? undefined : members.getMemberState(memberId)?.strokeColor;
  return color && rgb(color);
}
