/*
 * Takes the unlocked ones of the given components out of the scene in a single write to its list,
 * then refreshes the editor rectangles, which thus see the list without them.
 */
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { recordDeletion } from '../undo/record';
import { refreshEditorRectangles } from '../selection/editor-rectangles';
import type { Editable } from './editable';

/** Takes components off the current scene, as one undoable step; what is locked stays. */
export function eraseComponents(context: AbstractApplianceManager, components: readonly Editable[]): void {
  const gone = new Set<unknown>(components.filter((component) => !component.locked));
  if (!gone.size) return;
  // Recorded while the components still stand in the scene.
  for (const component of components) if (gone.has(component)) recordDeletion(context, component);
  const { scene } = context;
  scene.components = scene.components.filter((component) => !gone.has(component));
  refreshEditorRectangles(context);
}
