/** What the stores and the screens know of each other: types only. */
export type * from './contract/board';
export type * from './contract/class';
export type * from './contract/courseware';
export type * from './contract/events';
export type * from './contract/hooks';
export type * from './contract/launch';
export type * from './contract/media';
export type * from './contract/records';
export type * from './contract/scene';
export type * from './contract/tiles';
