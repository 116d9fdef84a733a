/** Red, green and blue, each 0 to 255. */
export type Color = readonly [red: number, green: number, blue: number];
