import { createCanvas, ImageData, loadImage, type SKRSContext2D } from '@napi-rs/canvas';
import { convertMetafile } from 'emf-converter';
import { isSymbolFont, withUnicodeSigns } from '../../../../src/base/symbol-fonts';
import type { FileKind } from '../file-kinds';
import { parseXml } from '../xml';
import { decodeTiff } from './tiff';
import { withFrame } from './metafile-frame';

/** Pixels of a drawing's longer side: it may fill the slide, however small it calls itself. */
const LONGER_SIDE = 1600;
/** One drawing must not use up the time of the whole deck. */
const METAFILE_MS = 20_000;
/** The most that the library enlarges. */
const MOST_SCALE = 4;

/**
 * Formulas are written in the font Symbol, whose sum sign is an "å" in any other. The library offers no
 * way to its texts but the canvas that it draws on. The function that comes back undoes this.
 */
function translateSymbols(): () => void {
  const pens = Object.getPrototypeOf(createCanvas(1, 1).getContext('2d')) as SKRSContext2D;
  const { fillText } = pens;
  pens.fillText = function (this: SKRSContext2D, text, ...place) {
    const [, style, family] = /^(.*px) "?([^",]+)/.exec(this.font) ?? [];
    if (!isSymbolFont(family)) return fillText.call(this, text, ...place);
    this.save();
    this.font = `${style} "Times New Roman", serif`;
    fillText.call(this, withUnicodeSigns(text, family), ...place);
    this.restore();
  };
  return () => void (pens.fillText = fillText);
}

async function fromMetafile(bytes: Buffer): Promise<Buffer> {
  const undo = translateSymbols();
  const image = await convertMetafile(withFrame(bytes, LONGER_SIDE), {
    dpiScale: MOST_SCALE,
    maxWidth: LONGER_SIDE,
    maxHeight: LONGER_SIDE,
    gdiAntialias: true,
    timeoutMs: METAFILE_MS,
  }).finally(undo);
  if (!image) throw new Error('This is no metafile');
  return Buffer.from(image.data);
}

const leadsAway = ([name, value]: [string, string]) =>
  name.endsWith('href') && !/^(#|data:image\/(png|jpeg);)/.test(value);

/** Drawn here, where no script runs, and without anything that it names outside itself. */
async function fromSvg(bytes: Buffer): Promise<Buffer> {
  const root = parseXml(bytes);
  // What a link holds belongs to the drawing.
  for (const link of root.all().filter(({ localName }) => localName === 'a'))
    link.attributes = Object.fromEntries(Object.entries(link.attributes).filter((one) => !leadsAway(one)));
  root.remove(({ attributes }) => Object.entries(attributes).some(leadsAway));
  const own = ['width', 'height'].map((side) => parseFloat(root.attributes[side] ?? '100'));
  const viewBox = (root.attributes.viewBox ??= `0 0 ${own.join(' ')}`);
  const [, , width = 1, height = 1] = viewBox
    .trim()
    .split(/[\s,]+/)
    .map(Number);
  if (![width, height].every((side) => side > 0 && side < Infinity))
    throw new Error('This drawing has no size');
  const pixels = (side: number) => Math.ceil((LONGER_SIDE * side) / Math.max(width, height));
  Object.assign(root.attributes, { width: `${pixels(width)}`, height: `${pixels(height)}` });
  const image = await loadImage(Buffer.from(root.toString()));
  const canvas = createCanvas(image.width, image.height);
  canvas.getContext('2d').drawImage(image, 0, 0);
  return canvas.encode('png');
}

function fromTiff(bytes: Buffer): Promise<Buffer> {
  const { pixels, width, height } = decodeTiff(bytes);
  const canvas = createCanvas(width, height);
  canvas.getContext('2d').putImageData(new ImageData(pixels, width, height), 0, 0);
  return canvas.encode('png');
}

/** A picture that browsers don't show, or that could run a script. Rejects for anything else. */
export async function toPng(kind: FileKind | undefined, read: () => Buffer): Promise<Buffer> {
  if (kind === 'metafile') return fromMetafile(read());
  if (kind === 'svg') return fromSvg(read());
  if (kind === 'tiff') return fromTiff(read());
  throw new Error('This is no picture');
}
