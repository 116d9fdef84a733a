import { Synced } from '../../engine/index';
import { declare } from '../schema/declare';
import { ApplianceComponent } from './appliance-component';

type Test = (component: ApplianceComponent) => boolean;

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
