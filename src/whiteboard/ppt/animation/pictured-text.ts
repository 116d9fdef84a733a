import type { XMLNode } from '../xml';

/**
 * Text with an equation reaches us as one picture. To build it by paragraph all the same, the picture
 * is cut into bands at the blank rows between its lines.
 */
export interface PicturedText {
  resourceId: string;
  /** The indexes of the paragraphs that aren't blank. */
  paragraphs: number[];
}

/** From top to bottom, as shares of the picture's height. */
export type Band = readonly [top: number, bottom: number];

/** Pixels. Rows must stay apart; columns needn't. */
const SAMPLE_WIDTH = 256;
const MOST_ROWS = 2048;
/** Columns at each side that may hold the box's outline. */
const RIM = 2;
/** Of 255: what is fainter is no ink. */
const INK = 24;
/** A line that reaches this far was probably wrapped, so the gap below it counts for less. */
const FULL_LINE = 0.92;
const WRAPPED_WEIGHT = 0.6;

const hasInk = (node: XMLNode): boolean => {
  const queue = [node];
  for (const { name, text, elements } of queue) {
    if (name.endsWith(':t') && text.trim()) return true;
    queue.push(...elements);
  }
  return false;
};

/** `body` is the text that `picture`, the deck's fallback for it, shows. */
export function picturedTextOf(body: XMLNode, picture: XMLNode): PicturedText | undefined {
  const blip = picture.childElementOptional('p:spPr', 'a:blipFill', 'a:blip');
  const resourceId = blip?.attr.getStringOptional('r:embed');
  const paragraphs = body.elementsWithName('a:p').flatMap((p, index) => (hasInk(p) ? index : []));
  return resourceId && paragraphs.length > 0 ? { resourceId, paragraphs } : undefined;
}

export const evenBands = (count: number): Band[] =>
  Array.from({ length: count }, (_, index) => [index / count, (index + 1) / count]);

export async function measureBands(url: string, count: number, signal: AbortSignal): Promise<Band[]> {
  const picture = await createImageBitmap(await (await fetch(url, { signal })).blob());
  const height = Math.min(picture.height, MOST_ROWS);
  const context = new OffscreenCanvas(SAMPLE_WIDTH, height).getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, SAMPLE_WIDTH, height);
  picture.close();
  const { data } = context.getImageData(0, 0, SAMPLE_WIDTH, height);
  const rows = Array.from({ length: height }, (_, y) =>
    reachOf(data.subarray((y * SAMPLE_WIDTH + RIM) * 4, ((y + 1) * SAMPLE_WIDTH - RIM) * 4)),
  );
  return bandsOf(rows, count);
}

/** How far a row's ink goes to the right, from 0 to 1. Ink is what differs from the row's last pixel. */
function reachOf(row: Uint8ClampedArray): number {
  const ground = row.subarray(-4);
  const last = row.findLastIndex((value, at) => Math.abs(value - ground[at % 4]!) > INK);
  return (last + 1) / row.length;
}

/** Cuts at the widest gaps. `rows` holds the reach of each row's ink. */
export function bandsOf(rows: number[], count: number): Band[] {
  const gaps: { at: number; weight: number }[] = [];
  let [blank, reach] = [0, 0];
  for (const [y, row] of rows.entries()) {
    if (row && blank && reach) {
      const weight = blank * (reach > FULL_LINE ? WRAPPED_WEIGHT : 1);
      gaps.push({ at: (y - blank / 2) / rows.length, weight });
      reach = 0;
    }
    blank = row ? 0 : blank + 1;
    reach = Math.max(reach, row);
  }
  if (gaps.length < count - 1) return evenBands(count);
  const widest = gaps.sort((a, b) => b.weight - a.weight).slice(0, count - 1);
  const cuts = widest.map(({ at }) => at).sort((a, b) => a - b);
  return [0, ...cuts].map((top, index) => [top, cuts[index] ?? 1]);
}
