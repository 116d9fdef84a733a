/** Gives the outside modules that a unit needs, by key. */
export type Resolver = (key: string) => unknown;

/** A unit asks with its name for the resolver, and then hands in its exports or what has stopped it. */
export interface ModulesLoader {
  (unitName: string): Resolver;
  (versionedId: string, exports: object | undefined, error?: unknown): void;
}

/**
 * Puts the function on the page by which a unit loads, under a name that the unit knows. The result gives the
 * unit's exports once it has been evaluated.
 */
export function defineModulesLoader<Exports extends object>(
  name: string,
  modules: Readonly<Record<string, unknown>>,
): () => Exports {
  let exports: Exports | undefined;
  let failure: unknown;
  const resolve: Resolver = (key) => {
    if (!Object.hasOwn(modules, key)) throw new Error(`unknown module "${key}"`);
    return modules[key];
  };
  const load = (_id: string, ...registration: [] | [Exports | undefined, unknown?]): Resolver | void => {
    if (!registration.length) return resolve;
    [exports, failure] = registration;
  };
  Object.assign(globalThis, { [name]: load });
  return () => {
    if (!exports) throw new Error(`${name} got no exports`, { cause: failure });
    return exports;
  };
}
