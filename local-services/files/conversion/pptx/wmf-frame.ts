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
export function withFrame(metafile: Buffer, longerSide: number): Buffer {
  const isPlain = /^0[12]000900/.test(metafile.toString('hex', 0, 4));
  const [width, height] = isPlain ? drawingSize(metafile) : [];
  if (!width || !height) return metafile;
  const unitsPerInch = Math.ceil(96 * Math.max(1, Math.max(width, height) / longerSide));
  const words = [0xcdd7, 0x9ac6, 0, 0, 0, width, height, unitsPerInch, 0, 0];
  const header = Buffer.alloc(2 * words.length + 2);
  [...words, words.reduce((check, word) => check ^ word)].forEach((word, i) =>
    header.writeUInt16LE(word, 2 * i),
  );
  return Buffer.concat([header, metafile]);
}
