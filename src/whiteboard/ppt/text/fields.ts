import type { RunStyle } from '../style';
import type { XMLNode } from '../xml';
import { withUnicodeSigns } from '../../../base/symbol-fonts';

const DAY = { year: 'numeric', month: 'numeric', day: 'numeric' } as const;
const MINUTE = { hour: 'numeric', minute: '2-digit' } as const;
const SECOND = { ...MINUTE, second: '2-digit' } as const;

/** The fields "datetime1" to "datetime13". The order of the parts is the language's. */
const DATE_FORMATS: Intl.DateTimeFormatOptions[] = [
  DAY,
  { dateStyle: 'full' },
  { dateStyle: 'long' },
  { dateStyle: 'long' },
  { dateStyle: 'medium' },
  { year: 'numeric', month: 'long' },
  { year: '2-digit', month: 'short' },
  { ...DAY, ...MINUTE },
  { ...DAY, ...SECOND },
  { ...MINUTE, hour12: false },
  { ...SECOND, hour12: false },
  { ...MINUTE, hour12: true },
  { ...SECOND, hour12: true },
];

function fieldText(field: XMLNode, slideNumber: number): string | undefined {
  const type = field.attr.getString('type', '');
  if (type === 'slidenum') return String(slideNumber);
  const date = /^datetime(\d*|FigureOut)$/.exec(type);
  if (!date) return undefined;
  const language = field.childElementOptional('a:rPr')?.attr.getStringOptional('lang');
  try {
    return new Date().toLocaleString(language, DATE_FORMATS[Number(date[1]) - 1] ?? DAY);
  } catch {
    // The deck names no real language: the date that it was saved with will do.
    return undefined;
  }
}

/** What an `a:r` or `a:fld` shows on the slide of this number. */
export function textOf(run: XMLNode, { fontType, symbolFont }: RunStyle, slideNumber: number): string {
  const computed = run.name === 'a:fld' ? fieldText(run, slideNumber) : undefined;
  return withUnicodeSigns(computed ?? run.childElementOptional('a:t')?.text ?? '', fontType, symbolFont);
}
