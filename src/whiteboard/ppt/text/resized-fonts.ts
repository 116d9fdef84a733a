import { adoptRules } from '../../../base/style-sheets';
import { cssString } from '../document';

/** By weight and slant, as browsers know the faces of a family. */
const FACES = [
  { name: '', file: 'MT', style: '' },
  { name: ' Bold', file: '-BoldMT', style: 'font-weight: 700;' },
  { name: ' Italic', file: '-ItalicMT', style: 'font-style: italic;' },
  { name: ' Bold Italic', file: '-BoldItalicMT', style: 'font-weight: 700; font-style: italic;' },
];

/** Letters that every machine has, under one of these names. */
const ARIAL = { file: 'Arial', families: ['Arial', 'Liberation Sans', 'Roboto'] };
const TIMES = { file: 'TimesNewRomanPS', families: ['Times New Roman', 'Liberation Serif', 'Noto Serif'] };
const COURIER = { file: 'CourierNewPS', families: ['Courier New', 'Liberation Mono'] };

type Sizes = [regular: number, bold: number, italic: number, boldItalic: number];

/**
 * Per cent of their size at which usual letters make lines as long as those of the font that they stand in for, less
 * 2 for the lines that would run over. Measured in the font itself or in a free one of the same measure.
 */
const RESIZED: Record<string, [letters: typeof ARIAL, sizes: Sizes]> = {
  Calibri: [ARIAL, [89, 85.5, 89, 85.5]],
  'Century Gothic': [ARIAL, [106.5, 99, 106.5, 99]],
  'Bookman Old Style': [TIMES, [119, 119.5, 115, 125]],
  'Century Schoolbook': [TIMES, [112.5, 118.5, 111, 120.5]],
  Palatino: [TIMES, [107.5, 104.5, 97.5, 106]],
  Consolas: [COURIER, [91.6, 91.6, 91.6, 91.6]],
};

const PREFIX = 'ppt like ';

/** The family of usual letters that take the place of a font. */
export const resizedFor = (font: keyof typeof RESIZED): string => PREFIX + font;

export const isResized = (family: string): boolean => family.startsWith(PREFIX);

/** A face that finds none of its fonts is passed over. */
const rules = Object.entries(RESIZED).flatMap(([font, [{ file, families }, sizes]]) =>
  FACES.map((face, i) => {
    const names = [file + face.file, ...families.map((family) => family + face.name)];
    const sources = names.map((name) => `local(${cssString(name)})`).join();
    return `@font-face { font-family: ${cssString(resizedFor(font))}; ${face.style} src: ${sources}; size-adjust: ${sizes[i]}% }`;
  }),
);

if (typeof document !== 'undefined') adoptRules(document, rules.join('\n'));
