/*
 * Receives media and passes on what arrives: tracks through `onTrack`, and the first received and
 * decoded media through callbacks fed by the stats filter. The constructor asks for both kinds, so
 * the first offer can already be made without further setup. Closing silences the track handler
 * and stops the tracks before the connection itself goes.
 */
import { CapabilityFlags, SdkParameters } from '../../../foundation';
import type { PeerConnectionSpec } from './ice-configuration';
import { kindOf, PeerConnectionWrapper, throughHook } from './peer-connection';

/** Receives one audio and one video track. */
export class SubscribePeerConnection extends PeerConnectionWrapper {
  onTrack?: (track: MediaStreamTrack, stream?: MediaStream) => void;
  onFirstAudioReceived?: () => void;
  onFirstAudioDecoded?: () => void;
  onFirstVideoReceived?: () => void;
  onFirstVideoDecoded?: (width: number, height: number) => void;

  constructor(spec: PeerConnectionSpec) {
    super(spec);
    const filter = this._statsFilter;
    // Each callback is looked up only when its event comes, as the owner can set it only after
    // construction.
    filter.onFirstAudioReceived = () => this.onFirstAudioReceived?.();
    filter.onFirstAudioDecoded = () => this.onFirstAudioDecoded?.();
    filter.onFirstVideoReceived = () => this.onFirstVideoReceived?.();
    filter.onFirstVideoDecoded = (width, height) => this.onFirstVideoDecoded?.(width, height);
    // A connection that sends nothing would otherwise offer no media sections to answer.
    if (CapabilityFlags.supportUnifiedPlan)
      for (const kind of ['audio', 'video']) this.pc.addTransceiver(kind, { direction: 'recvonly' });
    else this.offerOptions = { offerToReceiveAudio: true, offerToReceiveVideo: true };
    this.pc.ontrack = ({ track, streams }) => {
      // Kept before the callback runs, so its handler can already read the track from the
      // connection.
      this[`${kindOf(track)}Track`] = track;
      this.onTrack?.(track, streams[0]);
    };
  }

  override setOfferSDP(sdp: string): Promise<void> {
    return super.setOfferSDP(throughHook(SdkParameters.CUSTOM_SUB_OFFER_MODIFIER, sdp));
  }

  override setAnswerSDP(sdp: string): Promise<void> {
    return super.setAnswerSDP(throughHook(SdkParameters.CUSTOM_SUB_ANSWER_MODIFIER, sdp));
  }

  override close(): void {
    this.onTrack = undefined;
    this.pc.ontrack = null;
    this.audioTrack?.stop();
    this.videoTrack?.stop();
    super.close();
  }
}
