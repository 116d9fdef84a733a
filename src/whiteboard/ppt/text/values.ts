import { toNumber } from '../style';

/** An object's value for a key, else the default. */
export function get<T extends object, K extends keyof T>(
  object: T | undefined,
  key: K,
  fallback?: NonNullable<T[K]>,
): NonNullable<T[K]> {
  const value = object?.[key] ?? fallback;
  if (value === undefined) throw new Error(`can't get ${JSON.stringify(key)} from object`);
  return value;
}

/** A paragraph's spacing as a length: either points already, or a percentage of `base` points. */
export function getPadding(value: string, base?: number): string {
  if (value.includes('pt')) return value;
  return base ? `${(base * toNumber(value)) / 100}pt` : '0pt';
}
