import { declare } from '../schema/declare';
import { Gesture } from './gesture';

/** Draws nothing: the others see the member's cursor as a laser point. */
export class LaserPointer extends Gesture {
  override get fixedCursorInScenePoint(): undefined {
    return undefined;
  }
}

declare({ classId: 21, clazz: LaserPointer, superClass: Gesture });
