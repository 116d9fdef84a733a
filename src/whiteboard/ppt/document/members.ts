import type { XMLNode } from '../xml';

const DRAWN = new Set(['p:sp', 'p:cxnSp', 'p:pic', 'p:graphicFrame', 'p:grpSp']);

export type FrameKind = 'table' | 'chart' | 'diagram' | 'object';

/** By the `uri` of a frame's `a:graphicData`. What isn't here can't be drawn: a 3D model, a slide zoom, an add-in. */
export const FRAME_KINDS = new Map<string, FrameKind>([
  ['http://schemas.openxmlformats.org/drawingml/2006/table', 'table'],
  ['http://schemas.openxmlformats.org/drawingml/2006/chart', 'chart'],
  ['http://schemas.microsoft.com/office/drawing/2014/chartex', 'chart'],
  ['http://schemas.openxmlformats.org/drawingml/2006/diagram', 'diagram'],
  ['http://schemas.openxmlformats.org/presentationml/2006/ole', 'object'],
]);

export const uriOfFrame = (frame: XMLNode): string =>
  frame.childElementOptional('a:graphic', 'a:graphicData')?.attr.getString('uri', '') ?? '';

const kindOfFrame = (frame: XMLNode): FrameKind | undefined => FRAME_KINDS.get(uriOfFrame(frame));

const canDraw = (member: XMLNode) => member.name === 'p:graphicFrame' && kindOfFrame(member) !== undefined;

/**
 * A deck names what newer programs draw, and falls back to what all can. Of the newer things we know frames only.
 * A table with equations falls back to a table with pictures of them, which we would not see in the newer one.
 */
function alternativeOf(content: XMLNode): readonly XMLNode[] {
  const choices = content
    .elementsWithName('mc:Choice')
    .map(membersOf)
    .filter(({ length }) => length);
  const fallback = content.elementsWithName('mc:Fallback').flatMap(membersOf);
  const hasTable = fallback.some((member) => kindOfFrame(member) === 'table');
  const known = hasTable ? undefined : choices.find((members) => members.every(canDraw));
  return known ?? (fallback.length ? fallback : (choices[0] ?? []));
}

/** What a group holds, from back to front. */
export function membersOf(group: XMLNode): XMLNode[] {
  return group.elements
    .flatMap((child) => (child.name === 'mc:AlternateContent' ? alternativeOf(child) : [child]))
    .filter((child) => DRAWN.has(child.name));
}
