import { oncePerNode, TagOrExpr, type XMLNode } from '../xml';
import { Cascade } from './cascade';
import { partsOf } from './slide-parts';

/** The first child of every shape, picture, frame and group: its id, its name, its placeholder. */
export const NON_VISUAL = new TagOrExpr(
  'p:nvSpPr',
  'p:nvCxnSpPr',
  'p:nvPicPr',
  'p:nvGraphicFramePr',
  'p:nvGrpSpPr',
);

interface Placeholder {
  shape: XMLNode;
  type: string;
  index: string;
}

export function placeholderOf(shape: XMLNode): Placeholder | undefined {
  const attr = shape.childElementOptional(NON_VISUAL, 'p:nvPr', 'p:ph')?.attr;
  return attr && { shape, type: attr.getString('type', 'obj'), index: attr.getString('idx', '0') };
}

const MARGINALS = ['dt', 'ftr', 'sldNum', 'hdr'];

/** A master has one title, one body and the marginals; every placeholder descends from one of them. */
function familyOf(type: string): string {
  if (type === 'title' || type === 'ctrTitle') return 'title';
  return MARGINALS.includes(type) ? type : 'body';
}

/** The placeholders of a layout or a master. */
export class PlaceholderIndex {
  private readonly all: Placeholder[];

  constructor(
    shapeTree: XMLNode | undefined,
    private readonly textStyles?: XMLNode,
  ) {
    this.all = (shapeTree?.elements ?? []).flatMap((shape) => placeholderOf(shape) ?? []);
  }

  /** What a slide's placeholder refers to. Programs differ in which of number and type they keep right. */
  match({ type, index }: Placeholder): Placeholder | undefined {
    const family = this.all.filter((other) => familyOf(other.type) === familyOf(type));
    return (
      family.find((other) => other.index === index) ??
      family.find((other) => other.type === type) ??
      (familyOf(type) === 'title' ? family[0] : undefined)
    );
  }

  ancestorOf({ type }: Placeholder): Placeholder | undefined {
    return this.all.find((other) => familyOf(other.type) === familyOf(type));
  }

  /** The master's list style for a type of placeholder; without a type, the one for other text. */
  textStyle(type?: string): XMLNode | undefined {
    const family = type && familyOf(type);
    const name = family === 'title' || family === 'body' ? family : 'other';
    return this.textStyles?.childElementOptional(`p:${name}Style`);
  }
}

export const createLayoutIndex = (shapeTree: XMLNode | undefined, textStyles?: XMLNode): PlaceholderIndex =>
  new PlaceholderIndex(shapeTree, textStyles);

/** A shape, then the placeholders of layout and master that it inherits from. */
export const lineageOf = oncePerNode((shape): Cascade => {
  const own = placeholderOf(shape);
  const { kind } = shape.runtime;
  if (!own || kind === 'master') return new Cascade([shape]);
  const { layoutIndex, masterIndex } = partsOf(shape);
  const inLayout = kind === 'slide' ? layoutIndex.match(own) : undefined;
  return new Cascade([shape, inLayout?.shape, masterIndex.ancestorOf(inLayout ?? own)?.shape]);
});
