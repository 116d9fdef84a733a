import type { ProtoTree, ProtoTreeDiff, TreeLeafNode } from './proto-tree';

/** One layer's leaves of a tree, in paint order, with what the layer keeps for each. */
export class ShadowList<Leaf extends TreeLeafNode, Value> {
  private entries: Value[] = [];
  private readonly byLeaf = new Map<TreeLeafNode, Value>();

  constructor(
    private readonly tree: ProtoTree,
    private readonly accepts: (leaf: TreeLeafNode) => leaf is Leaf,
    private readonly initialize: (leaf: Leaf) => Value,
  ) {
    tree.forEachLeaf((leaf) => void this.add(leaf));
  }

  /** The leaves of several lists of one tree, in its order. A leaf that some share has the first one's value. */
  static merge<Leaf extends TreeLeafNode, Value>(
    ...lists: [ShadowList<Leaf, Value>, ...ShadowList<Leaf, Value>[]]
  ): ShadowList<Leaf, Value> {
    const ownerOf = (leaf: TreeLeafNode) => lists.find((list) => list.byLeaf.has(leaf));
    const isListed = (leaf: TreeLeafNode): leaf is Leaf => ownerOf(leaf) !== undefined;
    return new ShadowList(lists[0].tree, isListed, (leaf) => ownerOf(leaf)!.find(leaf)!);
  }

  /** Like a merged list it shares the values of its source, and takes a diff after that has. */
  filter(isWanted: (value: Value) => boolean): ShadowList<Leaf, Value> {
    const isListed = (leaf: TreeLeafNode): leaf is Leaf =>
      this.byLeaf.has(leaf) && isWanted(this.find(leaf)!);
    return new ShadowList(this.tree, isListed, (leaf) => this.find(leaf)!);
  }

  [Symbol.iterator](): Iterator<Value> {
    return this.entries.values();
  }

  /** In paint order. */
  get values(): readonly Value[] {
    return this.entries;
  }

  find(leaf: TreeLeafNode): Value | undefined {
    return this.byLeaf.get(leaf);
  }

  /** Gives the values that came and went, and whether others changed places. */
  appendDiff(diff: ProtoTreeDiff): { added: Value[]; removed: Value[]; isSorted: boolean } {
    const removed = [...diff.removed].flatMap((leaf) => this.remove(leaf));
    if (removed.length) {
      const gone = new Set(removed);
      this.entries = this.entries.filter((value) => !gone.has(value));
    }
    const added = [...diff.added].flatMap((leaf) => this.add(leaf));
    if (diff.isSorted) this.sort();
    return { added, removed, isSorted: diff.isSorted };
  }

  private add(leaf: TreeLeafNode): Value[] {
    if (this.byLeaf.has(leaf) || !this.accepts(leaf)) return [];
    const value = this.initialize(leaf);
    this.byLeaf.set(leaf, value);
    this.entries.push(value);
    return [value];
  }

  private remove(leaf: TreeLeafNode): Value[] {
    const value = this.byLeaf.get(leaf);
    return value !== undefined && this.byLeaf.delete(leaf) ? [value] : [];
  }

  private sort(): void {
    const entries: Value[] = [];
    this.tree.forEachLeaf((leaf) => {
      const value = this.byLeaf.get(leaf);
      if (value !== undefined) entries.push(value);
    });
    this.entries = entries;
  }
}
