/*
 * Writes single slide objects as XML strings, which `makeDeck` puts into a slide, a layout or a
 * master. Text boxes are built on `shape`, tables and charts on `frame`, and pictures, sounds and
 * films on `pic`. Ids are the caller's to choose: they must be unique within a slide, since
 * animations refer to shapes by them. Links to media and other slides are written as relation ids
 * only, and the deck adds the relations that belong to them.
 */
import { solid } from '../conversion/pptx/blank';

// What stands on a test's slide, as XML. Places are CSS pixels of a slide of 960 by 540; colours are "FF0000".

export type Box = [x: number, y: number, width: number, height: number];

/**
 * An inch is 914400 units and 96 CSS pixels, and 914400 / 96 = 9525.
 */
const EMU_PER_PIXEL = 9525;
/**
 * Charts have to declare this prefix themselves, as `xmlFile` gives a root only a, p and r.
 */
const CHARTS = 'xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart"';

/**
 * The format takes whole units only, and a table's width shared among its columns may not come out
 * even.
 */
export const emu = (pixels: number) => Math.round(pixels * EMU_PER_PIXEL);

/**
 * The ampersand goes first; otherwise the "&" of a fresh "&lt;" would be escaped again.
 */
export const escapeXml = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('"', '&quot;');

/**
 * A graphic frame has its place in `p:xfrm`, the other objects in `a:xfrm`.
 */
const place = ([x, y, width, height]: Box, tag = 'a:xfrm') =>
  `<${tag}><a:off x="${emu(x)}" y="${emu(y)}"/><a:ext cx="${emu(width)}" cy="${emu(height)}"/></${tag}>`;

const outline = (preset: string) => `<a:prstGeom prst="${preset}"><a:avLst/></a:prstGeom>`;

/** One for each line. */
export const paragraphs = (lines: string | string[], points = 24) =>
  [lines]
    .flat()
    .map(
      (line) =>
        `<a:p><a:r><a:rPr lang="en-US" sz="${points * 100}"/><a:t>${escapeXml(line)}</a:t></a:r></a:p>`,
    )
    .join('');

export interface ShapeOptions {
  preset?: string;
  /** A colour, or a fill's XML. */
  fill?: string;
  text?: string | string[];
  points?: number;
  /** A click leads to this slide, counted from 1 with the hidden ones. */
  jumpTo?: number;
}

export function shape(id: number, box: Box, options: ShapeOptions = {}): string {
  const { preset = 'rect', fill = '4F81BD', text, points, jumpTo } = options;
  // The id "jump2" is what `usedBy` in the deck recognises and turns into a relation to slide 2.
  const link = jumpTo ? `<a:hlinkClick r:id="jump${jumpTo}" action="ppaction://hlinksldjump"/>` : '';
  // Without a text there is no text body at all, while an empty text still gives one empty
  // paragraph. Undefined `points` fall back to the 24 of `paragraphs`.
  const body =
    text === undefined ? '' : `<p:txBody><a:bodyPr/><a:lstStyle/>${paragraphs(text, points)}</p:txBody>`;
  // Anything that begins with "<" is taken as a fill's XML, the rest as a colour.
  return `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="Shape ${id}">${link}</p:cNvPr><p:cNvSpPr/><p:nvPr/></p:nvSpPr>
    <p:spPr>${place(box)}${outline(preset)}${fill.startsWith('<') ? fill : solid(fill)}</p:spPr>${body}</p:sp>`;
}

export const text = (id: number, box: Box, lines: string | string[], points?: number) =>
  shape(id, box, { fill: '<a:noFill/>', text: lines, points });

/** `kind` is the last word of the content's namespace: "table", "chart", "diagram". */
export const frame = (id: number, box: Box, kind: string, content: string) =>
  `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="${id}" name="Frame ${id}"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>
    ${place(box, 'p:xfrm')}<a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/${kind === 'ole' ? 'presentationml' : 'drawingml'}/2006/${kind}">${content}</a:graphicData></a:graphic></p:graphicFrame>`;

export function table(id: number, box: Box, rows: string[][], styleId?: string): string {
  // The first row sets the number of columns, so all rows should be equally long. Without rows it
  // is 0, and the grid stays empty.
  const columns = rows[0]?.length ?? 0;
  const style = styleId ? `<a:tableStyleId>${styleId}</a:tableStyleId>` : '';
  const cell = (words: string) =>
    `<a:tc><a:txBody><a:bodyPr/><a:lstStyle/>${paragraphs(words, 18)}</a:txBody><a:tcPr/></a:tc>`;
  // Columns share the box evenly, as the rows do below: a box of 640 by 96 with two of each has
  // cells of 320 by 48.
  const grid = `<a:gridCol w="${emu(box[2] / columns)}"/>`.repeat(columns);
  const body = rows.map((row) => `<a:tr h="${emu(box[3] / rows.length)}">${row.map(cell).join('')}</a:tr>`);
  const content = `<a:tblPr firstRow="1" bandRow="1">${style}</a:tblPr><a:tblGrid>${grid}</a:tblGrid>${body.join('')}`;
  return frame(id, box, 'table', `<a:tbl>${content}</a:tbl>`);
}

/**
 * `media` marks the picture as a player: only then does it get the click action. Without a poster
 * the blip names no image, so no relation is needed for one.
 */
const pic = (id: number, box: Box, image: string | undefined, media = '') =>
  `<p:pic><p:nvPicPr><p:cNvPr id="${id}" name="Picture ${id}">${media && '<a:hlinkClick r:id="" action="ppaction://media"/>'}</p:cNvPr><p:cNvPicPr/><p:nvPr>${media}</p:nvPr></p:nvPicPr>
    <p:blipFill><a:blip${image ? ` r:embed="${image}"` : ''}/><a:stretch><a:fillRect/></a:stretch></p:blipFill>
    <p:spPr>${place(box)}${outline('rect')}</p:spPr></p:pic>`;

/** `file` and `poster` are names among the deck's `media`. */
export const picture = (id: number, box: Box, file: string) => pic(id, box, file);

/**
 * `file` is both the name among the deck's media and the relation id; its extension makes the
 * relation an audio one.
 */
export const sound = (id: number, box: Box, file: string, poster?: string) =>
  pic(id, box, poster, `<a:audioFile r:link="${file}"/>`);

/**
 * Differs from `sound` in the element; the relation's type still comes from the file's extension.
 */
export const film = (id: number, box: Box, file: string, poster?: string) =>
  pic(id, box, poster, `<a:videoFile r:link="${file}"/>`);

/** The slide needs the relation `['chart', 'chart', '../charts/chart.xml']`, and the deck that part: `pieChart`. */
export const chart = (id: number, box: Box) => frame(id, box, 'chart', `<c:chart ${CHARTS} r:id="chart"/>`);

/** One slice in this colour, on no background. */
export const pieChart = (colour: string) =>
  `<c:chartSpace ${CHARTS}><c:chart><c:autoTitleDeleted val="1"/><c:plotArea><c:pieChart><c:varyColors val="0"/>
    <c:ser><c:idx val="0"/><c:order val="0"/><c:dPt><c:idx val="0"/><c:spPr>${solid(colour)}</c:spPr></c:dPt>
    <c:val><c:numRef><c:f>A1</c:f><c:numCache><c:ptCount val="1"/><c:pt idx="0"><c:v>1</c:v></c:pt></c:numCache></c:numRef></c:val>
    </c:ser></c:pieChart><c:spPr><a:noFill/></c:spPr></c:plotArea></c:chart><c:spPr><a:noFill/></c:spPr></c:chartSpace>`;
