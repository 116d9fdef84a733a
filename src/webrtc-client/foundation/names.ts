/** A table of constants whose texts equal their names. */
export const sameNames = <const N extends string>(...names: N[]) =>
  Object.fromEntries(names.map((name) => [name, name])) as { readonly [K in N]: K };
