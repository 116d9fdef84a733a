/*
 * Supplies a vector tool fixed to one kind: the constructor passes VectorKind.Arrow up, and the
 * rest is inherited from VectorAppliance.
 */
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { VectorKind } from '../components/vector-shape';
import { declare } from '../schema/declare';
import { VectorAppliance } from './vector-appliance';

export class ArrowAppliance extends VectorAppliance {
  constructor(context: AbstractApplianceManager) {
    super(context, VectorKind.Arrow);
  }
}

declare({ classId: 32, clazz: ArrowAppliance, superClass: VectorAppliance });
