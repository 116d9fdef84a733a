import type { TextareaShape } from '../../../sync/model/index';

export const fontSizeList: readonly number[] = [12, 16, 20, 24, 32, 40, 56, 72, 96];
const minFontSize = 8;
const maxFontSize = 400;

type Text = Pick<TextareaShape, 'currentScale' | 'textSize'>;

/** The size that all texts share, rounded. */
export function commonFontSize(texts: readonly Text[]): number | undefined {
  const sizes = new Set(texts.map(({ currentScale, textSize }) => Math.round(currentScale * textSize)));
  return sizes.size === 1 ? [...sizes][0] : undefined;
}

/** What was typed, as a size that may be set; nothing for what is no number. */
export function parseFontSize(text: string): number | undefined {
  const size = text.trim() === '' ? NaN : Number(text);
  return Number.isNaN(size) ? undefined : Math.min(maxFontSize, Math.max(minFontSize, Math.round(size)));
}

export const largerFontSize = (size: number): number | undefined =>
  fontSizeList.find((listed) => listed > size);
export const smallerFontSize = (size: number): number | undefined =>
  fontSizeList.findLast((listed) => listed < size);
