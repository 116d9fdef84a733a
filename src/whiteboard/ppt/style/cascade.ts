import { Attributes, type TagOrExpr, type XMLNode } from '../xml';

/** Elements of one kind, the nearest first: what one leaves open, the next decides. */
export class Cascade {
  readonly nodes: XMLNode[];

  constructor(nodes: readonly (XMLNode | undefined)[]) {
    this.nodes = nodes.filter((node) => node !== undefined);
  }

  get attr(): Attributes {
    const merged: Record<string, string | undefined> = {};
    for (const node of this.nodes.toReversed()) Object.assign(merged, node.attr.attributes);
    return new Attributes(this.nodes[0]?.name ?? 'element', merged);
  }

  /** The nearest element at this path. */
  child(...path: (string | TagOrExpr)[]): XMLNode | undefined {
    for (const node of this.nodes) {
      const found = node.childElementOptional(...path);
      if (found) return found;
    }
    return undefined;
  }

  /** All elements at this path. */
  down(...path: (string | TagOrExpr)[]): Cascade {
    return new Cascade(this.nodes.map((node) => node.childElementOptional(...path)));
  }
}
