/** Gives the outside modules that a unit needs, by key. */
export type Resolver = (key: string) => unknown;

/** A unit asks with its name for the resolver, and then hands in its exports or what has stopped it. */
export interface ModulesLoader<Exports> {
  (unitName: string): Resolver;
  (versionedId: string, exports: Exports | undefined, error?: unknown): void;
}

interface ModulesLoaderOptions {
  /** Under which the unit finds the registry function on the page's global object. */
  name: string;
  /** The unit, as a failure's message names it. */
  what: string;
  modules: Readonly<Record<string, unknown>>;
  /** Fetches the unit and runs it. */
  loadUnit(): Promise<unknown>;
}

/** Makes the function that gives a unit's exports. The first call loads it; after a failure the next one does. */
export function defineModulesLoader<Exports>(options: ModulesLoaderOptions): () => Promise<Exports> {
  const { name, what, modules, loadUnit } = options;
  let registration: { exports: Exports } | { error: unknown } | undefined;

  const resolve: Resolver = (key) => {
    if (!Object.hasOwn(modules, key)) throw new Error(`unknown module "${key}"`);
    return modules[key];
  };
  const register = (...[, exports, error]: [string, Exports?, unknown?]): Resolver | void => {
    if (exports) registration = { exports };
    else if (error !== undefined) registration = { error };
    else return resolve;
  };
  const registered = (): Exports => {
    if (!registration) throw new Error(`${what} has not registered itself`);
    if ('error' in registration) throw new Error(`${what} cannot be loaded`, { cause: registration.error });
    return registration.exports;
  };

  return async () => {
    if (!registration || 'error' in registration) {
      registration = undefined;
      Object.assign(globalThis, { [name]: register });
      await loadUnit();
    }
    return registered();
  };
}
