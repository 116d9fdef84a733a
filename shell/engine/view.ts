import type { LocalVideoTrack, RemoteVideoTrack } from '../../src/webrtc-client';

interface Parts {
  element?: HTMLElement;
  track?: LocalVideoTrack | RemoteVideoTrack;
  fit: 'cover' | 'contain';
  isOn: boolean;
}

/** Shows a picture as soon as, and as long as, there are both an element and a track. */
export class View {
  private parts: Parts = { fit: 'cover', isOn: true };

  change(changes: Partial<Parts>): void {
    const before = this.parts;
    this.parts = { ...before, ...changes };
    const { element, track, fit, isOn } = this.parts;
    const isShown = element && isOn;
    if (track !== before.track || !isShown) before.track?.stop();
    if (isShown) track?.play(element, { fit });
  }

  /** Mode 0 fills the element, 1 shows the whole picture. */
  setContentMode(mode: 0 | 1): void {
    this.change({ fit: mode ? 'contain' : 'cover' });
  }
}
