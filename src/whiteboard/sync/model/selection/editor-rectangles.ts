import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import type { ApplianceComponent } from '../components/appliance-component';
import { Editable } from '../components/editable';
import type { SceneNode } from '../components/scene-node';
import { EditorRectangleSpace } from './editor-rectangle-space';
import { SelectedGroupRectangleSpace } from './selected-group-rectangle-space';

/** What each member has selected on the current scene. */
function selections(components: readonly ApplianceComponent[]): Map<number, Editable[]> {
  const found = new Map<number, Editable[]>();
  for (const component of components) {
    if (!(component instanceof Editable) || component.selectedBy === undefined) continue;
    const own = found.get(component.selectedBy);
    if (own) own.push(component);
    else found.set(component.selectedBy, [component]);
  }
  return found;
}

/** Brings the editing boxes, of all members or of one, in line with what they have selected. */
export function refreshEditorRectangles(context: AbstractApplianceManager, memberId?: number): void {
  const { scene } = context;
  const selected = selections(scene.components);
  const isWanted = (id: number) => memberId === undefined || id === memberId;
  for (const box of scene.components) {
    if (!(box instanceof EditorRectangleSpace) || !isWanted(box.belongsToUserId)) continue;
    const components = selected.get(box.belongsToUserId);
    selected.delete(box.belongsToUserId);
    if (components) box.refreshWithIncludesComponents(components);
    else scene.removeComponent(box);
  }
  for (const [id, components] of selected)
    if (isWanted(id)) scene.addComponent(new EditorRectangleSpace(context, id, components));
}

/** Ends what one member has selected on a scene, or all selections and highlights there. */
export function cleanSelections(scene: SceneNode, memberId?: number): void {
  const isOwn = (id: number) => memberId === undefined || id === memberId;
  const isMark = (component: ApplianceComponent) =>
    (component instanceof EditorRectangleSpace || component instanceof SelectedGroupRectangleSpace) &&
    isOwn(component.belongsToUserId);
  if (scene.components.some(isMark))
    scene.components = scene.components.filter((component) => !isMark(component));
  for (const component of scene.components) {
    if (!(component instanceof Editable)) continue;
    if (component.selectedBy !== undefined && isOwn(component.selectedBy)) component.selectedBy = undefined;
    if (memberId === undefined) component.cleanHighlights();
  }
}
