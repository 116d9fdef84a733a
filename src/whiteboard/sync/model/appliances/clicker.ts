import { declare } from '../schema/declare';
import { Gesture } from './gesture';

/** Leaves the board alone: clicks go to what stands on it. */
export class Clicker extends Gesture {
  override get fixedCursorInScenePoint(): undefined {
    return undefined;
  }
}

declare({ classId: 14, clazz: Clicker, superClass: Gesture });
