import type { RemoteAudioTrack } from '../../webrtc-client';

export interface VideoPlayOptions {
  fit?: 'cover' | 'contain' | 'fill';
}

/** A local or a remote track of the WebRTC client, as far as renderers and stores touch it. */
export interface VideoTrack {
  readonly isPlaying: boolean;
  play(element: HTMLElement | string, options?: VideoPlayOptions): void;
  stop(): void;
  getTrackId(): string;
}

export interface RemoteUser {
  uid: number;
  videoTrack?: VideoTrack;
  audioTrack?: RemoteAudioTrack;
}
