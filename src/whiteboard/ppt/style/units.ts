export const EmuToPt = 12700;
export const EmuToPx = 9525;
export const STPercentage100 = 100000;
/** Font sizes are written in hundredths of a point. */
export const FontToPt = 100;
/** Text insets, EMU. */
export const DefaultTopPadding = 45720;
export const DefaultLeftPadding = 91440;
/** Angle units in one degree. */
export const Degree = 60000;
export const PaddingWebFix = 4.5 * EmuToPt;
export const DefatultHeightLine = 1;

const PT_PER_PX = 0.75;

type Amount = string | number;

export const toNumber = (value: Amount): number => (typeof value === 'number' ? value : parseFloat(value));
export const parseSTPercentage = (value: Amount): number => toNumber(value) / STPercentage100;
/** EMU as a CSS length. */
export const toPt = (value: Amount): string => `${toNumber(value) / EmuToPt}pt`;
export const toDeg = (value: number): number => value / Degree;
export const pxToPt = (value: Amount): number => PT_PER_PX * toNumber(value);
export const ptToPx = (value: Amount): number => toNumber(value) / PT_PER_PX;
