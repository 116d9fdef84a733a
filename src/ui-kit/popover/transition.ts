/** The class that carries a layer's opening and closing: the caller's own, or the kit's for its kind. */
export const transitionNameFor = (prefix: string, motion: string, given?: string): string =>
  given ?? `${prefix}-${motion}`;
