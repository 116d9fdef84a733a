/** The volume that leaves the sound as it is. */
export const UNCHANGED_VOLUME = 100;
/** Samples per block of a frame callback. */
export const FRAME_SIZE = 4096;
/** ms; a volume slider that is dragged makes one record. */
export const VOLUME_REPORT_INTERVAL = 300;
