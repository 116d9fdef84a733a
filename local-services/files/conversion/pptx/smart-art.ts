import type { OfficeFile } from '../office-file';
import { fragment, Tag } from '../xml';

const RECTANGLE = '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>';

const naming = (id: string) =>
  fragment(`<p:nvSpPr><p:cNvPr id="${id}" name=""/><p:cNvSpPr/><p:nvPr/></p:nvSpPr>`);

/** A drawing says where a shape's text stands, which a slide's shape can't: the text gets a shape of its own. */
function textApart(shape: Tag, body: Tag, place: Tag, id: string): Tag {
  const turn = (shape.child('p:spPr', 'a:xfrm')?.number('rot') ?? 0) + (place.number('rot') ?? 0);
  const look = fragment(`<p:spPr>${RECTANGLE}<a:noFill/><a:ln><a:noFill/></a:ln></p:spPr>`);
  look.children.unshift(new Tag('a:xfrm', { rot: String(turn) }, place.children));
  const style = shape.child('p:style');
  return new Tag('p:sp', {}, [naming(id), look, ...(style ? [style.clone()] : []), body]);
}

function shapesOf(tag: Tag, newId: () => string): Tag[] {
  if (tag.name === 'p:grpSp') {
    const names = fragment(
      `<p:nvGrpSpPr><p:cNvPr id="${newId()}" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr>`,
    );
    const inner = tag.children.flatMap((child) => shapesOf(child, newId));
    return [new Tag('p:grpSp', {}, [names, tag.child('p:grpSpPr') ?? new Tag('p:grpSpPr'), ...inner])];
  }
  if (tag.name !== 'p:sp') return [];
  const looks = tag.children.filter(({ name }) => name === 'p:spPr' || name === 'p:style');
  const shape = new Tag('p:sp', {}, [naming(newId()), ...looks]);
  const [body, place] = [tag.child('p:txBody'), tag.child('p:txXfrm')];
  if (!body?.find('a:t')) return [shape];
  if (place) return [shape, textApart(shape, body, place, newId())];
  shape.children.push(body);
  return [shape];
}

/** The fill and outline of the whole diagram are kept with its data, not in the drawing. */
function backdrop(data: Tag, size: Tag, id: string): Tag[] {
  const paints = data.children
    .filter(({ localName }) => localName === 'bg' || localName === 'whole')
    .flatMap(({ children }) => children);
  if (!paints.length) return [];
  const place = new Tag('a:xfrm', {}, [new Tag('a:off', { x: '0', y: '0' }), size.clone()]);
  return [new Tag('p:sp', {}, [naming(id), new Tag('p:spPr', {}, [place, fragment(RECTANGLE), ...paints])])];
}

export interface Diagram {
  /** Takes the frame's place, and has its id, so that animations find it. */
  group: Tag;
  /** The group's shapes, by the part whose relations their pictures name. */
  sources: Record<'drawing' | 'data', { part: string; shapes: Tag[] }>;
}

/** A SmartArt frame as plain shapes; nothing when the deck has stored no drawing of it. */
export function storedDiagram(
  file: OfficeFile,
  owner: string,
  frame: Tag,
  newId: () => string,
): Diagram | undefined {
  const dataId = frame.all().find(({ localName }) => localName === 'relIds')?.attributes['r:dm'];
  const dataPart = file.target(owner, dataId);
  const data = file.xml(dataPart);
  const drawingId = data?.all().find(({ localName }) => localName === 'dataModelExt')?.attributes.relId;
  const part = file.target(owner, drawingId);
  const drawing = file.xml(part);
  const [names, place] = [frame.find('p:cNvPr'), frame.child('p:xfrm')];
  const size = place?.child('a:ext');
  if (!dataPart || !data || !part || !drawing || !names || !place || !size) return undefined;

  for (const tag of drawing.all()) if (!tag.name.startsWith('a:')) tag.name = `p:${tag.localName}`;
  drawing.remove(({ localName }) => localName === 'extLst');
  const shapes = drawing.child('p:spTree')?.children.flatMap((child) => shapesOf(child, newId)) ?? [];
  if (!shapes.length) return undefined;
  const inside = [new Tag('a:chOff', { x: '0', y: '0' }), new Tag('a:chExt', size.attributes)];
  const behind = backdrop(data, size, newId());
  const group = new Tag('p:grpSp', {}, [
    new Tag('p:nvGrpSpPr', {}, [names, new Tag('p:cNvGrpSpPr'), new Tag('p:nvPr')]),
    new Tag('p:grpSpPr', {}, [new Tag('a:xfrm', place.attributes, [...place.children, ...inside])]),
    ...behind,
    ...shapes,
  ]);
  return { group, sources: { drawing: { part, shapes }, data: { part: dataPart, shapes: behind } } };
}
