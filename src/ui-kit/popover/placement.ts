type Side = 'top' | 'bottom' | 'left' | 'right';

/** Side of the anchor, then the edge that both share: "bottomLeft" hangs below, flush on the left. */
export type Placement =
  | Side
  | `${'top' | 'bottom'}${'Left' | 'Right'}`
  | `${'left' | 'right'}${'Top' | 'Bottom'}`;

export function anchoring(placement: Placement) {
  const [side, edge] = placement.split(/(?=[A-Z])/) as [Side, string?];
  if (!edge) return { side, align: 'center' } as const;
  return { side, align: edge === 'Left' || edge === 'Top' ? 'start' : 'end' } as const;
}
