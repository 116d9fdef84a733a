import { randomId, SdkEventEmitter, type MediaKind, type TrackHint } from '../../foundation';
import type { EventMap } from '../../../base/emitter';
import { reported } from '../reported';

const ID_DIGITS = 8;

export const newTrackId = () => randomId(ID_DIGITS, 'track-');

/** One media track of the browser under an id that stays while the media track behind it changes. */
export abstract class Track<E extends EventMap<E>> extends SdkEventEmitter<E> {
  abstract readonly trackMediaType: MediaKind;
  /** Marks for whoever sends the track. */
  _hints: TrackHint[] = [];
  /** What was captured or received. */
  _originMediaStreamTrack: MediaStreamTrack;
  /** What is sent and played: the origin, or what processors or the audio graph make of it. */
  _mediaStreamTrack: MediaStreamTrack;

  constructor(
    track: MediaStreamTrack,
    private readonly _ID = newTrackId(),
  ) {
    super();
    this._originMediaStreamTrack = track;
    this._mediaStreamTrack = track;
  }

  override toString(): string {
    return this._ID;
  }

  getTrackId(): string {
    return this._ID;
  }

  /** `skipReport` is for the client's own calls. */
  getMediaStreamTrack(skipReport = false): MediaStreamTrack {
    if (!skipReport) reported('GET_MEDIA_STREAM_TRACK', undefined, () => this._mediaStreamTrack.label);
    return this._mediaStreamTrack;
  }
}
