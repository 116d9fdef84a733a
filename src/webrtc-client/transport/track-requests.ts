/*
 * Carries out what local tracks ask for through events, on the connection of the publisher that
 * sends them. follow and unfollow add and remove the same handlers; each handler reads the
 * publisher's current state when it is called, so it acts on a replaced connection without being
 * registered again. Requests that take time report back through the answer and fail callbacks they
 * were given. Bitrate changes reapply the stored offer and answer, whereas a replaced track may
 * need a renegotiation with the gateway.
 */
import {
  errorText,
  type LocalAudioTrackStats,
  type LocalVideoTrackStats,
  logger,
  TrackInternalEvent,
} from '../foundation';
import { type LocalTrack, MixingAudioTrack } from '../media';
import { setRtpSenderParametersByTrackConfig } from './core/peer/degradation';
import type { PublishPeerConnection } from './core/peer/publish-peer-connection';
import { changeVideoBitrates } from './core/sdp/answer';
import type { LocalTrackPublisher } from './local-track-publisher';

type Answer<T = void> = (value: T) => void;
type Fail = (error: unknown) => void;

/** Answers what published tracks ask of the connection that sends them. */
export class TrackRequests {
  constructor(private readonly publisher: LocalTrackPublisher) {}

  follow(track: LocalTrack): void {
    this.listen(track, 'on');
  }

  unfollow(track: LocalTrack): void {
    this.listen(track, 'off');
  }

  /**
   * One list serves both directions, so what follow adds unfollow can remove. That relies on the
   * handlers being arrow-function fields: each is one function object for the life of the
   * instance, which "off" needs to find it.
   */
  private listen(track: LocalTrack, action: 'on' | 'off'): void {
    track[action](TrackInternalEvent.NEED_RESET_REMOTE_SDP, this.handleResetRemoteSdp);
    // The low stream's copy belongs to its connection alone.
    if (this.publisher.isLowStreamConnection) return;
    track[action](TrackInternalEvent.NEED_RENEGOTIATE, this.handleStreamRenegotiate);
    track[action](TrackInternalEvent.NEED_REPLACE_TRACK, this.handleReplaceTrack);
    track[action](TrackInternalEvent.NEED_SESSION_ID, this.handleGetSessionID);
    if (track.trackMediaType === 'audio')
      return track[action](TrackInternalEvent.GET_STATS, this.handleGetLocalAudioStats);
    track[action](TrackInternalEvent.GET_STATS, this.handleGetLocalVideoStats);
    track[action](TrackInternalEvent.NEED_CLOSE, this.handleCloseVideoTrack);
    track[action](TrackInternalEvent.SET_OPTIMIZATION_MODE, this.handleSetOptimizationMode);
  }

  private readonly handleResetRemoteSdp = (answer: Answer, fail: Fail): void =>
    void this.resetRemoteSdp().then(answer, fail);

  private readonly handleReplaceTrack = (track: MediaStreamTrack, answer: Answer, fail: Fail): void =>
    void this.replaceTrack(track).then(answer, fail);

  /** A negotiation that is under way takes the new settings along. */
  private readonly handleStreamRenegotiate = (answer: Answer, fail: Fail): void => {
    // Answers at once, without waiting for that negotiation to end.
    if (this.publisher.connectionState !== 'connected') return answer();
    this.publisher.renegotiateWithGateway().then(answer, fail);
  };

  private readonly handleSetOptimizationMode = (_mode: unknown, answer: Answer, fail: Fail): void => {
    const { pc, videoTrack } = this.publisher;
    // With no video published there is nothing to set, which counts as success.
    if (!videoTrack) return answer();
    setRtpSenderParametersByTrackConfig(pc, videoTrack).then(answer, fail);
  };

  private readonly handleCloseVideoTrack = (): void =>
    this.publisher.lowStreamConnection?.videoTrack?.close();

  private readonly handleGetSessionID = (answer: Answer<string>): void => answer(this.publisher.joinInfo.sid);

  private readonly handleGetLocalAudioStats = (answer: Answer<LocalAudioTrackStats>): void => {
    const { statsCollector, connectionId } = this.publisher;
    answer(statsCollector.getLocalAudioTrackStats(connectionId));
  };

  private readonly handleGetLocalVideoStats = (answer: Answer<LocalVideoTrackStats>): void => {
    const { statsCollector, connectionId } = this.publisher;
    answer(statsCollector.getLocalVideoTrackStats(connectionId));
  };

  private async replaceTrack(track: MediaStreamTrack): Promise<void> {
    const { pc, audioTrack } = this.publisher;
    // While a MixingAudioTrack is published, a new audio track leaves the connection as it is, and
    // the request is still answered as done.
    if (track.kind === 'audio' && audioTrack instanceof MixingAudioTrack) return;
    // A connection that is being replaced: the next one sends what the track then holds.
    if (pc.isClosed || !pc.sends(track.kind)) return;
    // A truthy result means that the swap alone isn't enough. The track gets its answer only after
    // the renegotiation, and an error from either step reaches its fail callback.
    if (await pc.replaceTrack(track)) await this.publisher.renegotiateWithGateway();
  }

  private async resetRemoteSdp(): Promise<void> {
    // Held for the whole run, because the publisher may have another connection by the time an
    // await returns; the check in the catch must concern the one worked on.
    const { pc } = this.publisher;
    logger.info(`[pc-${pc.ID}] start reset remote sdp`);
    try {
      await pc.inTurn(() => this.changeBitrates(pc));
    } catch (error) {
      // An error on a connection closed meanwhile is dropped, so the track is answered rather than
      // failed.
      if (pc.isClosed) return;
      logger.error(`[pc-${pc.ID}] reset remote sdp error, `, errorText(error));
      throw error;
    }
  }

  /** The encoders take new bitrates only from an answer, and an answer only after an offer. */
  private async changeBitrates(pc: PublishPeerConnection): Promise<void> {
    const [offer, answer] = [pc.getOfferSDP()?.sdp, pc.getAnswerSDP()?.sdp];
    const limits = this.publisher.negotiatedVideo;
    // Before a first complete negotiation, or without negotiated video, there is nothing to
    // change.
    if (!offer || !answer || !limits) return;
    const changed = changeVideoBitrates(answer, limits);
    // An identical text means that no bitrate differs, so the connection is left untouched.
    if (changed === answer) return logger.debug(`[pc-${pc.ID}] remote sdp have no not changed`);
    await pc.setOfferSDP(offer);
    try {
      await pc.setAnswerSDP(changed);
    } catch (error) {
      // The offer set above still waits for an answer. Putting the former one back completes the
      // exchange with the old bitrates, and the error is then passed on.
      await pc.setAnswerSDP(answer);
      throw error;
    }
  }
}
