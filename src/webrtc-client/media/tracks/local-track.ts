import {
  ErrorCode,
  errorText,
  LocalTrackEvent,
  logger,
  OrvanaRTCError,
  PromiseMutex,
  safeEmitAsInvoker,
  safeEmitAsPromise,
  TrackInternalEvent,
  type LocalAudioTrackStats,
  type LocalVideoTrackStats,
  type OptimizationMode,
  type Question,
} from '../../foundation';
import { Track } from './track';
import type { TrackProcessor } from './track-processor';

export interface LocalTrackEvents {
  'track-ended': [];
  'source-state-change': [state: string];
  'beauty-effect-overload': [];
  '@need_renegotiate': Question;
  '@need_replace_track': Question<[track: MediaStreamTrack]>;
  '@need_close': [];
  '@need_add_track': Question<[track: LocalTrack]>;
  '@need_remove_track': Question<[track: LocalTrack]>;
  '@need_sid': Question<[], string>;
  '@set_optimization_mode': Question<[mode: OptimizationMode]>;
  '@get_stats': Question<[], LocalAudioTrackStats | LocalVideoTrackStats>;
  '@need_reset_remote_sdp': Question;
}

interface Switch {
  /** What the log says of its end. */
  texts?: { success: string; error: string };
  /** What there is to do beside the media track's own flag. */
  change?: () => Promise<void>;
  /** After a refusal by the channel. */
  undo: () => void;
}

/**
 * A track that can be published. It never calls the connection that sends it: it asks through its
 * own events, and goes on at once when nobody listens. So it behaves alike, published or not.
 */
export abstract class LocalTrack extends Track<LocalTrackEvents> {
  _enabled = true;
  /** What the latest switch has asked for. `_enabled` follows when its turn comes. */
  _isWanted = true;
  _isClosed = false;
  private readonly _enabledMutex: PromiseMutex;
  private _trackProcessors: TrackProcessor[] = [];
  /** How often it was really switched. */
  private _switches = 0;

  constructor(track: MediaStreamTrack, trackId?: string) {
    super(track, trackId);
    this._enabledMutex = new PromiseMutex(this.getTrackId());
    track.addEventListener('ended', this._handleTrackEnded);
  }

  /** Ends local playback; capture and sending go on. */
  abstract stop(): void;
  /** Points the local player at the current media track. */
  protected abstract _updatePlayerSource(): void;

  /** A disabled track is taken out of the channel. Its capture stays open and gives nothing. */
  async setEnabled(enabled: boolean): Promise<void> {
    await this._switchEnabled(enabled, { undo: () => (this._enabled = !enabled) });
  }

  /** The capture device's name. */
  getTrackLabel(): string {
    return this._originMediaStreamTrack.label;
  }

  /**
   * Releases the device. The track can't be used again; its stopped media tracks stay known, for
   * a connection finds what it has to remove by them.
   */
  close(): void {
    if (this._isClosed) return;
    this._isClosed = true;
    this.stop();
    for (const processor of this._trackProcessors) processor.destroy();
    this._trackProcessors = [];
    this._originMediaStreamTrack.removeEventListener('ended', this._handleTrackEnded);
    this._originMediaStreamTrack.stop();
    this._mediaStreamTrack.stop();
    logger.debug(`[${this.getTrackId()}] close`);
    this.emit(TrackInternalEvent.NEED_CLOSE);
  }

  async _registerTrackProcessor(processor: TrackProcessor): Promise<void> {
    if (this._trackProcessors.includes(processor)) return;
    const previous = this._trackProcessors.at(-1);
    this._trackProcessors.push(processor);
    processor.onOutputChange = () => this._sendAndPlay(processor.output ?? this._originMediaStreamTrack);
    if (previous)
      previous.onOutputChange = async () => {
        if (previous.output) await processor.setInput(previous.output);
      };
    await processor.setInput(previous?.output ?? previous?.input ?? this._originMediaStreamTrack);
  }

  _getOutputFromProcessors(): MediaStreamTrack {
    const last = this._trackProcessors.at(-1);
    return last?.output ?? last?.input ?? this._originMediaStreamTrack;
  }

  /** Puts another capture in place of the current one, for whoever plays and sends the track too. */
  async _updateOriginMediaStreamTrack(track: MediaStreamTrack, stopOld: boolean): Promise<void> {
    if (!this._replaceOrigin(track, stopOld)) return;
    await this._trackProcessors[0]?.setInput(track);
    await this._sendAndPlay(this._getOutputFromProcessors());
  }

  /** False when the track is the origin already. */
  protected _replaceOrigin(track: MediaStreamTrack, stopOld: boolean): boolean {
    const old = this._originMediaStreamTrack;
    if (track === old) return false;
    old.removeEventListener('ended', this._handleTrackEnded);
    if (stopOld) old.stop();
    track.addEventListener('ended', this._handleTrackEnded);
    track.contentHint = old.contentHint;
    this._originMediaStreamTrack = track;
    return true;
  }

  protected async _sendAndPlay(track: MediaStreamTrack): Promise<void> {
    this._mediaStreamTrack = track;
    this._updatePlayerSource();
    await safeEmitAsPromise(this, TrackInternalEvent.NEED_REPLACE_TRACK, track);
  }

  /** One change at a time: of the device, of its format, and of whether it is open. */
  protected async _inTurn<T>(change: () => Promise<T>): Promise<T> {
    this._checkOpen();
    const unlock = await this._enabledMutex.lock();
    try {
      this._checkOpen();
      return await change();
    } finally {
      unlock();
    }
  }

  /**
   * The latest switch wins, and "off" holds at once, whatever is under way. The client publishes or
   * unpublishes the track out of turn: without a connection that may take for ever.
   */
  protected async _switchEnabled(enabled: boolean, { change, undo, texts }: Switch): Promise<void> {
    this._checkOpen();
    const { success, error: failure } = texts ?? {
      success: `setEnabled to ${enabled} success`,
      error: `setEnabled to ${enabled} error`,
    };
    this._isWanted = this._originMediaStreamTrack.enabled = enabled;
    const tag = `[${this.getTrackId()}]`;
    if (enabled !== this._enabled) logger.info(`${tag} start setEnabled`, enabled);
    try {
      const isChanged = await this._inTurn(async () => {
        if (enabled === this._enabled || enabled !== this._isWanted) return false;
        await change?.();
        this._enabled = enabled;
        this._switches++;
        return true;
      });
      if (!isChanged || enabled !== this._isWanted) return;
      await this._askToSend(enabled, undo);
    } catch (error) {
      logger.error(`${tag} ${failure}`, errorText(error));
      throw error;
    }
    logger.info(`${tag} ${success}`);
  }

  /** The same for a track with a device of its own, which is released while the track is disabled. */
  protected _switchDevice(
    enabled: boolean,
    open: () => Promise<void>,
    texts?: Switch['texts'],
  ): Promise<void> {
    const release = () => this._originMediaStreamTrack.stop();
    return this._switchEnabled(enabled, {
      texts,
      change: async () => (enabled ? open() : release()),
      undo: () => {
        release();
        this._enabled = false;
      },
    });
  }

  /** Null while nobody sends the track. */
  protected _askForStats() {
    return safeEmitAsInvoker(this, TrackInternalEvent.GET_STATS);
  }

  protected _checkOpen(): void {
    if (this._isClosed)
      throw new OrvanaRTCError(ErrorCode.INVALID_OPERATION, `[${this.getTrackId()}] track is closed`);
  }

  private async _askToSend(enabled: boolean, undo: () => void): Promise<void> {
    const question = enabled ? TrackInternalEvent.NEED_ADD_TRACK : TrackInternalEvent.NEED_REMOVE_TRACK;
    const { _switches } = this;
    try {
      await safeEmitAsPromise(this, question, this);
    } catch (error) {
      // A later switch has its own way of ending.
      if (this._switches === _switches) undo();
      throw error;
    }
  }

  private readonly _handleTrackEnded = (): void => {
    logger.debug(`[${this.getTrackId()}] track ended`);
    this.emit(LocalTrackEvent.TRACK_ENDED);
  };
}
