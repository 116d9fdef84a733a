/** What a model that is loaded apart gets of the engine. It is handed over whole, so a page pays for each name. */
export { isPilvoWrappedObjectAccessible } from '../batch';
export {
  AdminObserverId,
  Environment,
  EventPhase,
  EventScope,
  getAuthorId,
  getEnvironment,
  getUser,
} from '../context';
export { declareClass, event, findClassId, noEffects, transient } from '../declaration';
export { createLibrary, formatOf, getLibrary, PilvoVersion } from '../library';
export { copy } from '../plain';
export { Synced } from '../synced';
export * from './accessors';
export { copyValue } from './values';
