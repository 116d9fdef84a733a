/*
 * Wraps nodes of a `ProtoTree` in groups through which components and nested groups are added,
 * removed and reordered. Removals and sorts change the tree first and are announced afterwards. A
 * nested group shares the tree and the reporter of the group that made it.
 */
import { v4 as uuid } from 'uuid';
import {
  ComponentImplement,
  ComponentKind,
  type ComponentDescriptor,
  type ComponentReporter,
} from './component';
import type { ProtoTree, TreeGroupNode } from './proto-tree';

export interface GroupReporter extends ComponentReporter {
  sortGroup(group: GroupImplement): void;
}

/** Components that are painted together. */
export class GroupImplement {
  readonly kind = ComponentKind.Group;

  constructor(
    protected readonly tree: ProtoTree,
    protected readonly treeNode: TreeGroupNode,
    protected readonly reporter: GroupReporter,
    readonly orderIndex?: number,
  ) {}

  addComponent(descriptor: ComponentDescriptor): ComponentImplement {
    const component = new ComponentImplement(descriptor, this.reporter);
    this.tree.insert(this.treeNode, component.treeNode);
    return component;
  }

  removeComponent(component: ComponentImplement): void {
    // A node without a parent is out of the tree already, so a second call doesn't fire the
    // removal again.
    if (!component.treeNode.parent) return;
    this.tree.remove(component.treeNode);
    component.fireRemoved();
  }

  addGroup(orderIndex?: number): ComponentGroupImplement {
    const node: TreeGroupNode = { id: uuid(), parent: undefined, value: {}, children: [] };
    const group = new ComponentGroupImplement(this.tree, node, this.reporter, orderIndex);
    // Must precede the insert, which reads the rank from `value`: with `{}` still there, an index
    // of 1 would count as Infinity and the group would land last.
    node.value = group;
    this.tree.insert(this.treeNode, node);
    return group;
  }

  /** After order indexes of its members have changed. */
  sort(): void {
    this.tree.sort(this.treeNode);
    this.reporter.sortGroup(this);
  }
}

export class ComponentGroupImplement extends GroupImplement {}
