import { getVideoTrackResolution, type VideoResolution } from '../capture/video-resolution';

/** Measures the frame size of a track whose source may change. The last measurement counts. */
export class SizeProbe {
  private running?: AbortController;

  constructor(private readonly onSize: (size: VideoResolution) => void) {}

  measure(track: MediaStreamTrack): void {
    this.stop();
    this.running = new AbortController();
    // Without a frame there is no size, and whoever needs one reckons with that.
    getVideoTrackResolution(track, this.running.signal).then(this.onSize, () => {});
  }

  stop(): void {
    this.running?.abort();
  }
}
