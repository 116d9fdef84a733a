import { eraseComponents } from '../components/erase';
import { declare } from '../schema/declare';
import { Gesture, type ModelMouseEvent } from './gesture';

/** Takes away whatever the pressed pointer touches. */
export class Eraser extends Gesture {
  override get fixedCursorInScenePoint(): undefined {
    return undefined;
  }

  protected override onClick(event: ModelMouseEvent): void {
    this.removeHitComponents(event);
  }

  protected override onDraggingStateChanged(event: ModelMouseEvent): void {
    if (this.isDragging) this.removeHitComponents(event);
  }

  protected override onDrag(event: ModelMouseEvent): void {
    this.removeHitComponents(event);
  }

  /** Every move counts: a quick stroke of the eraser may touch a line only once. */
  protected override makeSureItsDraggingEvent(): boolean {
    return true;
  }

  private removeHitComponents({ hitTestIdentifies = [] }: ModelMouseEvent): void {
    eraseComponents(this.context, this.context.scene.editablesWithHitIdentifies(hitTestIdentifies));
  }
}

declare({ classId: 18, clazz: Eraser, superClass: Gesture });
