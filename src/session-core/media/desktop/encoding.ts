import { VideoDimensions } from '../options';

/** The full form of the engine's encoder settings. What is -1 or 0 is the engine's choice. */
export class NativeEncoderConfiguration {
  constructor(
    readonly dimensions = new VideoDimensions(),
    readonly frameRate = 15,
    readonly minFrameRate = -1,
    readonly bitrate = 0,
    readonly minBitrate = -1,
    readonly orientationMode = 0,
    readonly degradationPreference = 0,
    readonly mirrorMode = 0,
  ) {}
}
