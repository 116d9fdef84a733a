import { copy, liveView } from '../../engine/index';

/** A value of the model for callers: a copy that they may change, or a live view for those who observe. */
export function handOut<T>(read: () => T, isLive: boolean): T {
  const value = read();
  if (!isLive) return copy(value);
  return typeof value === 'object' && value !== null ? (liveView(read as () => object) as T) : value;
}

/**
 * A copy whose fields are made when they are first read: who asks for the zoom doesn't pay for a deck's hundred
 * pages. The values must be such as are replaced and never changed in place.
 */
export function copyWhenRead<T extends object>(values: T): T {
  const made = new Map<string, unknown>();
  const fieldOf = (key: string, value: unknown): PropertyDescriptor => ({
    get: () => (made.has(key) ? made : made.set(key, copy(value))).get(key),
    set: (given: unknown) => void made.set(key, given),
    enumerable: true,
    configurable: true,
  });
  const fields = Object.entries(values).map(([key, value]) => [key, fieldOf(key, value)]);
  return Object.defineProperties({}, Object.fromEntries(fields) as PropertyDescriptorMap) as T;
}
