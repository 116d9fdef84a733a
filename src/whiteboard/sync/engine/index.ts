/**
 * The sync engine: a model that is replicated to all members of a room, and the connection that carries it.
 *
 * Writing a model: see `Synced`, and `testing/small-model.ts` for a whole small one.
 * - One class for each kind of object, declared with `declareClass`; the root's public methods are the
 *   operations, and `createLibrary` makes them callable from outside.
 * - Operations run on every client, and here perhaps several times. So they use no clock, no random
 *   number, no page and no state outside their fields; `strict()` (strict.ts) makes tests notice.
 * - Lists and records are replaced, never changed in place; arguments are plain data.
 * - `simulate` (testing/simulation.ts) lets members on bad lines use the operations at random and
 *   compares their boards.
 *
 * Reading a model: any field may be read at any time; a mobx reaction that reads it runs again when the
 * value has changed. Connecting: `PilvoApp.createVennor`. Replaying: `PilvoApp.createReconstructor`.
 */
export { isPilvoWrappedObjectAccessible } from './batch';
export { getPilvoAppConfigs } from './connection/app-configs';
export { NetState } from './connection/net-state';
export { PilvoApp, type PilvoAppOptions } from './connection/pilvo-app';
export type { VennorImplement } from './connection/vennor';
export {
  VennorPhase,
  type ConnectionStatistics,
  type EventWithDescription,
  type VennorCallbacks,
  type VennorConnectOptions,
} from './connection/vennor-options';
export type { ReconnectionOptions } from './connection/web-socket-session';
export {
  AdminObserverId,
  Environment,
  EventPhase,
  EventScope,
  getAuthorId,
  getEnvironment,
  getUser,
} from './context';
export {
  declareClass,
  event,
  findClassId,
  noEffects,
  withFields,
  type ClassDeclaration,
  type Decorator,
  type Member,
  type SyncedClass,
} from './declaration';
export { Image, type FiredEvent, type GeneratedAction, type ImageCallbacks } from './image';
export { createLibrary, formatOf, getLibrary, PilvoVersion, type ClassEntry, type Library } from './library';
export { QualityLoggerFactory, TavlaLoggerFactory, type LoggerOptions } from './logging/factories';
export type { Committer, Logger } from './logging/logger';
export { RoomRepoter, type QualityCommitters } from './logging/room-repoter';
export { copy } from './plain';
export { playerBufferFactory, PlayerBufferMode } from './playout/buffer-factory';
export type { ReplayRange } from './replay/fetcher';
export { writeSnapshot } from './snapshot';
export { Synced } from './synced';
export { AnimationFrameTicker, Delayer, InvokeFrequencyLimiter } from './timing';
