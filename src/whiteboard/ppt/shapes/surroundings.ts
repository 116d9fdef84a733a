import type { CSSProperties } from 'react';
import type { AnimeContext } from '../animation';
import type { GroupTransform, Rectangle, SlideData, WrapShape } from '../document';
import { toPt } from '../style';
import type { XMLNode } from '../xml';

/** What a group hands to its members. */
export interface Enclosure {
  slide: SlideData;
  /** None for master and layout, which don't move. */
  animeContext?: AnimeContext;
  parentGroupShapeId?: string;
  shapeGroupTransform?: GroupTransform;
  /** The groups around it add up to a mirror. */
  flipH: boolean;
  /** The trigger and the jump that a click on a member belongs to. */
  eventSourceId?: string;
  hyperLinkDestination?: string;
  depth: number;
}

/** The enclosure as it is inside a group or a shape. */
export function within(
  outer: Enclosure,
  own: { spId?: string; flipH: boolean; flipV: boolean; hyperLinkDestination?: string },
): Enclosure {
  const triggers = own.spId !== undefined && outer.slide.animations.sequences.has(own.spId);
  return {
    ...outer,
    // Upside down is a mirror and half a turn; text takes the turn.
    flipH: outer.flipH !== (own.flipH !== own.flipV),
    eventSourceId: outer.eventSourceId ?? (triggers ? own.spId : undefined),
    hyperLinkDestination: own.hyperLinkDestination ?? outer.hyperLinkDestination,
  };
}

export const placeAt = ({ x, y, width, height }: Rectangle): CSSProperties => ({
  position: 'absolute',
  left: toPt(x),
  top: toPt(y),
  width: toPt(Math.max(width, 0)),
  height: toPt(Math.max(height, 0)),
});

export const wrapResourceOf = (shape: XMLNode, { WrapResource }: SlideData): WrapShape | undefined =>
  WrapResource?.[shape.runtime.kind]?.shapes?.[shape.extraAttr.getString('spId', '')];
