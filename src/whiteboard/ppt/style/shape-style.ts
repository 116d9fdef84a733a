/*
 * Works out how a slide's background, its groups and its shapes look, and returns flat attributes
 * for place, size, turn, fill and border. What a shape does not say itself is sought along the
 * nodes of `lineageOf`, while a background is sought in slide, layout and master.
 * `shapeAttributes` takes id, visibility and fill from `groupAttributes`, then adds the place and
 * the outline.
 */
import { oncePerNode, TagOrExpr, type XMLNode } from '../xml';
import { Cascade } from './cascade';
import { FILL, ImageFill, type Fill } from './fill';
import { readOutline } from './outline';
import { lineageOf, NON_VISUAL, placeholderOf } from './placeholders';
import { partsOf } from './slide-parts';
import { readFill, referredFill } from './theme';

const PROPERTIES = new TagOrExpr('p:spPr', 'p:grpSpPr');
const GEOMETRY = new TagOrExpr('a:prstGeom', 'a:custGeom');

/** The background of the slide, else of its layout, else of the master. */
export const backgroundOf = oncePerNode((cSld): Fill | undefined => {
  const { layout, master } = partsOf(cSld);
  const inherited = [layout, master].map((part) => part.element?.childElementOptional('p:cSld'));
  const background = new Cascade([cSld, ...inherited]).child('p:bg');
  const own = background?.childElementOptional('p:bgPr', FILL);
  return own ? readFill(own) : referredFill(background?.childElementOptional('p:bgRef'));
});

export function backgroundAttributes(cSld: XMLNode) {
  const fill = backgroundOf(cSld);
  // A fill that is no image goes out as the colour, which is `undefined` when no background is
  // found.
  if (!(fill instanceof ImageFill)) return { backgroundColor: fill };
  return { backgroundResId: fill.resId, backgroundImageResourceType: fill.resourceType };
}

function fillOf(shape: XMLNode): Fill | undefined {
  if (shape.attr.getBoolean('useBgFill', false))
    return backgroundOf(partsOf(shape).slide.childElement('p:sld', 'p:cSld'));
  // In each source a fill element outranks the style's reference, yet a shape's own reference
  // outranks its placeholder's fill element. A reference with `idx` 0 looks up entry -1, finds
  // nothing, and lets the next source answer.
  for (const source of lineageOf(shape).nodes) {
    const own = source.childElementOptional(PROPERTIES, FILL);
    const fill = own ? readFill(own) : referredFill(source.childElementOptional('p:style', 'a:fillRef'));
    if (fill) return fill;
  }
  return undefined;
}

export const outlineOf = oncePerNode((shape) => {
  const lineage = lineageOf(shape);
  return readOutline(lineage.down('p:spPr', 'a:ln').nodes, lineage.child('p:style', 'a:lnRef'));
});

export const geometryOf = (shape: XMLNode): XMLNode | undefined => lineageOf(shape).child('p:spPr', GEOMETRY);

export function groupAttributes(group: XMLNode) {
  const identity = group.childElementOptional(NON_VISUAL, 'p:cNvPr')?.attr;
  return {
    spId: identity?.getStringOptional('id'),
    hidden: identity?.getBoolean('hidden', false) ?? false,
    fillColor: fillOf(group),
  };
}

export function shapeAttributes(shape: XMLNode) {
  const places = lineageOf(shape).nodes.map(
    (source) => source.childElementOptional('p:xfrm') ?? source.childElementOptional('p:spPr', 'a:xfrm'),
  );
  // Offset and extent are sought separately, so they may come from different sources.
  const place = new Cascade(places);
  const [offset, extent] = [place.child('a:off')?.attr, place.child('a:ext')?.attr];
  const [width, height] = [extent?.getNumber('cx', 0) ?? 0, extent?.getNumber('cy', 0) ?? 0];
  // Flips and rotation come from one `xfrm` alone, the cascade's first node: if that has no `rot`,
  // a later one's is not picked up.
  const turn = place.nodes[0]?.attr;
  const outline = outlineOf(shape);
  const common = groupAttributes(shape);
  return {
    ...common,
    // A placeholder that its layout has lost is left without a size.
    hidden: common.hidden || (!width && !height && placeholderOf(shape) !== undefined),
    x: offset?.getNumber('x', 0) ?? 0,
    y: offset?.getNumber('y', 0) ?? 0,
    width,
    height,
    flipH: turn?.getBoolean('flipH', false) ?? false,
    flipV: turn?.getBoolean('flipV', false) ?? false,
    rot: turn?.getNumberOptional('rot'),
    borderColor: outline.color,
    borderWidth: outline.width,
    borderType: outline.type,
    borderStrokeDashArray: outline.strokeDashArray,
  };
}
