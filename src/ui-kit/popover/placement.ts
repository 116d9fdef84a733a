type Side = 'top' | 'bottom' | 'left' | 'right';

/**
 * Side of the anchor, then the edge that both share: "bottomLeft" hangs below, flush on the left. "within" lies on
 * the anchor itself, above its foot, and so covers nothing else.
 */
export type Placement =
  | Side
  | 'within'
  | `${'top' | 'bottom'}${'Left' | 'Right'}`
  | `${'left' | 'right'}${'Top' | 'Bottom'}`;

/** Pixels between the anchor and what opens beside it. */
export const DISTANCE = 8;
/** Pixels of an anchor's lower edge, where its name stands. */
const FOOT = 32;

export function anchoring(placement: Placement, isUpright: boolean, anchorHeight: number) {
  if (placement === 'within')
    return { side: 'top', align: 'center', sideOffset: FOOT - anchorHeight } as const;
  const [wanted, edge] = placement.split(/(?=[A-Z])/) as [Side, string?];
  // On a phone held upright the bar of the left edge lies at the lower one.
  const side = isUpright && wanted === 'right' ? 'top' : wanted;
  const align = !edge ? 'center' : edge === 'Left' || edge === 'Top' ? 'start' : 'end';
  return { side, align, sideOffset: DISTANCE } as const;
}
