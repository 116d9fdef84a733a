/*
 * Binds each tool name to the class that carries it out and sets the state a member starts with.
 * Both reach the base class through overridden hooks: createConstructors returns the table,
 * createMemberState builds the record from a given stroke colour. The constructor itself only
 * passes up a starting scene index of 0, and the closing declare call ties the class to its id and
 * superclass.
 */
import type { Color } from '../../primitives';
import { AbstractApplianceManager, type ApplianceClass } from './abstract-appliance-manager';
import { ApplianceNames } from './appliances/appliance-names';
import { ArrowAppliance } from './appliances/arrow-appliance';
import { Clicker } from './appliances/clicker';
import { EllipseAppliance } from './appliances/ellipse-appliance';
import { Eraser } from './appliances/eraser';
import { HandAppliance } from './appliances/hand-appliance';
import { LaserPointer } from './appliances/laser-pointer';
import { defaultPencilOptions, PencilAppliance } from './appliances/pencil-appliance';
import { RectangleAppliance } from './appliances/rectangle-appliance';
import { Selector } from './appliances/selector';
import { ShapeAppliance } from './appliances/shape-appliance';
import { StraightAppliance } from './appliances/straight-appliance';
import { TextAppliance } from './appliances/text-appliance';
import type { MemberStateRecord } from './members/member-state';
import { declare } from './schema/declare';

/**
 * The Record type over ApplianceNames lets the compiler reject a name without a class, so a new
 * enum member needs an entry here too.
 */
const APPLIANCES: Readonly<Record<ApplianceNames, ApplianceClass>> = {
  [ApplianceNames.selector]: Selector,
  [ApplianceNames.clicker]: Clicker,
  [ApplianceNames.laserPointer]: LaserPointer,
  [ApplianceNames.pencil]: PencilAppliance,
  [ApplianceNames.rectangle]: RectangleAppliance,
  [ApplianceNames.ellipse]: EllipseAppliance,
  [ApplianceNames.shape]: ShapeAppliance,
  [ApplianceNames.eraser]: Eraser,
  [ApplianceNames.text]: TextAppliance,
  [ApplianceNames.straight]: StraightAppliance,
  [ApplianceNames.arrow]: ArrowAppliance,
  [ApplianceNames.hand]: HandAppliance,
};

/** The board with its tools, and what a new member begins with. */
export class ApplianceManager extends AbstractApplianceManager {
  constructor() {
    super({ currentSceneIndex: 0 });
  }

  protected override createConstructors(): Readonly<Record<ApplianceNames, ApplianceClass>> {
    return APPLIANCES;
  }

  /**
   * Only the stroke colour depends on the caller. The pencil options are the one
   * defaultPencilOptions object, not a fresh copy.
   */
  protected override createMemberState(strokeColor: Color): MemberStateRecord {
    return {
      currentApplianceName: ApplianceNames.pencil,
      strokeColor,
      strokeWidth: 4,
      textSize: 16,
      pencilOptions: defaultPencilOptions,
    };
  }
}

declare({ classId: 41, clazz: ApplianceManager, superClass: AbstractApplianceManager as never });
