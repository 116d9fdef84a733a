import type { Color } from '../../primitives';
import { rgb } from './shapes/figure';

interface Members {
  getMemberState(memberId: number): { strokeColor: Color } | undefined;
}

/** The colour that each member's frames began with. */
const frameColors = new WeakMap<Members, Map<number, string>>();

/**
 * The colour of what shows a member's hand: frames and boxes. It stays the same while the member draws in other
 * colours, or the selected shapes would seem to have changed theirs. None for a member that has left.
 */
export function colorOf(members: Members, memberId: number | undefined): string | undefined {
  const color = memberId === undefined ? undefined : members.getMemberState(memberId)?.strokeColor;
  if (!color) return undefined;
  const known = frameColors.get(members) ?? new Map<number, string>();
  frameColors.set(members, known);
  if (!known.has(memberId!)) known.set(memberId!, rgb(color));
  return known.get(memberId!);
}
