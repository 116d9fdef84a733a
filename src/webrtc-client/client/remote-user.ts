import type { MediaKind, Uid } from '../foundation';
import type { RemoteAudioTrack, RemoteVideoTrack } from '../media';
import type { ReceivedUser } from '../transport';

/** Somebody else in the channel. A kind of media is there while it is sent, enabled and not muted. */
export class RemoteUser implements ReceivedUser {
  _audio_muted_ = false;
  _video_muted_ = false;
  _audio_enabled_ = true;
  _video_enabled_ = true;
  _audio_added_ = false;
  _video_added_ = false;

  // What the gateway has confirmed since the last reconnection began.
  _trust_in_room_ = true;
  _trust_audio_enabled_state_ = true;
  _trust_video_enabled_state_ = true;
  _trust_audio_mute_state_ = true;
  _trust_video_mute_state_ = true;
  _trust_stream_added_state_ = true;

  /** Set by the connection that receives the user. */
  _audioTrack?: RemoteAudioTrack;
  _videoTrack?: RemoteVideoTrack;

  constructor(
    readonly uid: Uid,
    /** The user's number inside the gateway. */
    public _uintid: number,
  ) {}

  get hasAudio(): boolean {
    return this._audio_enabled_ && !this._audio_muted_ && this._audio_added_;
  }

  get hasVideo(): boolean {
    return this._video_enabled_ && !this._video_muted_ && this._video_added_;
  }

  /** The tracks while the user sends that kind. */
  get audioTrack(): RemoteAudioTrack | undefined {
    return this.hasAudio ? this._audioTrack : undefined;
  }

  get videoTrack(): RemoteVideoTrack | undefined {
    return this.hasVideo ? this._videoTrack : undefined;
  }

  _has(kind: MediaKind): boolean {
    return kind === 'audio' ? this.hasAudio : this.hasVideo;
  }

  /** A reconnection has begun: everything has to be confirmed anew. */
  _distrust(): void {
    this._trust_in_room_ = false;
    this._trust_audio_enabled_state_ = false;
    this._trust_video_enabled_state_ = false;
    this._trust_audio_mute_state_ = false;
    this._trust_video_mute_state_ = false;
    this._trust_stream_added_state_ = false;
  }
}
