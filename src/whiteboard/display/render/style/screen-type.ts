export enum ScreenType {
  Desktop = 'desktop',
  Phone = 'phone',
  Pad = 'pad',
  TV = 'tv',
}

const SCREEN_TYPES: readonly unknown[] = Object.values(ScreenType);

/** Pixels that look like one of the shared view's on a screen of this type. */
export const basePixelWidth = (screenType: unknown): number => (SCREEN_TYPES.includes(screenType) ? 2.42 : 1);
