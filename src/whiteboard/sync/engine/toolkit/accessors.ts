import { declareClass, type SyncedClass } from '../declaration';
import { CHECKED, copy, freeze } from '../plain';
import { checkFields, Synced } from '../synced';

/**
 * Member access as functions. Fields and methods of synced objects record, observe and refuse by
 * themselves, so these follow the same rules as `object.key`: writing needs a running action.
 */

export const getter = <T extends Synced, Key extends keyof T>(object: T, key: Key): T[Key] => object[key];

export function setter<T extends Synced, Key extends keyof T>(object: T, key: Key, value: T[Key]): void {
  // Anything else would stand on this client's object alone.
  if (!(key in object)) throw new Error(`${object.$class.clazz.name} has no field "${String(key)}"`);
  object[key] = value;
}

/** The field stays, without a value. */
export const remover = <T extends Synced, Key extends keyof T>(object: T, key: Key): void =>
  setter(object, key, undefined as T[Key]);

/** From outside an action, an operation of the root becomes one. */
export const caller = <Name extends string, Args extends unknown[], Result>(
  object: Record<Name, (...args: Args) => Result>,
  method: Name,
  args: NoInfer<Args>,
): Result => object[method](...args);

/** Plain data for a field. From now on it is replaced and never changed, which tests enforce. */
export const creator = <T>(plain: T): T => (CHECKED ? freeze(plain) : plain);

/** Throws at a new object that keeps state outside its synced fields. */
export function wrapper<T extends Synced>(object: T): T {
  checkFields(object);
  return object;
}

/** The values of a synced object as a record, or a copy of plain data. Objects inside stay what they are. */
export function unwrapper(value: unknown): unknown {
  if (!(value instanceof Synced)) return copy(value);
  return Object.fromEntries(value.$class.slots.map((name) => [name, copy(Reflect.get(value, name))]));
}

export const baseClass = (): typeof Synced => Synced;

/** Whatever derives from a synced class is synced, so the class itself will do. */
export function wrapSuperClass<Class extends SyncedClass>(clazz: Class): Class {
  if (!Synced.isPrototypeOf(clazz) && (clazz as SyncedClass) !== Synced)
    throw new Error(`class ${clazz.name} is not synced`);
  return clazz;
}

/** All that one module of a model needs to declare its classes; a declaration that fails names the module. */
export const __context = (name: string) => ({
  getter,
  setter,
  caller,
  remover,
  creator,
  wrapper,
  unwrapper,
  baseClass,
  wrapSuperClass,
  declareClass: (declaration: Parameters<typeof declareClass>[0]): void => {
    try {
      declareClass(declaration);
    } catch (cause) {
      throw new Error(`"${name}" can't declare ${declaration.clazz.name}`, { cause });
    }
  },
});
