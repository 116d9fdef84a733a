/** Where something stands among its neighbours; without a number it comes last. */
interface Ordered {
  readonly orderIndex?: number | undefined;
}

interface NodeOf {
  readonly id: string;
  /** None at the root and after removal. */
  parent: TreeGroupNode | undefined;
}

export class TreeLeafNode<Value extends Ordered = Ordered> implements NodeOf {
  parent: TreeGroupNode | undefined;

  constructor(
    readonly id: string,
    readonly value: Value,
  ) {}

  get firstLeaf(): this {
    return this;
  }
  get lastLeaf(): this {
    return this;
  }
}

export interface TreeGroupNode extends NodeOf {
  value: object;
  readonly children: TreeNode[];
}

export type TreeNode = TreeLeafNode | TreeGroupNode;

export const isTreeGroupNode = (node: TreeNode): node is TreeGroupNode => 'children' in node;
export const isTreeLeafNode = (node: TreeNode): node is TreeLeafNode => !isTreeGroupNode(node);

const rankOf = (node: TreeNode): number => (node.value as Ordered).orderIndex ?? Infinity;

/** Children in paint order; equals keep the order in which they came. */
export const sortComponents = (children: TreeNode[]): TreeNode[] =>
  children.sort((a, b) => {
    const [rankA, rankB] = [rankOf(a), rankOf(b)];
    return rankA === rankB ? 0 : rankA - rankB;
  });

export function visitLeaves(node: TreeNode, visit: (leaf: TreeLeafNode) => void): void {
  if (isTreeLeafNode(node)) visit(node);
  else for (const child of node.children) visitLeaves(child, visit);
}

/** What changed in the tree since a screen last looked. */
export class ProtoTreeDiff {
  readonly added = new Set<TreeLeafNode>();
  readonly removed = new Set<TreeLeafNode>();
  /** Whether more changed than that leaves came last or went. */
  isSorted = false;

  get isEmpty(): boolean {
    return !this.added.size && !this.removed.size && !this.isSorted;
  }

  add(leaf: TreeLeafNode, isLast: boolean): void {
    if (!isLast || this.removed.delete(leaf)) this.isSorted = true;
    this.added.add(leaf);
  }

  remove(leaf: TreeLeafNode): void {
    if (!this.added.delete(leaf)) this.removed.add(leaf);
  }
}

/** The components of a scene in the order in which they are painted. */
export class ProtoTree {
  readonly root: TreeGroupNode = { id: 'root', parent: undefined, value: {}, children: [] };
  private readonly watchers = new Set<{ diff: ProtoTreeDiff; onChange: () => void }>();

  forEachLeaf(visit: (leaf: TreeLeafNode) => void): void {
    visitLeaves(this.root, visit);
  }

  insert(group: TreeGroupNode, node: TreeNode): void {
    node.parent = group;
    const rank = rankOf(node);
    const before = group.children.findLastIndex((child) => rankOf(child) <= rank);
    group.children.splice(before + 1, 0, node);
    const isLast = group === this.root && before + 2 === group.children.length;
    this.note((diff) => visitLeaves(node, (leaf) => diff.add(leaf, isLast)));
  }

  remove(node: TreeNode): void {
    const siblings = node.parent?.children;
    if (!siblings) return;
    siblings.splice(siblings.lastIndexOf(node), 1);
    node.parent = undefined;
    this.note((diff) => visitLeaves(node, (leaf) => diff.remove(leaf)));
  }

  sort(group: TreeGroupNode): void {
    sortComponents(group.children);
    this.note((diff) => (diff.isSorted = true));
  }

  /** `take` gives what changed since its last call. */
  watch(onChange: () => void): { take: () => ProtoTreeDiff; stop: () => void } {
    const watcher = { diff: new ProtoTreeDiff(), onChange };
    this.watchers.add(watcher);
    const take = () => {
      const { diff } = watcher;
      watcher.diff = new ProtoTreeDiff();
      return diff;
    };
    return { take, stop: () => void this.watchers.delete(watcher) };
  }

  private note(change: (diff: ProtoTreeDiff) => void): void {
    for (const { diff, onChange } of this.watchers) {
      change(diff);
      onChange();
    }
  }
}
