type Merged<Parts extends readonly object[]> = Parts extends readonly [infer First, ...infer Rest]
  ? First & (Rest extends readonly object[] ? Merged<Rest> : unknown)
  : unknown;

/**
 * The named fields of a store, each read when somebody takes it: a screen is redrawn for the fields that it
 * names and for no other. `...rest` takes them all.
 */
export function fields<T extends object, K extends keyof T>(source: T, ...names: K[]): Pick<T, K> {
  const properties = names.map((name) => [name, { enumerable: true, get: () => source[name] }] as const);
  return Object.defineProperties({}, Object.fromEntries(properties)) as Pick<T, K>;
}

/** The parts as one object. A spread would read every field at once. */
export function together<Parts extends object[]>(...parts: Parts): Merged<Parts> {
  const all = {};
  for (const part of parts) Object.defineProperties(all, Object.getOwnPropertyDescriptors(part));
  return all as Merged<Parts>;
}
