import type { CSSProperties } from 'react';
import { cssBackground, ensureColor, FontToPt, ImageFill, isGraded, toPt } from '../style';
import type { BodyStyle, RunStyle, Spacing, UserFonts } from '../style';
import { baselineBelowMiddle, fontStack } from './font-stack';
import { isSymbolFont } from '../../../base/symbol-fonts';

/** One line of a slide is this many font sizes high, in any font. */
export const LINE = 1.2;
/** What lies below the baseline: this share of the font size, and in a tight line this share of the line. */
const DESCENT = { ofSize: 0.22, ofLine: 0.2 };
/** Raised and lowered text is smaller. */
const SCRIPT_SIZE = 2 / 3;

/** Points. */
export const sizeOf = (run: RunStyle, body: BodyStyle): number => (run.sz / FontToPt) * body.fontScale;

/** Points. */
const lineHeightOf = (size: number, { lines, points }: Spacing, body: BodyStyle): number =>
  points ?? size * LINE * Math.max(lines - body.lnSpcReduction, 0);

export const familyOf = ({ fontType, eastAsianFont }: RunStyle, userFonts?: UserFonts): string =>
  fontStack(isSymbolFont(fontType) ? '' : fontType, eastAsianFont, userFonts);

const LINE_STYLES: [RegExp, CSSProperties['textDecorationStyle']][] = [
  [/wavy/, 'wavy'],
  [/dbl/, 'double'],
  [/dotted/, 'dotted'],
  [/dash/i, 'dashed'],
];

function decoration({ underline, strike, color }: RunStyle): CSSProperties {
  const lines = [underline !== 'none' && 'underline', strike !== 'noStrike' && 'line-through'].filter(
    Boolean,
  );
  if (!lines.length) return {};
  return {
    textDecorationLine: lines.join(' '),
    textDecorationStyle: LINE_STYLES.find(([pattern]) => pattern.test(underline + strike))?.[1],
    textDecorationColor: isGraded(color) ? ensureColor(color) : undefined,
    textDecorationSkipInk: 'none',
  };
}

function paint({ color, highlight, outline }: RunStyle): CSSProperties {
  const stroke = outline.color && {
    WebkitTextStroke: `${toPt(outline.width)} ${ensureColor(outline.color)}`,
  };
  if (isGraded(color))
    return { ...stroke, ...cssBackground(color), backgroundClip: 'text', color: 'transparent' };
  return {
    ...stroke,
    ...cssBackground(highlight),
    color: color instanceof ImageFill ? 'gray' : ensureColor(color),
  };
}

/** Points. Raised and lowered text keeps the line of its full size. */
const drawnSizeOf = (run: RunStyle, body: BodyStyle) => sizeOf(run, body) * (run.baseline ? SCRIPT_SIZE : 1);

/**
 * CSS centres a font in its line by that font's own measures; a slide has its baseline at the same place in any font.
 * `lift` is how much higher CSS would draw the letters. Points.
 */
export function lineOf(run: RunStyle, spacing: Spacing, body: BodyStyle, userFonts?: UserFonts) {
  const [full, size] = [sizeOf(run, body), drawnSizeOf(run, body)];
  const fontFamily = familyOf(run, userFonts);
  const height = lineHeightOf(full, spacing, body);
  const descent = Math.min(DESCENT.ofSize * full, DESCENT.ofLine * height);
  const lift = height / 2 - descent - baselineBelowMiddle(fontFamily) * size;
  return { height, lift, css: { fontFamily, fontSize: `${size}pt`, lineHeight: `${height}pt` } };
}

type RunLine = ReturnType<typeof lineOf>;

/**
 * A run's place on the line that its paragraph holds open. Only a run that needs a higher line has a say in the
 * height, since browsers round each font's share and lines of mixed fonts would grow.
 */
export function placeOn(least: RunLine, own: RunLine, raise: number): CSSProperties {
  const taller = own.height > least.height;
  const lift = taller ? own.lift - least.lift : 0;
  return {
    lineHeight: `${taller ? own.height : own.height / 2}pt`,
    ...(lift || raise
      ? { verticalAlign: `${lift}pt`, position: 'relative', insetBlockStart: `${lift - raise}pt` }
      : undefined),
  };
}

export function runCss(run: RunStyle, body: BodyStyle, userFonts?: UserFonts): CSSProperties {
  return {
    fontFamily: familyOf(run, userFonts),
    fontSize: `${drawnSizeOf(run, body)}pt`,
    fontWeight: run.bold ? 700 : 400,
    fontStyle: run.italic ? 'italic' : 'normal',
    fontKerning: run.kern === 0 ? 'none' : 'normal',
    letterSpacing: `${run.spc / FontToPt}pt`,
    textTransform: run.cap === 'all' ? 'uppercase' : undefined,
    fontVariantCaps: run.cap === 'small' ? 'small-caps' : undefined,
    ...decoration(run),
    ...paint(run),
  };
}
