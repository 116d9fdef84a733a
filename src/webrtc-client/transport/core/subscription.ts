import type { Uid } from '../../foundation';
import type { RemoteAudioTrack, RemoteVideoTrack } from '../../media';

export interface SubscribeOptions {
  audio: boolean;
  video: boolean;
}

/** What a connection needs of the user whom it receives. The users themselves are the client's, a layer above. */
export interface ReceivedUser {
  readonly uid: Uid;
  /** The user's number inside the gateway. */
  _uintid: number;
  _audioTrack?: RemoteAudioTrack;
  _videoTrack?: RemoteVideoTrack;
  /** The tracks while the user sends that kind. */
  readonly audioTrack?: RemoteAudioTrack;
  readonly videoTrack?: RemoteVideoTrack;
}
