import { ErrorCode, logger, OrvanaRTCError, type MediaKind } from '../../foundation';

/** Stands between a captured track and what is sent and played of it. */
export abstract class TrackProcessor {
  abstract readonly kind: MediaKind;
  input?: MediaStreamTrack;
  /** Set by the track; the processor awaits it after each change of `output`. */
  onOutputChange?: () => Promise<void>;
  private _output?: MediaStreamTrack;

  abstract destroy(): void;
  protected abstract _setInput(track: MediaStreamTrack): Promise<void>;
  protected abstract _removeInput(): void;

  /** None while the processor is off: its input goes on unchanged. */
  get output(): MediaStreamTrack | undefined {
    return this._output;
  }

  async setInput(track: MediaStreamTrack): Promise<void> {
    if (track === this.input) return;
    if (track.kind !== this.kind) throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR);
    if (this.input) this.removeInput();
    this.input = track;
    await this._setInput(track);
  }

  removeInput(): void {
    this.input = undefined;
    this._removeInput();
  }

  async updateOutput(track?: MediaStreamTrack): Promise<void> {
    if (track === this._output) return;
    this._output = track;
    await this.onOutputChange?.();
  }

  /** Lets `stream` carry the output, or what `origin` has of this kind while there is none. */
  replaceOriginMediaStream(stream: MediaStream, origin: MediaStream): void {
    const firstOf = (media: MediaStream) => media.getTracks().find(({ kind }) => kind === this.kind);
    const [old, next] = [firstOf(stream), this.output ?? firstOf(origin)];
    if (old) stream.removeTrack(old);
    if (this.output) logger.debug(`replace ${this.output.kind} track to origin media stream`);
    if (next) stream.addTrack(next);
  }
}
