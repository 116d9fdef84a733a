import type { LibraryNode } from '../../engine/index';

/** The model half of the unit that is loaded at run time. */
export type TavlaModel = typeof import('../index');

/** The drawing half, as far as the loader knows it: the renderers stand above the model. */
export interface TavlaRender {
  TavlaModel: TavlaModel;
}

type UnitNode = LibraryNode<{ TavlaModel: TavlaModel; TavlaRender: TavlaRender }>;

/** Name of the registry function on the page's global object. */
export const LOADER_NAME = '__pennetScriptLoader';

/** Gives the outside modules that a unit needs, by key. */
export type Resolver = (key: string) => unknown;

export interface UnitExports {
  'tavla-model': TavlaModel;
  'tavla-render': TavlaRender;
}

export interface ScriptLoader {
  (unitName: string): Resolver;
  (versionedId: string, exports: UnitExports | undefined, error?: unknown): void;
}

type Registration = { exports: UnitExports } | { error: unknown };

function nodeOf({ 'tavla-model': model, 'tavla-render': render }: UnitExports): UnitNode {
  const { root, descriptor } = model.default;
  return {
    libraryClass: root as unknown as LibraryNode['libraryClass'],
    modules: { TavlaModel: model, TavlaRender: render },
    appVersion: descriptor.version,
  };
}

/**
 * Makes the function that fetches the model and its renderers when a room first needs them. `loadUnit`
 * runs the unit, which hands its exports to the registry function.
 */
export function createLibraryNodeFetcher(
  modules: Readonly<Record<string, unknown>>,
  loadUnit: () => Promise<unknown>,
): () => Promise<UnitNode> {
  let registration: Registration | undefined;

  const resolve: Resolver = (key) => {
    if (!Object.hasOwn(modules, key)) throw new Error(`unknown module "${key}"`);
    return modules[key];
  };
  const register = (...[, exports, error]: [string, UnitExports?, unknown?]): Resolver | void => {
    if (exports) registration = { exports };
    else if (error !== undefined) registration = { error };
    else return resolve;
  };

  return async () => {
    if (!registration || 'error' in registration) {
      registration = undefined;
      Object.assign(globalThis, { [LOADER_NAME]: register });
      await loadUnit();
    }
    // `loadUnit` has changed it.
    const result = registration as Registration | undefined;
    if (!result) throw new Error('the drawing model has not registered itself');
    if ('error' in result) throw new Error('the drawing model cannot be loaded', { cause: result.error });
    return nodeOf(result.exports);
  };
}
