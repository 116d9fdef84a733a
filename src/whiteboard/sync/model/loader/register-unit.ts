import type { ModulesLoader, Resolver } from '../../engine/index';

/** Under which the page has the function that loads the unit. */
export const LOADER_NAME = '__pennetScriptLoader';
const UNIT_NAME = 'link.pennet/tavla-model-render';
const VERSIONED_ID = `${UNIT_NAME}/2.6.2-2.13.3.8a36f73f33478bc5a7336d8d16f61f31`;

/** Hands the exports of the model and its renderers to the page's loader; a failure is told there too. */
export function registerUnit(entry: (resolve: Resolver) => object): void {
  const load = (globalThis as { [LOADER_NAME]?: ModulesLoader })[LOADER_NAME];
  if (typeof load !== 'function') throw new Error(`invalid window.${LOADER_NAME}`);
  try {
    load(VERSIONED_ID, entry(load(UNIT_NAME)));
  } catch (error) {
    load(VERSIONED_ID, undefined, error);
  }
}
