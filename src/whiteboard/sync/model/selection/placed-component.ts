import type { Rectangle } from '../../../primitives';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import type { Editable } from '../components/editable';
import { record } from '../undo/record';
import type { Step } from '../undo/steps';

/** A component, and where it was before somebody moved it. */
export interface PlacedComponent {
  component: Editable;
  rectangle: Rectangle;
}

export const rectangleOf = ({ originX, originY, width, height }: Rectangle): Rectangle => ({
  originX,
  originY,
  width,
  height,
});

export const placesOf = (components: readonly Editable[]): PlacedComponent[] =>
  components.map((component) => ({ component, rectangle: rectangleOf(component) }));

const stepTo = ({ originX, originY, width, height }: Rectangle): Step => ({
  updateRect: { x: originX, y: originY, width, height },
});

/** The moves and resizes since then, as one undoable step. */
export function recordRectangles(
  context: AbstractApplianceManager,
  before: readonly PlacedComponent[],
): void {
  for (const { component, rectangle } of before)
    record(
      context,
      component.protoKey,
      () => stepTo(component),
      () => stepTo(rectangle),
    );
}
