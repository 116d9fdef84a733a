import { Synced } from '../../engine/index';
import { declare } from '../schema/declare';
import { ApplianceComponent } from './appliance-component';
import { Editable } from './editable';

type Test = (component: ApplianceComponent) => boolean;

/** Twice what a page is still drawn smoothly with. Each duplication may double what is there. */
export const MAX_COMPONENTS = 10_000;

export function assertRoomFor(more: number, { components }: ComponentContainer): void {
  if (components.length + more > MAX_COMPONENTS) throw new Error('the page is full');
}

/** Components in the order in which they are painted: the last one lies on top. */
export class ComponentContainer extends Synced {
  declare components: readonly ApplianceComponent[];

  constructor() {
    super();
    this.components = [];
  }

  get componentsLength(): number {
    return this.components.length;
  }

  componentAt(index: number): ApplianceComponent | undefined {
    return this.components[index];
  }

  addComponent(component: ApplianceComponent): void {
    // A selection's frame always fits, or nothing could be deleted from a full page.
    if (component instanceof Editable) assertRoomFor(1, this);
    this.components = this.components.concat([component]);
  }

  addComponentAt(component: ApplianceComponent, index: number): void {
    this.components = this.components.toSpliced(index, 0, component);
  }

  indexOfComponent(component: ApplianceComponent): number {
    return this.components.indexOf(component);
  }

  removeComponent(component: ApplianceComponent): void {
    const index = this.indexOfComponent(component);
    if (index >= 0) this.removeComponentAt(index);
  }

  forEachComponents(visit: (component: ApplianceComponent) => void): void {
    for (const component of this.components) visit(component);
  }

  componentsWithFilter(test: Test): ApplianceComponent[] {
    return this.components.filter(test);
  }

  findComponentFromBottom(test: Test): ApplianceComponent | undefined {
    return this.components.find(test);
  }

  findComponentFromTop(test: Test): ApplianceComponent | undefined {
    return this.components.findLast(test);
  }

  removeComponentAt(index: number): void {
    this.components = this.components.toSpliced(index, 1);
  }

  /** Puts these, in their present order, together at a place among the others. */
  moveComponentsToIndex(components: readonly ApplianceComponent[], index: number): void {
    const moving = new Set(components);
    const others = this.components.filter((component) => !moving.has(component));
    const moved = this.components.filter((component) => moving.has(component));
    this.components = others.slice(0, index).concat(moved, others.slice(index));
  }
}

declare({ classId: 6, clazz: ComponentContainer, holds: 'components' });
