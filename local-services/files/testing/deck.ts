/*
 * Builds the bytes of a .pptx in memory, from shapes and animations that the neighbouring helpers
 * write as XML. `makeDeck` gathers all parts in one record from whole file name to content: first
 * the presentation, master, layout and theme, then each slide with its relations and notes, then
 * the media, and last the caller's own parts. `zipOf` packs that record. The parts find one
 * another by relation ids, so an id written into some XML must also stand in the relations file of
 * the same part; `usedBy` sees to that for media and jumps.
 */
import { strToU8, zipSync } from 'fflate';
import { background, BLANK_THEME, COLOUR_MAP, shapeTree, solid } from '../conversion/pptx/blank';
import { emu, escapeXml, paragraphs, shape, table, text } from './shapes';
import { clickStep, timing, trigger } from './timing';

export { film, frame, picture, shape, sound, table, text } from './shapes';
export { clickStep, trigger } from './timing';

// Small real decks for tests. Nothing here needs Node.

const OPEN_XML = 'http://schemas.openxmlformats.org';
const RELATIONS = `${OPEN_XML}/officeDocument/2006/relationships`;
/**
 * Goes into the root of each file made by `xmlFile`, so the XML of shapes can use these prefixes
 * without declaring them.
 */
const NAMESPACES = `xmlns:a="${OPEN_XML}/drawingml/2006/main" xmlns:r="${RELATIONS}" xmlns:p="${OPEN_XML}/presentationml/2006/main"`;

/** A target that begins with a scheme is outside the file. */
export type Relation = [id: string, type: string, target: string];

export interface SlideSource {
  shapes?: string | string[];
  /** From `clickStep`. */
  steps?: string[];
  /** From `trigger`. */
  triggers?: string[];
  /** A whole `p:timing`, in place of both. */
  timing?: string;
  /** A colour. */
  background?: string;
  /**
   * An empty text makes no notes page.
   */
  notes?: string | string[];
  hidden?: boolean;
  /**
   * For what `usedBy` can't find, such as a chart. The ids "layout" and "notes" are taken, and an
   * id must not come twice in one slide.
   */
  relations?: Relation[];
  /** The slide's file as it stands, in place of all the above. */
  raw?: string;
}

export interface DeckOptions {
  /** CSS pixels; 960 by 540. */
  size?: [width: number, height: number];
  /** Pictures, sounds and films by names like "cat.png". The name is the id by which any part may use it. */
  media?: Record<string, Uint8Array>;
  /**
   * These may name media just as a slide's shapes do; the layout and the master each get their own
   * relations for it.
   */
  layoutShapes?: string;
  masterShapes?: string;
  /** More files, or others in place of ours, by their whole names; null leaves one out. */
  parts?: Record<string, string | Uint8Array | null>;
}

/** Gives the root the prefixes a, p and r. */
export const xmlFile = (xml: string) =>
  `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n${xml.replace(/^<[\w:]+/, `$& ${NAMESPACES}`)}`;

export function relationsFile(relations: Relation[]): string {
  const lines = relations.map(([id, type, target]) => {
    const mode = /^[a-z]+:/.test(target) ? ' TargetMode="External"' : '';
    return `<Relationship Id="${id}" Type="${RELATIONS}/${type}" Target="${escapeXml(target)}"${mode}/>`;
  });
  return `<Relationships xmlns="${OPEN_XML}/package/2006/relationships">${lines.join('')}</Relationships>`;
}

export function zipOf(parts: Record<string, string | Uint8Array | null>): Uint8Array {
  // Null drops the part altogether; an empty text would still leave an empty file in the archive.
  const files = Object.entries(parts).flatMap(([name, content]) =>
    content === null ? [] : [[name, typeof content === 'string' ? strToU8(content) : content] as const],
  );
  // Level 1 trades size for speed.
  return zipSync(Object.fromEntries(files), { level: 1 });
}

/** `types` gives parts their type, without the beginning that all have in common. */
export function contentTypes(types: [part: string, type: string][]): string {
  // A part that isn't listed falls back to the default of its extension, here plain XML or
  // relations. PowerPoint's own parts need the override to be known for what they are.
  const overrides = types.map(
    ([part, type]) =>
      `<Override PartName="/${part}" ContentType="application/vnd.openxmlformats-officedocument.${type}+xml"/>`,
  );
  return `<Types xmlns="${OPEN_XML}/package/2006/content-types"><Default Extension="xml" ContentType="application/xml"/>
    <Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>${overrides.join('')}</Types>`;
}

/**
 * The relation's type follows from the extension alone, and whatever isn't mp3, wav or mp4 counts
 * as an image.
 */
const typeOfMedia = (name: string) =>
  /\.(mp3|wav)$/.test(name) ? 'audio' : name.endsWith('.mp4') ? 'video' : 'image';

/** The jumps and the media that this XML names. */
function usedBy(xml: string, media: DeckOptions['media'] = {}): Relation[] {
  // The set keeps a picture that is used twice from getting two relations with one id. An empty
  // `r:id=""`, as `pic` writes for media, doesn't match, because the pattern wants at least one
  // character.
  const ids = new Set([...xml.matchAll(/ r:\w+="([^"]+)"/g)].map(([, id]) => id!));
  return [...ids].flatMap((id): Relation[] => {
    // "jump3" becomes a relation to "slide3.xml", which lies in the same folder as the slide that
    // jumps.
    if (/^jump\d+$/.test(id)) return [[id, 'slide', `slide${id.slice('jump'.length)}.xml`]];
    // With "cat.png" among the media, `r:embed="cat.png"` gives an image relation to
    // "../media/cat.png". Other ids are passed over, so they have to come from `relations`.
    return id in media ? [[id, typeOfMedia(id), `../media/${id}`]] : [];
  });
}

function slideXml(slide: SlideSource): string {
  const ground = slide.background ? background(solid(slide.background)) : '';
  // A single text and a list both end up as one flat list.
  const shapes = shapeTree([slide.shapes ?? []].flat().join(''));
  // The order is fixed by the format: background before shapes, and the timing after the colour
  // map. A given `timing` wins even when it is empty, so "" makes a slide without animations.
  return xmlFile(`<p:sld${slide.hidden ? ' show="0"' : ''}><p:cSld>${ground}${shapes}</p:cSld>
    <p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>${slide.timing ?? timing(slide.steps ?? [], slide.triggers ?? [])}</p:sld>`);
}

/** `content` is paragraphs as XML. */
export const notesXml = (content: string) =>
  xmlFile(
    `<p:notes><p:cSld>${shapeTree(`<p:sp><p:nvSpPr><p:cNvPr id="2" name="Notes"/><p:cNvSpPr/>
    <p:nvPr><p:ph type="body" idx="1"/></p:nvPr></p:nvSpPr><p:spPr/><p:txBody><a:bodyPr/>${content}</p:txBody></p:sp>`)}</p:cSld></p:notes>`,
  );

function slideParts(slide: SlideSource, number: number, { media }: DeckOptions): Record<string, string> {
  // `raw` takes the place of the slide's XML only: it is still searched for media and jumps, and
  // notes and relations are still added.
  const xml = slide.raw ?? slideXml(slide);
  const notes = `notesSlides/notesSlide${number}.xml`;
  // The paths are relative to ppt/slides, where the slide lies, hence the "../".
  const relations: Relation[] = [['layout', 'slideLayout', '../slideLayouts/slideLayout1.xml']];
  if (slide.notes) relations.push(['notes', 'notesSlide', `../${notes}`]);
  relations.push(...usedBy(xml, media), ...(slide.relations ?? []));
  return {
    [`ppt/slides/slide${number}.xml`]: xml,
    [`ppt/slides/_rels/slide${number}.xml.rels`]: relationsFile(relations),
    ...(slide.notes && { [`ppt/${notes}`]: notesXml(paragraphs(slide.notes, 12)) }),
  };
}

function designParts({ layoutShapes = '', masterShapes = '', media }: DeckOptions): Record<string, string> {
  // The colour is named through the theme, so the master's colour map decides what "bg1" is.
  const ground = background('<a:solidFill><a:schemeClr val="bg1"/></a:solidFill>');
  // Layout and master point at each other, as the format demands: the layout by its relation
  // "master", the master by its relation "layout", which its list of layouts names too.
  return {
    'ppt/slideLayouts/slideLayout1.xml': xmlFile(
      `<p:sldLayout><p:cSld>${shapeTree(layoutShapes)}</p:cSld></p:sldLayout>`,
    ),
    'ppt/slideLayouts/_rels/slideLayout1.xml.rels': relationsFile([
      ['master', 'slideMaster', '../slideMasters/slideMaster1.xml'],
      ...usedBy(layoutShapes, media),
    ]),
    'ppt/slideMasters/slideMaster1.xml':
      xmlFile(`<p:sldMaster><p:cSld>${ground}${shapeTree(masterShapes)}</p:cSld>${COLOUR_MAP}
      <p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="layout"/></p:sldLayoutIdLst>
      <p:txStyles><p:titleStyle/><p:bodyStyle/><p:otherStyle/></p:txStyles></p:sldMaster>`),
    'ppt/slideMasters/_rels/slideMaster1.xml.rels': relationsFile([
      ['layout', 'slideLayout', '../slideLayouts/slideLayout1.xml'],
      ['theme', 'theme', '../theme/theme1.xml'],
      ...usedBy(masterShapes, media),
    ]),
    'ppt/theme/theme1.xml': xmlFile(BLANK_THEME),
  };
}

function presentationParts(count: number, { size: [width, height] = [960, 540] }: DeckOptions) {
  // Slides count from 1, in file names, relation ids and jumps alike: three slides give 1, 2, 3.
  const numbers = Array.from({ length: count }, (_, index) => index + 1);
  // Slide ids start at 255 + 1 = 256, the lowest that the format allows. The ids of master and
  // layout come from a separate high range and must differ from each other. The default size of
  // 960 by 540 is written as 9144000 by 5143500.
  return {
    '[Content_Types].xml': contentTypes([
      ['ppt/presentation.xml', 'presentationml.presentation.main'],
      ['ppt/slideMasters/slideMaster1.xml', 'presentationml.slideMaster'],
      ['ppt/slideLayouts/slideLayout1.xml', 'presentationml.slideLayout'],
      ['ppt/theme/theme1.xml', 'theme'],
      ...numbers.map((n): [string, string] => [`ppt/slides/slide${n}.xml`, 'presentationml.slide']),
    ]),
    '_rels/.rels': relationsFile([['main', 'officeDocument', 'ppt/presentation.xml']]),
    'ppt/presentation.xml': xmlFile(`<p:presentation>
      <p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="master"/></p:sldMasterIdLst>
      <p:sldIdLst>${numbers.map((n) => `<p:sldId id="${255 + n}" r:id="slide${n}"/>`).join('')}</p:sldIdLst>
      <p:sldSz cx="${emu(width)}" cy="${emu(height)}"/><p:notesSz cx="6858000" cy="9144000"/><p:defaultTextStyle/></p:presentation>`),
    'ppt/_rels/presentation.xml.rels': relationsFile([
      ['master', 'slideMaster', 'slideMasters/slideMaster1.xml'],
      ...numbers.map((n): Relation => [`slide${n}`, 'slide', `slides/slide${n}.xml`]),
    ]),
  };
}

/** The bytes of a .pptx. A slide that is a text is its shapes. */
export function makeDeck(slides: (string | SlideSource)[], options: DeckOptions = {}): Uint8Array {
  // Later entries replace earlier ones of the same name, so the order of merging matters from here
  // to the end.
  const parts = { ...presentationParts(slides.length, options), ...designParts(options) };
  slides.forEach((slide, index) =>
    Object.assign(
      parts,
      slideParts(typeof slide === 'string' ? { shapes: slide } : slide, index + 1, options),
    ),
  );
  const media = Object.entries(options.media ?? {}).map(
    ([name, bytes]) => [`ppt/media/${name}`, bytes] as const,
  );
  // The caller's parts come last, so they can replace any file made above, or take it out with
  // null to give a broken deck.
  return zipOf({ ...parts, ...Object.fromEntries(media), ...options.parts });
}

/**
 * `shape` takes this as it stands because it begins with "<". Positions are thousandths of a
 * percent and angles 60000ths of a degree: yellow at 0 %, the accent at 100 %, turned by 90
 * degrees.
 */
const GRADIENT = `<a:gradFill><a:gsLst><a:gs pos="0"><a:srgbClr val="FFFF00"/></a:gs>
  <a:gs pos="100000"><a:schemeClr val="accent1"/></a:gs></a:gsLst><a:lin ang="5400000"/></a:gradFill>`;

/** Two click steps; a table and a jump back; a trigger. */
export const sampleDeck = (): Uint8Array =>
  makeDeck([
    {
      shapes: [
        text(2, [96, 48, 768, 96], 'Two clicks on this slide'),
        shape(3, [96, 240, 240, 120], { preset: 'roundRect', fill: 'FF0000', text: 'first' }),
        shape(4, [480, 240, 240, 120], { preset: 'star5', fill: GRADIENT, text: 'second' }),
      ],
      steps: [clickStep(3), clickStep(4)],
      notes: 'Note of page 1',
    },
    {
      shapes: [
        table(
          2,
          [96, 96, 640, 96],
          [
            ['a', 'b'],
            ['c', 'd'],
          ],
        ),
        shape(3, [96, 288, 240, 96], { fill: '00AA00', text: 'to slide 1', jumpTo: 1 }),
      ],
      notes: 'Note of page 2',
    },
    {
      shapes: [
        shape(2, [96, 96, 240, 96], { preset: 'ellipse', fill: '0066FF', text: 'click me' }),
        shape(3, [96, 288, 240, 96], { fill: 'FFAA00', text: 'shown' }),
      ],
      triggers: [trigger(2, [clickStep(3)])],
      notes: 'Note of page 3',
    },
  ]);
