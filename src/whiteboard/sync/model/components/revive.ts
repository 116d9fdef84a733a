import { findClassId, Synced } from '../../engine/index';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import type { ComponentSnapshot } from './appliance-component';
import { BezierCurveShape } from './bezier-curve-shape';
import { CurveShape } from './curve-shape';
import type { Editable } from './editable';
import { EllipseShape } from './ellipse-shape';
import { ImageShape } from './image-shape';
import { PluginComponent } from './plugin-component';
import { RectangleShape } from './rectangle-shape';
import { Shape } from './shape';
import { TextareaShape } from './textarea-shape';
import { VectorShape } from './vector-shape';

/** What may come back from a snapshot; another member may have sent it. */
const CLASSES = new Map(
  [
    BezierCurveShape,
    CurveShape,
    EllipseShape,
    ImageShape,
    PluginComponent,
    RectangleShape,
    Shape,
    TextareaShape,
    VectorShape,
  ].map((clazz) => [findClassId(clazz), clazz]),
);

/** A component made again from its snapshot, not yet on a scene. */
export function reviveComponent(
  context: AbstractApplianceManager,
  snapshot: ComponentSnapshot,
  isCopy = false,
): Editable {
  const clazz = CLASSES.get(snapshot.classId as number);
  if (!clazz) throw new Error('not the snapshot of a component');
  // The snapshot stands in for what the class's own constructor would set.
  const component = Reflect.construct(Synced, [], clazz) as Editable;
  component.context = context;
  component.recover(snapshot, isCopy);
  const { originX, originY, width, height, hitTestingBoxMargin } = component;
  if (![originX, originY, width, height, hitTestingBoxMargin].every(Number.isFinite))
    throw new Error('the snapshot of a component is broken');
  return component;
}
