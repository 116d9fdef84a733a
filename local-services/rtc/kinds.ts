export const KINDS = ['audio', 'video'] as const;
export type Kind = (typeof KINDS)[number];
export type Kinds = Record<Kind, boolean>;

/** The full picture, or the small copy of it for slow lines and small tiles. */
export type Level = 'high' | 'low';
