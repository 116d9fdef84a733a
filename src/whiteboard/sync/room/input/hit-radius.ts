import { RurorozirEventKind as Kind } from '../../../display/engine/input/rurorozir-event';
import { ApplianceNames } from '../../model/appliances/appliance-names';

/** Pixels around the pointer that count as hit. A finger covers what it points at. */
const MOUSE_RADIUS = 4;
const FINGER_RADIUS = 12;
/** A pressed eraser takes along what it passes by. */
const ERASER_FACTOR = 2;

const TOUCHES = [Kind.SortedTouchStart, Kind.SortedTouchMove, Kind.SortedTouchEnd, Kind.SortedTouchCancel];

export function hitRadius(kind: Kind, applianceName: ApplianceNames, isPressed: boolean): number {
  const radius = TOUCHES.includes(kind) ? FINGER_RADIUS : MOUSE_RADIUS;
  return applianceName === ApplianceNames.eraser && isPressed ? radius * ERASER_FACTOR : radius;
}
