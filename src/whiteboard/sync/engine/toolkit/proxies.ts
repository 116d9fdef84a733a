import { isRecord } from '../plain';
import type { Synced } from '../synced';

export const ProxyKey = /* @__PURE__ */ Symbol('ProxyKey');

/** Lets a carrier point to its target where no copy, comparison or JSON sees it. */
export const carryObject = <Target, Carrier extends object>(target: Target, carrier: Carrier) =>
  Object.defineProperty(carrier, ProxyKey, {
    value: target,
    enumerable: false,
    writable: false,
    configurable: true,
  }) as Carrier & { readonly [ProxyKey]?: Target };

/**
 * Shows what `read` gives at each moment, so a reaction that uses it hears of changes. A write hands a
 * changed copy to `replace`; without that it is refused.
 */
export function liveView<T extends object>(read: () => T, replace?: (value: T) => void): T {
  const target = Array.isArray(read()) ? [] : {};
  const change = (edit: (copy: object) => boolean): boolean => {
    if (!replace) return false;
    const value = read();
    const copy = Array.isArray(value) ? value.slice() : { ...value };
    if (!edit(copy)) return false;
    replace(copy as T);
    return true;
  };
  return new Proxy(target, {
    get: (_target, key) => Reflect.get(read(), key) as unknown,
    has: (_target, key) => Reflect.has(read(), key),
    ownKeys: () => Reflect.ownKeys(read()),
    // What the target doesn't have itself must count as configurable; only a list has something: its length.
    getOwnPropertyDescriptor: (_target, key) => {
      const found = Reflect.getOwnPropertyDescriptor(read(), key);
      return found && { ...found, writable: true, configurable: !Object.hasOwn(target, key) };
    },
    set: (_target, key, value) => key !== '__proto__' && change((copy) => Reflect.set(copy, key, value)),
    deleteProperty: (_target, key) => change((copy) => Reflect.deleteProperty(copy, key)),
  }) as T;
}

interface FieldOptions {
  /** The owner's field. */
  key: string;
}

/** `value` stands in while the field has none. What lies deeper in it is plain data, and not to be changed. */
const fieldView = <T extends object>(owner: Synced, { key }: FieldOptions, value: T): T =>
  liveView(
    () => (Reflect.get(owner, key) as T | null | undefined) ?? value,
    (next) => Object.assign(owner, { [key]: next }),
  );

export const createFlatObjectProxy = <T extends object>(owner: Synced, options: FieldOptions, value: T): T =>
  fieldView(owner, options, value);

export const createArrayProxy = <T>(owner: Synced, options: FieldOptions, value: readonly T[]): T[] =>
  fieldView(owner, options, value as T[]);

/**
 * A live view of one field that can be changed like an ordinary record or list, inside an action. Every
 * write replaces the whole value, and walking it is a hundred times slower: not for models or renderers.
 */
export const wrapObject = <T extends object>(owner: Synced, value: T, options: FieldOptions): T =>
  isRecord(value)
    ? createFlatObjectProxy(owner, options, value)
    : (createArrayProxy(owner, options, value as unknown[]) as T);
