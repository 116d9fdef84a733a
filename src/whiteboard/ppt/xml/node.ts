import type { Pickers } from '../style/pickers';
import { Attributes, ExtraAttributes } from './attributes';
import { parseXML, type RawElement } from './parse';

export type PartKind = 'main' | 'layout' | 'master' | 'theme' | 'slide' | 'slideRef';

/** A step of a path that takes the first child with any of these tags. */
export class TagOrExpr {
  readonly names: readonly string[];

  constructor(...names: string[]) {
    this.names = names;
  }
}

type Step = string | TagOrExpr;

const namesOf = (step: Step) => (typeof step === 'string' ? [step] : step.names);

/** An element of one part of one slide. Children are wrapped when they are first asked for. */
export class XMLNode {
  private children?: XMLNode[];
  private own?: Attributes;
  private extra?: ExtraAttributes;

  constructor(
    private readonly raw: RawElement,
    readonly runtime: XMLNodeRuntime,
    readonly parent?: XMLNode,
  ) {}

  get name(): string {
    return this.raw.name;
  }

  /** The text of an element without children. */
  get text(): string {
    return this.raw.text;
  }

  get elements(): readonly XMLNode[] {
    return (this.children ??= this.raw.children.map((child) => new XMLNode(child, this.runtime, this)));
  }

  get attr(): Attributes {
    return (this.own ??= new Attributes(this.name, this.raw.attributes));
  }

  get extraAttr(): ExtraAttributes {
    return (this.extra ??= new ExtraAttributes(this.name, this.runtime.pickers?.attributesOf(this) ?? {}));
  }

  extraElementWithName(name: string): XMLNode | undefined {
    return this.runtime.pickers?.elementOf(this, name);
  }

  childElementOptional(...path: Step[]): XMLNode | undefined {
    return path.reduce<XMLNode | undefined>((node, step) => node?.child(step), this);
  }

  childElement(...path: Step[]): XMLNode {
    const found = this.childElementOptional(...path);
    if (found) return found;
    throw new Error(`${this.name} has no ${path.map((step) => namesOf(step).join('|')).join('/')}`);
  }

  elementsWithName(name: string): XMLNode[] {
    return this.elements.filter((child) => child.name === name);
  }

  hasChildElementWithName(name: string): boolean {
    return this.child(name) !== undefined;
  }

  private child(step: Step): XMLNode | undefined {
    if (typeof step === 'string') return this.elements.find((child) => child.name === step);
    return this.elements.find((child) => step.names.includes(child.name));
  }
}

/** A parsed part. Paths from here begin with the root's own tag. */
export class XMLDocumentNode extends XMLNode {
  get element(): XMLNode | undefined {
    return this.elements[0];
  }
}

/** Makes the nodes of one kind of part. Without pickers they have no computed attributes. */
export class XMLNodeRuntime {
  constructor(
    readonly kind: PartKind,
    readonly pickers?: Pickers,
  ) {}

  parse(text: string): XMLDocumentNode {
    return this.adopt(parseXML(text));
  }

  /** For a part that was parsed before, for another slide. */
  adopt(root: RawElement | undefined): XMLDocumentNode {
    const children = root ? [root] : [];
    return new XMLDocumentNode({ name: '#document', attributes: {}, children, text: '' }, this);
  }
}

/** Works a value out once for each node, and forgets it with the node. */
export function oncePerNode<Rest extends unknown[], Result>(
  compute: (node: XMLNode, ...rest: Rest) => Result,
): (node: XMLNode, ...rest: Rest) => Result {
  const known = new WeakMap<XMLNode, Result>();
  return (node, ...rest) => {
    if (!known.has(node)) known.set(node, compute(node, ...rest));
    return known.get(node)!;
  };
}
