/** Dots per inch, across and down. */
export type Resolution = readonly [x: number, y: number];

const CENTIMETRES_PER_INCH = 2.54;
/** Units as JPEG counts them; Exif is one ahead. Any other says only how wide a dot is for its height. */
const DOTS_PER_INCH_OF = new Map([
  [1, 1],
  [2, CENTIMETRES_PER_INCH],
]);

const PNG = 0x89504e47;
const JPEG = 0xffd8;
const BMP = 0x424d;

const textAt = (view: DataView, at: number, length: number) =>
  String.fromCharCode(...new Uint8Array(view.buffer, view.byteOffset + at, length));

/** Files round what they say in metres. Tiles of broken pixels would show their seams. */
function resolution(x: number, y: number, dotsPerInch = 0): Resolution | undefined {
  const dots = [x, y].map((value) => Math.round(value * dotsPerInch));
  return dots.every((value) => value > 0) ? [dots[0]!, dots[1]!] : undefined;
}

const perMetre = (x: number, y: number) => resolution(x, y, CENTIMETRES_PER_INCH / 100);

function ofPng(view: DataView): Resolution | undefined {
  for (let at = 8; ; at += 12 + view.getUint32(at)) {
    const type = textAt(view, at + 4, 4);
    const inMetres = view.getUint8(at + 16) === 1;
    if (type === 'pHYs')
      return inMetres ? perMetre(view.getUint32(at + 8), view.getUint32(at + 12)) : undefined;
    if (type === 'IDAT') return undefined;
  }
}

/** The file within a photo that says how it was taken. */
function ofExif(view: DataView): Resolution | undefined {
  const little = textAt(view, 0, 2) === 'II';
  const [word, long] = [
    (at: number) => view.getUint16(at, little),
    (at: number) => view.getUint32(at, little),
  ];
  const directory = long(4);
  const entries = Array.from({ length: word(directory) }, (_, i) => directory + 2 + 12 * i);
  const find = (tag: number) => entries.find((at) => word(at) === tag);
  const ratio = (tag: number) => {
    const place = find(tag);
    return place === undefined ? 0 : long(long(place + 8)) / long(long(place + 8) + 4);
  };
  const unit = find(0x128);
  return resolution(
    ratio(0x11a),
    ratio(0x11b),
    DOTS_PER_INCH_OF.get(unit === undefined ? 1 : word(unit + 8) - 1),
  );
}

function ofJpeg(view: DataView): Resolution | undefined {
  const SCAN = 0xffda;
  for (let at = 2; view.getUint16(at) !== SCAN; at += 2 + view.getUint16(at + 2)) {
    const kind = textAt(view, at + 4, 4);
    const found =
      kind === 'JFIF'
        ? resolution(
            view.getUint16(at + 12),
            view.getUint16(at + 14),
            DOTS_PER_INCH_OF.get(view.getUint8(at + 11)),
          )
        : kind === 'Exif' && ofExif(new DataView(view.buffer, view.byteOffset + at + 10));
    if (found) return found;
  }
  return undefined;
}

/** What a picture's file says of itself. Nothing for most, and for a damaged one. */
export function resolutionOf(file: ArrayBuffer): Resolution | undefined {
  const view = new DataView(file);
  try {
    if (view.getUint32(0) === PNG) return ofPng(view);
    if (view.getUint16(0) === JPEG) return ofJpeg(view);
    if (view.getUint16(0) === BMP) return perMetre(view.getInt32(38, true), view.getInt32(42, true));
  } catch {
    // It ends before it should.
  }
  return undefined;
}
