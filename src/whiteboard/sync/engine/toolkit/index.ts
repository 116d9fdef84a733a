/**
 * The engine's services as plain functions, for code that is not linked against its classes (a model that
 * is loaded apart, a tool that works on snapshots), and the small pieces that go with them. A page gets only
 * those that it uses: nothing here may do anything when it is imported.
 */
export {
  __context,
  baseClass,
  caller,
  creator,
  getter,
  remover,
  setter,
  unwrapper,
  wrapper,
  wrapSuperClass,
} from './accessors';
export {
  AccessUpdaterKind,
  BasePilvoBuffer,
  ForwardMode,
  getKindWithAccessUpdaterBuffer,
  MD5BinaryLength,
  MD5ZeroBinary,
} from './buffers';
export { wrapCallbacks } from './callbacks';
export { contextStack } from './context-stack';
export { createIdentifierGenerator, createV0IdentifierGenerator, idGeneratorWithFrame } from './identifiers';
export { ImageFactory } from './image-factory';
export { defineModulesLoader, type ModulesLoader, type Resolver } from './modules-loader';
export { StateObserverAdapter } from './observer-adapter';
export {
  carryObject,
  createArrayProxy,
  createFlatObjectProxy,
  liveView,
  ProxyKey,
  wrapObject,
} from './proxies';
export { createFrameSerialization, createSnapshotManager } from './serialization';
export { copyValue, copyValueAndFreeze, deepCopyObject, deepFreezeObject, valueWithDefault } from './values';
