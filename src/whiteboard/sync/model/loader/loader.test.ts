import { afterEach, expect, it, vi } from 'vitest';
import type { Resolver } from '../../engine/index';
import * as TavlaModel from '../index';
import { createLibraryNodeFetcher, LOADER_NAME, type TavlaRender } from './script-loader';
import { registerUnit } from './unit';

afterEach(() => void Reflect.deleteProperty(globalThis, LOADER_NAME));

const render = { TavlaModel } as unknown as TavlaRender;
const entry = (resolve: Resolver) => {
  resolve('pilvo');
  return { 'tavla-model': TavlaModel, 'tavla-render': render };
};

it('fetches the model once, when a room needs it', async () => {
  const loadUnit = vi.fn<() => Promise<void>>(async () => registerUnit(entry));
  const fetchNode = createLibraryNodeFetcher({ pilvo: {} }, loadUnit);
  expect(loadUnit).not.toHaveBeenCalled();
  const node = await fetchNode();
  expect(node).toMatchObject({ libraryClass: TavlaModel.ApplianceManager, appVersion: '2.6.2' });
  expect(node.modules.TavlaRender.TavlaModel).toBe(node.modules.TavlaModel);
  await fetchNode();
  expect(loadUnit).toHaveBeenCalledTimes(1);
});

it('tells why a unit could not load, and tries again with the next room', async () => {
  const modules: Record<string, unknown> = {};
  const fetchNode = createLibraryNodeFetcher(modules, async () => registerUnit(entry));
  const failure: unknown = await fetchNode().catch((error: unknown) => error);
  expect(failure).toMatchObject({ cause: new Error('unknown module "pilvo"') });
  modules.pilvo = {};
  await expect(fetchNode()).resolves.toBeDefined();
});

it('a unit without a registry says so and registers nothing', () => {
  const load = vi.fn<typeof entry>();
  expect(() => registerUnit(load)).toThrow('invalid window.__pennetScriptLoader');
  expect(load).not.toHaveBeenCalled();
});
