/** A new record of the named fields, with their values of this moment. */
export function pick<T extends object, K extends keyof T>(source: T, ...names: K[]): Pick<T, K> {
  const picked: Partial<Pick<T, K>> = {};
  for (const name of names) picked[name] = source[name];
  return picked as Pick<T, K>;
}
