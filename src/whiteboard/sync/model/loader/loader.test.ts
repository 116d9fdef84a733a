/*
 * Checks both ends of the handover between a loaded unit and the page: registerUnit passes exports
 * or an error to a function on globalThis, and defineModulesLoader supplies such a function and
 * gives out what it received. The two meet only through the LOADER_NAME property. It is removed
 * after each test, so the last one finds a page without it.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { defineModulesLoader, type Resolver } from '../../engine/index';
import { LOADER_NAME, registerUnit } from './register-unit';

afterEach(() => void Reflect.deleteProperty(globalThis, LOADER_NAME));

const VERSIONED_ID = 'link.pennet/tavla-model-render/2.6.2-2.13.3.8a36f73f33478bc5a7336d8d16f61f31';
const entry = (resolve: Resolver) => ({ drawsWith: resolve('pennet-ppt') });

it('hands its exports to the page, or one report of what has stopped it', () => {
  const failure = new Error('no such module');
  const resolve = vi.fn<Resolver>(() => 'slides');
  const load = vi.fn<(...args: unknown[]) => Resolver>(() => resolve);
  Object.assign(globalThis, { [LOADER_NAME]: load });
  registerUnit(entry);
  resolve.mockImplementation(() => {
    throw failure;
  });
  // The throw now comes from inside entry, after the name was already asked for, so the versioned
  // id arrives with undefined and the error itself.
  registerUnit(entry);
  expect(load.mock.calls).toEqual([
    ['link.pennet/tavla-model-render'],
    [VERSIONED_ID, { drawsWith: 'slides' }],
    ['link.pennet/tavla-model-render'],
    [VERSIONED_ID, undefined, failure],
  ]);
});

it('gives a room the exports of a unit, or says why there are none', () => {
  const exportsOf = (modules: object) => {
    const getExports = defineModulesLoader(LOADER_NAME, { ...modules });
    registerUnit(entry);
    return getExports();
  };
  expect(exportsOf({ 'pennet-ppt': 'slides' })).toEqual({ drawsWith: 'slides' });
  const cause = new Error('unknown module "pennet-ppt"');
  expect(() => exportsOf({})).toThrow(expect.objectContaining({ cause }));
});

it('says so on a page without a loader', () => {
  expect(() => registerUnit(entry)).toThrow('invalid window.__pennetScriptLoader');
});
