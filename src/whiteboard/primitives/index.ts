/** The plain values that every layer of the whiteboard speaks in. */
export type { Color } from './color';
export { DeviceType } from './device-type';
export type { Point, Rectangle, Size } from './geometry';
export type { LogWriter } from './log-writer';
