/**
 * What the whiteboard's parts know of each other: records, enums and faces, no behaviour. The replicated
 * model, the screens, the room and the board store are all written against it.
 */
export * from './contract/enums';
export type * from './contract/records';
export type * from './contract/trigger';
export type * from './contract/screen';
export type * from './contract/displayer';
export type * from './contract/player';
export type * from './contract/library';
