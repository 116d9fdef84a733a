import { declare } from '../schema/declare';
import { Gesture } from './gesture';

/** Moves the member's own view, which isn't the model's business. */
export class HandAppliance extends Gesture {
  override get fixedCursorInScenePoint(): undefined {
    return undefined;
  }
}

declare({ classId: 19, clazz: HandAppliance, superClass: Gesture });
