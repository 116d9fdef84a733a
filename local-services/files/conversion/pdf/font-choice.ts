import { plainName, type Face } from './system-fonts';

export interface WantedFont {
  name: string;
  /** Windows' number of a character set. */
  charset: number;
  weight: number;
  italic: boolean;
  serif: boolean;
}

/** The character sets of which the PDF library has no font of its own: their code page's bit, and their mark in a family's name. */
const EAST_ASIAN = new Map([
  [128, { bit: 17, mark: /jp$/ }],
  [134, { bit: 18, mark: /sc$/ }],
  [129, { bit: 19, mark: /kr$/ }],
  [136, { bit: 20, mark: /tc$/ }],
]);

/** Fonts of the same measure. The library's own stand-ins have Latin letters only. */
const ALIKE = [
  ['helvetica', 'arial', 'liberationsans'],
  ['timesroman', 'timesnewroman', 'times', 'liberationserif'],
  ['couriernew', 'courier', 'liberationmono'],
  ['calibri', 'carlito'],
  ['cambria', 'caladea'],
];

/** The format allows no longer one, but a file may have it. */
const LONGEST_NAME = 127;

const hasSerifs = (name: string) => /serif|song|sun|ming|mincho|kai|myeongjo|batang/.test(name);

export const isEastAsian = ({ charset }: WantedFont) => EAST_ASIAN.has(charset);

/** The face that stands in for a font which a PDF names and doesn't hold; none leaves it to the library. */
export function chooseFace(faces: Face[], wanted: WantedFont): Face | undefined {
  const name = plainName(wanted.name.slice(0, LONGEST_NAME)).replace(
    /(ps|mt|regular|bold|italic|oblique)+$/,
    '',
  );
  const script = EAST_ASIAN.get(wanted.charset);
  const families = ALIKE.find((group) => group.includes(name)) ?? [name];
  const serif = wanted.serif || hasSerifs(name);
  const weight = /bold/i.test(wanted.name) ? 700 : wanted.weight || 400;
  const italic = wanted.italic || /italic|oblique/i.test(wanted.name);
  const merit = (face: Face) =>
    1000 * Number(face.family === name) +
    400 * Number(script?.mark.test(face.family) ?? false) +
    200 * Number(hasSerifs(face.family) === serif) +
    100 * Number(face.italic === italic) -
    Math.abs(face.weight - weight) / 10 -
    Number(face.family.includes('mono'));
  return faces
    .filter((face) => (script ? (face.codePages >> script.bit) & 1 : name && families.includes(face.family)))
    .sort((a, b) => merit(b) - merit(a))[0];
}
