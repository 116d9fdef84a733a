/*
 * Turns an ordered list of model objects into components of one screen's scene and applies each
 * new list as a difference from the last. A component is added with its model's place, then a MobX
 * reaction keeps that place current until the model leaves the list. Order indexes are positions
 * in the list, so the scene is sorted again only when components beyond the unchanged start have
 * survived.
 */
import { Reaction } from 'mobx';
import type { ApplianceComponent, BackgroundImage, Editable } from '../../../sync/model/index';
import type { ComponentImplement, ScreenImplement } from '../../engine/index';
import type { DefinitionRecord } from './register';

/** Keeps a component's place in step with its model object's. */
function follow(component: ComponentImplement, model: ApplianceComponent): () => void {
  // Starts undefined, so a model that is already held when its component is added reports its
  // visibility on the first read.
  let selectedBy: number | undefined;
  const read = () => {
    const { originX, originY, width, height, hitTestingBoxMargin } = model;
    const { selectedBy: holder } = model as Partial<Editable>;
    component.setRectangle(originX, originY, width, height);
    component.setSceneMargin(hitTestingBoxMargin);
    if (holder !== selectedBy) component.reportVisibility();
    selectedBy = holder;
  };
  const reaction = new Reaction('whiteboard.place', () => reaction.track(read));
  reaction.track(read);
  return () => reaction.dispose();
}

/** The model's components on one screen's scene. */
export class ApplianceContainer {
  private shown: readonly ApplianceComponent[] = [];
  private readonly nodes = new Map<ApplianceComponent, { component: ComponentImplement; stop: () => void }>();

  constructor(
    private readonly screen: ScreenImplement,
    private readonly findDefinition: (modelObject: object) => DefinitionRecord,
  ) {}

  refreshSceneComponents(components: readonly ApplianceComponent[]): void {
    // The same array counts as no change, so a changed list must come as a new array.
    if (components === this.shown) return;
    const [from, before] = [commonStart(this.shown, components), this.shown];
    this.shown = components;
    const stays = new Set(components.slice(from));
    const gone = before.slice(from).filter((model) => !stays.has(model));
    // The scene looks for each from its end.
    for (const model of gone.toReversed()) this.remove(model);
    // What only follows at the end needs no sorting.
    const isAppended = before.length - gone.length <= from;
    // The common start keeps its indexes. From [A, B, C] to [A, D], from is 1, B and C are gone
    // and 3 - 2 <= 1, so D is added without a sort. From [A, B] to [B, A], 2 - 0 <= 0 fails and
    // the scene is sorted.
    for (let i = from; i < components.length; i++) this.place(components[i]!, i);
    if (!isAppended) this.screen.scene.sort();
  }

  release(): void {
    for (const model of this.nodes.keys()) this.remove(model);
    this.shown = [];
  }

  private place(model: ApplianceComponent, orderIndex: number): void {
    const known = this.nodes.get(model);
    if (known) known.component.orderIndex = orderIndex;
    else this.add(model, orderIndex);
  }

  private add(model: ApplianceComponent, orderIndex: number): void {
    const { definition, disableVisionTrim } = this.findDefinition(model);
    const { identifier: id, originX, originY, width, height, hitTestingBoxMargin: sceneMargin } = model;
    const place = { originX, originY, width, height, sceneMargin, disableVisionTrim, orderIndex };
    const { previewURL } = model as Partial<BackgroundImage>;
    const component = this.screen.scene.addComponent({
      id,
      definition,
      payload: model,
      previewURL,
      ...place,
    });
    this.nodes.set(model, { component, stop: follow(component, model) });
  }

  private remove(model: ApplianceComponent): void {
    const node = this.nodes.get(model);
    if (!node) return;
    this.nodes.delete(model);
    // The reaction ends first, so that it can't move a component that has left the scene.
    node.stop();
    this.screen.scene.removeComponent(node.component);
  }
}

function commonStart(a: readonly object[], b: readonly object[]): number {
  let i = 0;
  while (i < a.length && a[i] === b[i]) i++;
  return i;
}
