/**
 * Values of a message from outside. Whatever else stands where a text or a number belongs is as good as
 * nothing: a record may bring a `toString` of its own, and then even `String` throws.
 */

export const textIn = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

export const numberIn = (value: unknown): number =>
  typeof value === 'string' || typeof value === 'number' ? Number(value) : NaN;
