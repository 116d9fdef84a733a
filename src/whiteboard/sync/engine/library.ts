import { fingerprint } from '../../../wire/digest';
import { EventScope } from './context';
import { ancestry, noEffects, type Member, type SyncedClass } from './declaration';
import { isRunning, type Synced } from './synced';

/** What a displayer receives when the model is loaded. */
export interface LibraryNode<Modules = unknown> {
  /** Root class of the model. */
  libraryClass: new () => Synced;
  /** What was loaded with it. The engine only hands them on. */
  modules: Modules;
  appVersion: string;
}

export const PilvoVersion = '1.4.4';

export interface ClassEntry {
  objectFormatId: number;
  members: readonly Member[];
}

/** The schema that all clients of a room must hold alike. */
export interface LibraryDescriptor {
  identifier: string;
  version: string;
  pilvo: string;
  formatBase64: string;
  formatHash: string;
  classes: Readonly<Record<number, ClassEntry>>;
}

/** The format table is the class table itself: snapshots have one row for each object, slot by slot. */
export function formatOf(
  classes: LibraryDescriptor['classes'],
): Pick<LibraryDescriptor, 'formatBase64' | 'formatHash'> {
  const text = JSON.stringify(classes);
  return { formatBase64: btoa(text), formatHash: fingerprint(text) };
}

type Method = (...args: unknown[]) => unknown;

/** What the calls on a root need of the image that it belongs to. */
export interface Host {
  call(kind: 'act' | 'evt', name: string, args: unknown[]): unknown;
  read<T>(work: () => T): T;
}

interface Handler {
  name: string | RegExp;
  method: Method;
}

/** Another operation that the caller's client must run before this one. */
export type GoingAhead = (
  root: Synced,
  operation: string,
) => [operation: string, argument: object] | undefined;

export interface Library {
  readonly root: new () => Synced;
  readonly descriptor: LibraryDescriptor;
  /** Public methods with effects, by name: what an action may call. */
  readonly operations: ReadonlyMap<string, Method>;
  readonly handlers: readonly Handler[];
  readonly ahead: GoingAhead;
}

const hosts = new WeakMap<object, Host>();

/** The image takes a root over, also that of its predecessor. */
export const attach = (root: Synced, host: Host): void => void hosts.set(root, host);

function hostOf(root: object): Host {
  const host = hosts.get(root);
  if (!host) throw new Error('the object is no root of an image');
  return host;
}

/** Inside an action a method just runs. From outside it reads on this client, or makes an action. */
function wrapMethod(root: SyncedClass, name: string, method: Method, reads: boolean): void {
  Object.defineProperty(root.prototype, name, {
    configurable: true,
    value(this: object, ...args: unknown[]): unknown {
      if (isRunning()) return method.apply(this, args);
      if (reads) return hostOf(this).read(() => method.apply(this, args));
      return hostOf(this).call('act', name, args);
    },
  });
}

function findProperty(prototype: object, name: string): PropertyDescriptor | undefined {
  for (let p: object | null = prototype; p; p = Object.getPrototypeOf(p) as object | null) {
    const found = Object.getOwnPropertyDescriptor(p, name);
    if (found) return found;
  }
  return undefined;
}

function wrapGetter(root: SyncedClass, name: string): void {
  const found = findProperty(root.prototype as object, name);
  const getter = found?.get;
  if (!getter) throw new Error(`${root.name} has no getter "${name}"`);
  Object.defineProperty(root.prototype, name, {
    ...found,
    configurable: true,
    get(this: object): unknown {
      if (isRunning()) return getter.call(this);
      return hostOf(this).read(() => getter.call(this) as unknown);
    },
  });
}

const libraries = new Map<object, Library>();

/** To be called once, when all classes are declared. */
export function createLibrary(
  root: new () => Synced,
  descriptor: LibraryDescriptor,
  ahead: GoingAhead = () => undefined,
): Library {
  const operations = new Map<string, Method>();
  const handlers: Handler[] = [];
  const seen = new Set<string>();
  for (const { members, decorators } of ancestry(root))
    for (const { name, type, mode, isPublic } of members) {
      if (seen.has(name) || mode === 'value') continue;
      seen.add(name);
      if (type === 'property') {
        if (isPublic) wrapGetter(root, name);
        continue;
      }
      const method = findProperty(root.prototype as object, name)?.value as Method | undefined;
      if (!method) throw new Error(`${root.name} has no method "${name}"`);
      for (const decorator of decorators[name] ?? [])
        if (typeof decorator === 'object') handlers.push({ name: decorator.event, method });
      if (!isPublic) continue;
      const reads = decorators[name]?.includes(noEffects) ?? false;
      if (!reads) operations.set(name, method);
      wrapMethod(root, name, method, reads);
    }
  const library: Library = { root, descriptor, operations, handlers, ahead };
  libraries.set(root, library);
  return library;
}

/** None for a class that is no root. */
export const getLibrary = (root: object): Library | undefined => libraries.get(root);

export function getLibraryWithClass(rootClass: { name: string }): Library {
  const library = getLibrary(rootClass);
  if (!library) throw new Error(`can't find library from ${rootClass.name}. it's not root class`);
  return library;
}

/** Runs the model's handlers of one room event, in the order in which the schema lists them. */
export function handleEvent(
  library: Library,
  root: Synced,
  name: string,
  payload: unknown,
  scope: EventScope,
): void {
  for (const { name: wanted, method } of library.handlers)
    if (typeof wanted === 'string' ? scope === EventScope.System && wanted === name : wanted.test(name))
      method.call(root, name, payload, scope);
}
