/** Needs nothing else of the whiteboard, so whoever only uploads doesn't load that. */
export { LegacyPPTConverterImplement } from './legacy-converter';
export { createPPTTask, PPTKind, PPTTaskStatus, PPTTaskStep } from './task';
