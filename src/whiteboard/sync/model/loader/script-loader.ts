import { defineModulesLoader, type LibraryNode } from '../../engine/index';

/** The model half of the unit that is loaded at run time. */
export type TavlaModel = typeof import('../index');

/** The drawing half, as far as the loader knows it: the renderers stand above the model. */
export interface TavlaRender {
  TavlaModel: TavlaModel;
}

type UnitNode = LibraryNode<{ TavlaModel: TavlaModel; TavlaRender: TavlaRender }>;

/** Name of the registry function on the page's global object. */
export const LOADER_NAME = '__pennetScriptLoader';

export interface UnitExports {
  'tavla-model': TavlaModel;
  'tavla-render': TavlaRender;
}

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
  const load = defineModulesLoader<UnitExports>({
    name: LOADER_NAME,
    what: 'the drawing model',
    modules,
    loadUnit,
  });
  return async () => nodeOf(await load());
}
