import type { Size } from './document';
import type { Library } from './library';

/** In pixels of the page's picture. */
interface LostLetter extends Size {
  letter: string;
  x: number;
  y: number;
  colour: string;
}

/** The text that lies over a scan, to be searched. */
const INVISIBLE = 3;
/** Blanks, controls, and the private codes by which fonts of symbols name theirs. */
const NOTHING_TO_SEE = /[\p{Z}\p{C}]/u;
/** Room for four numbers that the library gives back. */
const SCRATCH_BYTES = 16;

/** The letters of a page whose font is not in the file, and for which the stand-in has no shape. */
export function lostLetters(library: Library, page: number, picture: Size): LostLetter[] {
  const { c } = library;
  const text = c.FPDFText_LoadPage(page);
  const scratch = c.malloc(SCRATCH_BYTES);
  const places = [0, 4, 8, 12].map((offset) => scratch + offset);

  function isLost(index: number, code: number): boolean {
    const object = c.FPDFText_GetTextObject(text, index);
    if (!object || c.FPDFTextObj_GetTextRenderMode(object) === INVISIBLE) return false;
    const font = c.FPDFTextObj_GetFont(object);
    if (c.FPDFFont_GetIsEmbedded(font) || NOTHING_TO_SEE.test(String.fromCodePoint(code))) return false;
    return !c.FPDFFont_GetGlyphPath(font, code, 1);
  }

  function inPicture(x: number, y: number): [number, number] {
    c.FPDF_PageToDevice(page, 0, 0, picture.width, picture.height, 0, x, y, scratch, scratch + 4);
    return [library.memory.readInt32LE(scratch), library.memory.readInt32LE(scratch + 4)];
  }

  function describe(index: number, code: number): LostLetter {
    c.FPDFText_GetFillColor(text, index, ...places);
    const colour = `rgb(${places
      .slice(0, 3)
      .map((at) => library.memory.readUInt32LE(at))
      .join()})`;
    c.FPDFText_GetLooseCharBox(text, index, scratch);
    const [left = 0, top = 0, right = 0, bottom = 0] = places.map((at) => library.memory.readFloatLE(at));
    const [[x1, y1], [x2, y2]] = [inPicture(left, top), inPicture(right, bottom)];
    const box = {
      x: Math.min(x1, x2),
      y: Math.min(y1, y2),
      width: Math.abs(x2 - x1),
      height: Math.abs(y2 - y1),
    };
    return { letter: String.fromCodePoint(code), colour, ...box };
  }

  const lost: LostLetter[] = [];
  for (let index = 0, count = c.FPDFText_CountChars(text); index < count; index++) {
    const code = c.FPDFText_GetUnicode(text, index);
    if (code >= 0 && code <= 0x10ffff && isLost(index, code)) lost.push(describe(index, code));
  }
  c.free(scratch);
  c.FPDFText_ClosePage(text);
  return lost;
}
