import { copy } from '../../engine/index';

/** Shows what `read` gives at each moment, so a reaction that uses it hears of changes. Not to be written. */
function liveView<T extends object>(read: () => T): T {
  const target = Array.isArray(read()) ? [] : {};
  return new Proxy(target, {
    get: (_target, key) => Reflect.get(read(), key) as unknown,
    has: (_target, key) => Reflect.has(read(), key),
    ownKeys: () => Reflect.ownKeys(read()),
    // What the target doesn't have itself must count as configurable; only a list has something: its length.
    getOwnPropertyDescriptor: (_target, key) => {
      const found = Reflect.getOwnPropertyDescriptor(read(), key);
      return found && { ...found, writable: true, configurable: !Object.hasOwn(target, key) };
    },
    set: () => false,
    deleteProperty: () => false,
  }) as T;
}

/** A value of the model for callers: a copy that they may change, or a live view for those who observe. */
export function handOut<T>(read: () => T, isLive: boolean): T {
  const value = read();
  if (!isLive) return copy(value);
  return typeof value === 'object' && value !== null ? (liveView(read as () => object) as T) : value;
}
