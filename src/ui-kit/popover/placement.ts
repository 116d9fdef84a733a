type Side = 'top' | 'bottom' | 'left' | 'right';

/** Side of the anchor, then the edge that both share: "bottomLeft" hangs below, flush on the left. */
export type Placement =
  | Side
  | `${'top' | 'bottom'}${'Left' | 'Right'}`
  | `${'left' | 'right'}${'Top' | 'Bottom'}`;

/** On a phone held upright the bar of the left edge lies at the lower one, and what stood at the right is on top. */
const UPRIGHT: Partial<Record<Side, Side>> = { right: 'top', left: 'bottom' };

export function anchoring(placement: Placement, isUpright = false) {
  const [wanted, edge] = placement.split(/(?=[A-Z])/) as [Side, string?];
  const side = (isUpright && UPRIGHT[wanted]) || wanted;
  if (!edge) return { side, align: 'center' } as const;
  return { side, align: edge === 'Left' || edge === 'Top' ? 'start' : 'end' } as const;
}
