import { read, Synced, write } from './synced';

/** One member of a class in the model's schema. */
export interface Member {
  name: string;
  type: 'property' | 'method';
  /** Properties: kept as a value, computed, or a getter and setter over values. */
  mode?: 'value' | 'readonly' | 'accessible';
  /** May be read or called from outside the model. Public methods of the root are its operations. */
  isPublic: boolean;
  /** Methods: one format id for each parameter. */
  parameters?: readonly number[];
}

/** A method that only reads: it runs on the calling client alone and makes no action. */
export const noEffects = Symbol('noEffects');

/**
 * A value of this client alone, such as a cache: it may be written at any time, and no snapshot, roll-back
 * or observer knows of it. So what an action does must not depend on it.
 */
export const transient = Symbol('transient');

export interface EventDecorator {
  event: string | RegExp;
}

/**
 * A handler of room events. A text names one of the room's own, which only the service sends ("Enter",
 * "Leave"); a pattern hears those and the members' custom events.
 */
export const event = (name: string | RegExp): EventDecorator => ({ event: name });

export type Decorator = typeof noEffects | typeof transient | EventDecorator;

export type SyncedClass = new (...args: never[]) => Synced;

export interface ClassInfo {
  id: number;
  clazz: SyncedClass;
  members: readonly Member[];
  decorators: Readonly<Record<string, readonly Decorator[]>>;
  /** Names of the values, those of the super class first. */
  slots: readonly string[];
  transients: ReadonlySet<string>;
  /** The values of a new object. */
  blank: readonly undefined[];
  /** Slots of pure data, which nobody needs to search for references. */
  data: ReadonlySet<number>;
  /** Slot of a container's list; -1 for other classes. */
  holds: number;
}

export interface ClassDeclaration {
  classId: number;
  clazz: SyncedClass;
  /** None for a class that stands on `Synced` itself. */
  superClass?: SyncedClass;
  members: readonly Member[];
  memberDecorators?: Readonly<Record<string, readonly Decorator[]>>;
  /** The value that lists what an object contains: who leaves it is no longer accessible. */
  holds?: string;
  /** Values with much plain data and no synced object inside. */
  data?: readonly string[];
}

/**
 * Types the fields of a class whose subclasses put a getter in the place of one, which a `declare` would
 * forbid: `class Editable extends withFields<EditableFields>()(ApplianceComponent)`. Does nothing else.
 */
export const withFields =
  <Fields>() =>
  <A extends unknown[], T>(base: new (...args: A) => T): new (...args: A) => T & Fields =>
    base as new (...args: A) => T & Fields;

const declared = new Map<number, ClassInfo>();

const infoOf = (clazz: SyncedClass): ClassInfo | undefined => {
  const info = (clazz.prototype as Synced).$class as ClassInfo | undefined;
  return info?.clazz === clazz ? info : undefined;
};

export function classWithId(id: number): ClassInfo {
  const info = declared.get(id);
  if (!info) throw new Error(`no class has the id ${id}`);
  return info;
}

/** Negative when the class is not declared. */
export function findClassId(value: SyncedClass | object): number {
  const clazz = (typeof value === 'function' ? value : value.constructor) as SyncedClass;
  return infoOf(clazz)?.id ?? -1;
}

const valuesOf = (members: readonly Member[]): string[] =>
  members.filter((m) => m.mode === 'value').map((m) => m.name);

function addField(clazz: SyncedClass, name: string, slot: number): void {
  Object.defineProperty(clazz.prototype, name, {
    configurable: true,
    enumerable: true,
    get(this: Synced) {
      return read(this, slot);
    },
    set(this: Synced, value: unknown) {
      write(this, slot, value);
    },
  });
}

function addTransientField(clazz: SyncedClass, name: string): void {
  const values = new WeakMap<Synced, unknown>();
  Object.defineProperty(clazz.prototype, name, {
    configurable: true,
    get(this: Synced) {
      return values.get(this);
    },
    set(this: Synced, value: unknown) {
      values.set(this, value);
    },
  });
}

/** Gives a class its id and its synced fields. A member that a derived class lists again is one value. */
export function declareClass(declaration: ClassDeclaration): void {
  const { classId, clazz, superClass, members, memberDecorators = {}, holds, data = [] } = declaration;
  if (declared.has(classId)) throw new Error(`class id ${classId} is taken`);
  const base = superClass && infoOf(superClass);
  if (superClass && !base) throw new Error(`super class ${superClass.name} is not declared`);
  const marked = Object.keys(memberDecorators).filter((name) => memberDecorators[name]!.includes(transient));
  const transients = new Set([...(base?.transients ?? []), ...marked]);
  const values = valuesOf(members).filter((name) => !transients.has(name));
  const slots = [...new Set([...(base?.slots ?? []), ...values])];
  const info: ClassInfo = {
    id: classId,
    clazz,
    members,
    decorators: memberDecorators,
    slots,
    transients,
    blank: slots.map(() => undefined),
    data: new Set([...(base?.data ?? []), ...data.map((name) => slots.indexOf(name))]),
    holds: holds === undefined ? (base?.holds ?? -1) : slots.indexOf(holds),
  };
  for (const name of values) addField(clazz, name, slots.indexOf(name));
  for (const name of marked) addTransientField(clazz, name);
  Object.defineProperty(clazz.prototype, '$class', { value: info });
  declared.set(classId, info);
}

/** The class itself, then its base classes. */
export function ancestry(clazz: SyncedClass): ClassInfo[] {
  const chain: ClassInfo[] = [];
  for (let c: unknown = clazz; c !== Synced; c = Object.getPrototypeOf(c)) {
    const info = infoOf(c as SyncedClass);
    if (!info) throw new Error(`class ${(c as SyncedClass).name} is not declared`);
    chain.push(info);
  }
  return chain;
}
