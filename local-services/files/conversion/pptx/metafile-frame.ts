const HEADER_BYTES = 18;
const SET_WINDOW_EXTENT = 0x20c;
/** By its lower byte, a record that draws nothing: modes, colours, the window, comments, pens and fonts. */
const setsUp = (kind: number) =>
  kind <= 0x0c || kind >= 0xf0 || [0x1e, 0x26, 0x2d, 0x2e, 0x34, 0x35].includes(kind);

/** The size that holds when the drawing begins. An embedded object sets its container's first, then its own. */
function drawingSize(wmf: Buffer): number[] {
  let size: number[] = [];
  for (let at = HEADER_BYTES; at + 10 <= wmf.length; at += 2 * Math.max(3, wmf.readUInt32LE(at))) {
    const kind = wmf.readUInt16LE(at + 4);
    if (!setsUp(kind & 0xff)) break;
    if (kind === SET_WINDOW_EXTENT) size = [wmf.readInt16LE(at + 8), wmf.readInt16LE(at + 6)].map(Math.abs);
  }
  return size;
}

/**
 * A plain WMF doesn't say how large it is, and the library takes the first size that it meets: a bitmap
 * then gets black margins. This puts the header in front that says it.
 */
function withHeader(metafile: Buffer, longerSide: number): Buffer {
  const [width, height] = drawingSize(metafile);
  if (!width || !height) return metafile;
  const unitsPerInch = Math.ceil(96 * Math.max(1, Math.max(width, height) / longerSide));
  const words = [0xcdd7, 0x9ac6, 0, 0, 0, width, height, unitsPerInch, 0, 0];
  const header = Buffer.alloc(2 * words.length + 2);
  [...words, words.reduce((check, word) => check ^ word)].forEach((word, i) =>
    header.writeUInt16LE(word, 2 * i),
  );
  return Buffer.concat([header, metafile]);
}

/** Where an EMF says how far its ink goes, which part the picture is, and how large its device was. */
const EMF = { ink: 8, frame: 24, dots: 72, millimetres: 80 };
const EMF_HEADER_BYTES = 88;

/** The library would show the ink alone: a chart loses its margins, and is stretched. */
function withMargins(emf: Buffer): Buffer {
  const framed = Buffer.from(emf);
  const numbers = (at: number) => [0, 4, 8, 12].map((field) => emf.readInt32LE(at + field));
  const [frame, dots, millimetres] = [EMF.frame, EMF.dots, EMF.millimetres].map(numbers);
  const sides = frame!.map((side, i) => Math.round((side * dots![i % 2]!) / millimetres![i % 2]! / 100));
  const [left, top, right, bottom] = sides as [number, number, number, number];
  const isSound = sides.every((side) => Math.abs(side) < 2 ** 31) && right > left && bottom > top;
  if (isSound) sides.forEach((side, i) => framed.writeInt32LE(side, EMF.ink + 4 * i));
  return framed;
}

/** The same drawing, which says how large it is where the library looks for it. */
export function withFrame(metafile: Buffer, longerSide: number): Buffer {
  const start = metafile.toString('hex', 0, 4);
  if (/^0[12]000900/.test(start)) return withHeader(metafile, longerSide);
  return start === '01000000' && metafile.length > EMF_HEADER_BYTES ? withMargins(metafile) : metafile;
}
