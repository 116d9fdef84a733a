/*
 * Fixes the kind of vector to a straight line; dragging, painting and the undo step are inherited
 * from the vector appliance.
 */
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { VectorKind } from '../components/vector-shape';
import { declare } from '../schema/declare';
import { VectorAppliance } from './vector-appliance';

export class StraightAppliance extends VectorAppliance {
  constructor(context: AbstractApplianceManager) {
    super(context, VectorKind.Straight);
  }
}

declare({ classId: 33, clazz: StraightAppliance, superClass: VectorAppliance });
