/*
 * Works out where the shapes and groups of a slide are drawn, along with their outlines, fills and
 * slide jumps. `indexShapes` walks from the shape tree downwards: parsing a group gives an
 * `accumulated` transform, which decides the `box` and inherited fill of its members and, for a
 * nested group, the next transform. A group therefore has to be parsed before what it holds.
 * `rectangle` keeps the unscaled place and `box` the scaled one, both in EMU. Rotation is in
 * 60000ths of a degree in the parameters but in degrees inside a transform.
 */
import { GroupFill, insetsOf, NON_VISUAL, outlineOf, toDeg } from '../style';
import type { BorderStyle, Fill, Insets } from '../style';
import { oncePerNode, type XMLNode } from '../xml';
import { membersOf } from './members';

/** Groups inside groups. No real deck comes near; one that goes deeper would overflow the stack. */
export const DEEPEST_GROUP = 64;

/** EMU. */
export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

/**
 * EMU, because it stands in as the rectangle of the shape tree, which has no place of its own.
 */
export interface SlideSize {
  slideWidth: number;
  slideHeight: number;
}

/** From the space of a group's children to its box. */
export interface GroupTransform {
  /**
   * Added before scaling, so it counts in units of the children's space: a child offset of 100
   * gives -100.
   */
  translateX: number;
  translateY: number;
  scaleX: number;
  scaleY: number;
  /** Degrees. */
  rotate: number;
  /**
   * What a member with a `GroupFill` takes. It is resolved already, so a chain of nested groups
   * hands down the outermost real fill.
   */
  fillColor?: Fill;
}

interface PlacedParams {
  spId?: string;
  /** In the space of the enclosing group's children. */
  rectangle: Rectangle;
  /** As drawn, from the corner of the enclosing group's box. */
  box: Rectangle;
  /** 60000ths of a degree. */
  rotate?: number;
  hidden: boolean;
  flipH: boolean;
  flipV: boolean;
  fillColor?: Fill;
  /** The relationship of a click that jumps to a slide. */
  hyperLinkDestination?: string;
  parentGroupShapeId?: string;
}

export interface ShapeParams extends PlacedParams {
  borderStyle: BorderStyle;
  /** A cropped picture: its whole size and what is cut away, EMU. */
  tailor?: { width: number; height: number; margin: Insets };
}

export interface GroupParams extends PlacedParams {
  /**
   * Partial because a group gets an empty one, where a shape has its outline read.
   */
  borderStyle: Partial<BorderStyle>;
  opacity: number;
  transform: GroupTransform;
  /** With the scale and rotation of the groups around it: what its children are placed by. */
  accumulated: GroupTransform;
}

const IDENTITY: GroupTransform = { translateX: 0, translateY: 0, scaleX: 1, scaleY: 1, rotate: 0 };

/** A child that lies on its side is stretched along the other axis. */
function scaleFor(rotate = 0, { scaleX, scaleY }: GroupTransform): [number, number] {
  // Brings the angle into 0 to 180, negative ones too: 270° becomes 90 and swaps the axes, -30°
  // becomes 150 and doesn't.
  const degrees = ((toDeg(rotate) % 180) + 180) % 180;
  return degrees >= 45 && degrees < 135 ? [scaleY, scaleX] : [scaleX, scaleY];
}

/**
 * Scales about the centre, as rotation turns a shape around it. With a translation of -100 both
 * ways and scales 2 and 1, a 200 by 100 rectangle at (100, 100) has its centre at (200, 50) and
 * becomes 400 by 100 at (0, 0). Turned by 90° it keeps that centre, but the swapped scales make it
 * 200 by 200 at (100, -50).
 */
function placed(rectangle: Rectangle, rotate: number | undefined, parent: GroupTransform): Rectangle {
  const [scaleX, scaleY] = scaleFor(rotate, parent);
  const [width, height] = [rectangle.width * scaleX, rectangle.height * scaleY];
  return {
    x: (rectangle.x + rectangle.width / 2 + parent.translateX) * parent.scaleX - width / 2,
    y: (rectangle.y + rectangle.height / 2 + parent.translateY) * parent.scaleY - height / 2,
    width,
    height,
  };
}

function commonParams(node: XMLNode, parentGroupShapeId: string | undefined, parent: GroupTransform) {
  // A `GroupFill` has no colour of its own and is replaced by the enclosing group's; at the top
  // level that is undefined.
  const fill = node.extraAttr.getColorOptional('fillColor');
  const link = node.childElementOptional(NON_VISUAL, 'p:cNvPr', 'a:hlinkClick')?.attr;
  // Other click actions, such as a web link, leave no destination.
  const jumps = link?.getStringOptional('action') === 'ppaction://hlinksldjump';
  return {
    spId: node.extraAttr.getStringOptional('spId'),
    hidden: node.extraAttr.getBoolean('hidden'),
    fillColor: fill instanceof GroupFill ? parent.fillColor : fill,
    hyperLinkDestination: jumps ? link.getStringOptional('r:id') : undefined,
    parentGroupShapeId,
  };
}

/**
 * The shape's size is what remains after cropping, so the whole is found by dividing by the
 * visible share. A width of 600 with a quarter cut from each side gives 600 / 0.5 = 1200 and
 * margins of 300.
 */
function tailorOf(shape: XMLNode, size: Rectangle): ShapeParams['tailor'] {
  const crop = shape.childElementOptional('p:blipFill', 'a:srcRect');
  if (!crop) return undefined;
  const { left, top, right, bottom } = insetsOf(crop);
  const [width, height] = [size.width / (1 - left - right), size.height / (1 - top - bottom)];
  const margin = { left: width * left, top: height * top, right: width * right, bottom: height * bottom };
  return { width, height, margin };
}

/** Of a `p:sp`, `p:cxnSp`, `p:pic` or `p:graphicFrame`. */
export const parsingShapeXML = oncePerNode(
  (
    shape,
    _slideContext?: SlideSize,
    parentGroupShapeId?: string,
    parent: GroupTransform = IDENTITY,
  ): ShapeParams => {
    const attr = shape.extraAttr;
    const rectangle = {
      x: attr.getNumber('x'),
      y: attr.getNumber('y'),
      width: attr.getNumber('width'),
      height: attr.getNumber('height'),
    };
    const rotate = attr.getNumberOptional('rot');
    return {
      ...commonParams(shape, parentGroupShapeId, parent),
      rectangle,
      box: placed(rectangle, rotate, parent),
      rotate,
      flipH: attr.getBoolean('flipH'),
      flipV: attr.getBoolean('flipV'),
      borderStyle: outlineOf(shape),
      tailor: tailorOf(shape, rectangle),
    };
  },
);

/** Of a `p:grpSp` or a shape tree. The tree is the slide itself, whatever place it claims. */
export const parsingShapeGroupXML = oncePerNode(
  (
    group,
    slideContext?: SlideSize,
    parentGroupShapeId?: string,
    parent: GroupTransform = IDENTITY,
  ): GroupParams => {
    // Without a place, the tree reads offsets of 0 and scales of 1 and takes its size from
    // `slideContext`.
    const place = group.name === 'p:spTree' ? undefined : group.childElementOptional('p:grpSpPr', 'a:xfrm');
    const read = (element: string, name: string) =>
      place?.childElementOptional(element)?.attr.getNumberOptional(name);
    // The drawn size over the size of the children's space: 2000 over 1000 gives 2. A missing size
    // or a children's size of 0 gives 1, so nothing is divided by 0.
    const scale = (name: string) => {
      const [outer, inner] = [read('a:ext', name), read('a:chExt', name)];
      return inner && outer !== undefined ? outer / inner : 1;
    };
    const rectangle = {
      x: read('a:off', 'x') ?? 0,
      y: read('a:off', 'y') ?? 0,
      width: (place ? read('a:ext', 'cx') : slideContext?.slideWidth) ?? 0,
      height: (place ? read('a:ext', 'cy') : slideContext?.slideHeight) ?? 0,
    };
    const common = commonParams(group, parentGroupShapeId, parent);
    const rotate = place?.attr.getNumber('rot', 0) ?? 0;
    // This group's own step only. Subtracting from 0 keeps a missing offset at 0, where a minus
    // sign would make it -0.
    const transform = {
      translateX: 0 - (read('a:chOff', 'x') ?? 0),
      translateY: 0 - (read('a:chOff', 'y') ?? 0),
      scaleX: scale('cx'),
      scaleY: scale('cy'),
      rotate: toDeg(rotate),
      fillColor: common.fillColor,
    };
    // The outer scale is swapped for a group lying on its side before it is multiplied in. Inside
    // scales of 3 and 1, a group turned by 90° with its own scale of 2 both ways accumulates 2 and
    // 6. The translation isn't accumulated, since a box is measured from the corner of its own
    // group's box.
    const [scaleX, scaleY] = scaleFor(rotate, parent);
    return {
      ...common,
      rectangle,
      box: placed(rectangle, rotate, parent),
      rotate,
      flipH: place?.attr.getBoolean('flipH', false) ?? false,
      flipV: place?.attr.getBoolean('flipV', false) ?? false,
      borderStyle: {},
      opacity: 1,
      transform,
      accumulated: {
        ...transform,
        scaleX: transform.scaleX * scaleX,
        scaleY: transform.scaleY * scaleY,
        rotate: transform.rotate + parent.rotate,
      },
    };
  },
);

export type ShapeIndex = ReadonlyMap<number, ShapeParams | GroupParams>;

/**
 * Lists shapes and groups by numeric id, but not the tree itself. For a repeated id the last one
 * visited wins, and a group's members come after the group.
 */
export function indexShapes(shapeTree: XMLNode, size: SlideSize): ShapeIndex {
  const index = new Map<number, ShapeParams | GroupParams>();
  const visit = (group: XMLNode, { spId, accumulated }: GroupParams, depth: number) => {
    for (const member of membersOf(group)) {
      // Both parsers take the same arguments in the same order, which is why `parsingShapeXML`
      // accepts a slide size that it doesn't use.
      const parse = member.name === 'p:grpSp' ? parsingShapeGroupXML : parsingShapeXML;
      const params = parse(member, size, spId, accumulated);
      if (params.spId !== undefined) index.set(Number(params.spId), params);
      // Only groups have `accumulated`. The tree is at depth 1, so a group met at depth 64 is
      // still indexed but its members are not.
      if ('accumulated' in params && depth < DEEPEST_GROUP) visit(member, params, depth + 1);
    }
  };
  visit(shapeTree, parsingShapeGroupXML(shapeTree, size), 1);
  return index;
}
