import { posix } from 'node:path';
import { relationsPartOf } from '../office-file';
import { innerRelations } from '../safe-copy';
import { fragment, Tag } from '../xml';
import { background, shapeTree } from './blank';
import { LONGEST_SIDE, type Deck } from './deck';
import type { BareFrame } from './sheet';

const RELATION_TYPES = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const SLIDE_TYPE = 'application/vnd.openxmlformats-officedocument.presentationml.slide+xml';

/** EMU. Lines and letters at a frame's edge stay on the page. */
export const MARGIN = 91_440;

export interface PlacedFrame extends BareFrame {
  /** The slide, layout or master that holds it. */
  part: string;
  /** Gives it its colours and fonts. */
  layout: string | undefined;
}

const relation = (id: string, type: string, from: string, to: string) =>
  new Tag('Relationship', {
    Id: id,
    Type: `${RELATION_TYPES}/${type}`,
    Target: posix.relative(posix.dirname(from), to),
  });

const isOfType = (pattern: RegExp) => (tag: Tag) => pattern.test(posix.basename(tag.attributes.Type ?? ''));

/** The frame alone in the corner of a slide without a background. */
function slideOf({ frame, width, height, colourMap }: PlacedFrame): string {
  const alone = frame.clone();
  alone.remove(({ name }) => name === 'p:ph' || name === 'a:hlinkClick');
  const place = alone.child('p:xfrm')!;
  place.attributes = {};
  place.children = [
    new Tag('a:off', { x: `${MARGIN}`, y: `${MARGIN}` }),
    new Tag('a:ext', { cx: `${Math.round(width)}`, cy: `${Math.round(height)}` }),
  ];
  const slide = fragment(
    `<p:sld showMasterSp="0"><p:cSld>${background('<a:noFill/>')}${shapeTree()}</p:cSld></p:sld>`,
  );
  slide.child('p:cSld', 'p:spTree')!.children.push(alone);
  if (colourMap) slide.children.push(colourMap);
  return slide.toDocument();
}

/** Layouts and masters without their own shapes, which the office program would draw in spite of being told not to. */
function bareDesigns({ file }: Deck, frames: PlacedFrame[]): [string, string][] {
  const parts = new Set(frames.flatMap(({ layout }) => [layout, file.related(layout, 'slideMaster')]));
  return [...parts].flatMap((part): [string, string][] => {
    const root = file.xml(part);
    const content = root?.child('p:cSld');
    if (!part || !root || !content) return [];
    content.children = [fragment(background('<a:noFill/>')), fragment(shapeTree())];
    return [[part, root.toDocument()]];
  });
}

function presentationOf(deck: Deck, frames: PlacedFrame[]): string {
  const presentation = deck.presentation.clone();
  presentation.remove(({ name }) => /^p:(custShowLst|sldSz)$/.test(name));
  const list = presentation.child('p:sldIdLst')!;
  list.children = frames.map((_, i) => new Tag('p:sldId', { id: `${256 + i}`, 'r:id': `frame${i}` }));
  const side = (name: 'width' | 'height') =>
    `${Math.round(Math.min(LONGEST_SIDE, Math.max(deck[name], ...frames.map((frame) => frame[name] + 2 * MARGIN))))}`;
  const size = new Tag('p:sldSz', { cx: side('width'), cy: side('height') });
  presentation.children.splice(presentation.children.indexOf(list) + 1, 0, size);
  return presentation.toDocument();
}

/** The parts that turn a copy of the deck into one with a slide for each frame, and no other. */
export function frameDeckParts(deck: Deck, frames: PlacedFrame[]): Map<string, string> {
  const { file, main } = deck;
  const parts = new Map([[main, presentationOf(deck, frames)], ...bareDesigns(deck, frames)]);
  const types = file.xml('[Content_Types].xml') ?? new Tag('Types');
  const slides = innerRelations(file, relationsPartOf(main))!;
  slides.remove(isOfType(/^slide$/));
  frames.forEach((frame, i) => {
    // Beside its owner, so that the owner's relations hold for it too.
    const name = posix.join(posix.dirname(frame.part), `frame-${i}.xml`);
    const relations = innerRelations(file, relationsPartOf(frame.part)) ?? new Tag('Relationships');
    relations.remove(isOfType(/^(slide|slideLayout|slideMaster|notesSlide|comments|vmlDrawing|theme)$/));
    if (frame.layout) relations.children.push(relation('frameLayout', 'slideLayout', name, frame.layout));
    parts.set(name, slideOf(frame)).set(relationsPartOf(name), relations.toString());
    slides.children.push(relation(`frame${i}`, 'slide', main, name));
    types.children.push(new Tag('Override', { PartName: `/${name}`, ContentType: SLIDE_TYPE }));
  });
  return parts.set(relationsPartOf(main), slides.toString()).set('[Content_Types].xml', types.toString());
}
