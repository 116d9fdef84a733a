import type { Color } from '../../../primitives';
import type { ApplianceNames } from '../appliances/appliance-names';

/** Which pencil a member draws with, and how its point stream is thinned. */
export interface PencilOptionsRecord {
  disableBezier: boolean;
  enableDrawPoint: boolean;
  sparseHump: number;
  sparseWidth: number;
}

/** Tool state of one member. */
export interface MemberStateRecord {
  currentApplianceName: ApplianceNames;
  strokeColor: Color;
  strokeWidth: number;
  textSize: number;
  /** Members that were made by an older client have none. */
  pencilOptions?: PencilOptionsRecord;
  /** What the shape tool draws. */
  shapeType?: string;
}
