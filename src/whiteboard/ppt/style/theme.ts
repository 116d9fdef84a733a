import type { XMLNode } from '../xml';
import { FillOrLineFillReader, type Fill } from './fill';
import { COLOR } from './read-color';
import { partsOf, type ThemeContext } from './slide-parts';

/** Fill references above this number mean the theme's list of backgrounds. */
const BACKGROUNDS_FROM = 1000;

const themeElement = ({ theme }: ThemeContext, ...path: string[]) =>
  theme.childElementOptional('a:theme', 'a:themeElements', ...path);

/** Reads a fill element. One from the theme takes its colour from the reference that led to it. */
export const readFill = (fill: XMLNode, reference?: XMLNode): Fill =>
  new FillOrLineFillReader(reference?.childElementOptional(COLOR)).read(fill, partsOf(fill));

/** What an `a:fillRef` or `p:bgRef` stands for. */
export function referredFill(reference: XMLNode | undefined): Fill | undefined {
  if (!reference) return undefined;
  const number = reference.attr.getNumber('idx', 0);
  const list = number > BACKGROUNDS_FROM ? 'a:bgFillStyleLst' : 'a:fillStyleLst';
  const fill = themeElement(partsOf(reference), 'a:fmtScheme', list)?.elements[
    (number % BACKGROUNDS_FROM) - 1
  ];
  return fill && readFill(fill, reference);
}

/** The theme's `a:ln` that an `a:lnRef` stands for. */
export function referredLine(reference: XMLNode | undefined): XMLNode | undefined {
  const lines = reference && themeElement(partsOf(reference), 'a:fmtScheme', 'a:lnStyleLst');
  return lines?.elements[reference!.attr.getNumber('idx', 0) - 1];
}

const SCRIPT_OF_LANGUAGE: [RegExp, string][] = [
  [/^zh-(TW|HK|MO)/i, 'Hant'],
  [/^ja/i, 'Jpan'],
  [/^ko/i, 'Hang'],
];

/** The family that a typeface names: itself, or for "+mn-lt" and the like one of the theme's. */
export function themeTypeface(typeface: string, themeContext: ThemeContext, language = ''): string {
  const [, role, kind] = /^\+(mj|mn)-(lt|ea|cs)$/.exec(typeface) ?? [];
  if (!role) return typeface;
  const fonts = themeElement(themeContext, 'a:fontScheme', role === 'mj' ? 'a:majorFont' : 'a:minorFont');
  const named = fonts
    ?.childElementOptional(kind === 'lt' ? 'a:latin' : `a:${kind}`)
    ?.attr.getString('typeface', '');
  if (named || kind !== 'ea') return named ?? '';
  const script = SCRIPT_OF_LANGUAGE.find(([pattern]) => pattern.test(language))?.[1] ?? 'Hans';
  const forScript = fonts?.elements.find(({ attr }) => attr.getStringOptional('script') === script);
  return forScript?.attr.getString('typeface', '') ?? '';
}
