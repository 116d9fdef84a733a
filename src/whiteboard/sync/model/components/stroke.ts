import type { Color } from '../../../primitives';
import type { MemberStateRecord, PencilOptionsRecord } from '../members/member-state';

/** How a shape is drawn: what its author had set when it was begun. */
export interface StrokeState {
  strokeColor: Color;
  strokeWidth: number;
}

export interface PencilState extends StrokeState {
  pencilOptions?: PencilOptionsRecord;
}

export const strokeOf = ({ strokeColor, strokeWidth }: MemberStateRecord): StrokeState => ({
  strokeColor,
  strokeWidth,
});
