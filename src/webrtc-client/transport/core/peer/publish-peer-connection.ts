/*
 * Sends the local tracks of a connection and keeps, for each kind, the track and its sender, plus
 * the transceiver under unified plan. `addTrack` and `removeTrack` change these records together,
 * and the other methods rely on them. `replaceTrack` swaps the track within its sender where the
 * browser can; otherwise it removes and adds, and its result tells callers to negotiate. The
 * encoding setters go through `changeParameters`, which runs changes to one sender in order, and
 * they need a track of their kind to have been added before.
 */
import {
  CapabilityFlags,
  ErrorCode,
  errorText,
  isChromeEngine,
  logger,
  type MediaKind,
  OrvanaRTCError,
  SdkParameters,
} from '../../../foundation';
import type { DegradationPreference } from './degradation';
import { kindOf, PeerConnectionWrapper, throughHook } from './peer-connection';
import { changeFirstEncoding, changeParameters, isPriority, type VideoEncoding } from './sender-encoding';

/** Sends at most one audio and one video track. */
export class PublishPeerConnection extends PeerConnectionWrapper {
  private readonly senders: Partial<Record<MediaKind, RTCRtpSender>> = {};
  private readonly transceivers: Partial<Record<MediaKind, RTCRtpTransceiver>> = {};

  override setOfferSDP(sdp: string): Promise<void> {
    // The hook comes last, so the browser gets its text and not the caller's.
    return super.setOfferSDP(throughHook(SdkParameters.CUSTOM_PUB_OFFER_MODIFIER, sdp));
  }

  override setAnswerSDP(sdp: string): Promise<void> {
    return super.setAnswerSDP(throughHook(SdkParameters.CUSTOM_PUB_ANSWER_MODIFIER, sdp));
  }

  /**
   * This is the browser's own text, with the hook's changes and the candidates gathered so far, so
   * it can differ from the string passed to `setOfferSDP`.
   */
  getOfferSDP(): RTCSessionDescription | null {
    return this.pc.localDescription;
  }

  getAnswerSDP(): RTCSessionDescription | null {
    return this.pc.remoteDescription;
  }

  sends(kind: string): boolean {
    return !!this.trackOf(kind);
  }

  stopSending(kind: MediaKind): void {
    // A kind that isn't sent is passed over here, since `removeTrack` would throw for want of a
    // sender.
    const track = this.trackOf(kind);
    if (track) this.removeTrack(track);
  }

  /** Takes back an offer that got no usable answer. */
  async rollBackOffer(): Promise<void> {
    // In `stable` there is nothing to take back, and the browser would refuse the rollback.
    if (this.pc.signalingState === 'have-local-offer')
      await this.pc.setLocalDescription({ type: 'rollback' });
  }

  async addTrack(track: MediaStreamTrack): Promise<void> {
    const kind = kindOf(track);
    // Checked before anything changes, so a refused track leaves the one in use untouched.
    if (this.trackOf(kind)) throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, "Can't add multiple stream");
    this.mediaStream.addTrack(track);
    if (CapabilityFlags.supportUnifiedPlan) {
      const transceiver = await this.transceiverFor(track);
      this.transceivers[kind] = transceiver;
      this.senders[kind] = transceiver.sender;
    } else this.senders[kind] = this.pc.addTrack(track, this.mediaStream);
    this.keep(kind, track);
  }

  async addStream(stream: MediaStream): Promise<void> {
    // A second track of the same kind makes this reject, while the tracks before it stay added.
    for (const track of stream.getTracks()) await this.addTrack(track);
  }

  /** The inactive section that remains is taken by the next track of the kind. */
  removeTrack(track: MediaStreamTrack): void {
    const kind = kindOf(track);
    // The search goes by the track that a sender still holds, so it must come before
    // `pc.removeTrack`, which empties the sender. If none is found it throws here, before anything
    // has changed.
    const sender = this.getSender(kind);
    this.mediaStream.removeTrack(track);
    try {
      this.pc.removeTrack(sender);
    } catch {
      logger.warning(`[pc-${this.ID}] remove track error, ignore`);
    }
    const transceiver = this.transceivers[kind];
    // The browser's own removal only takes the sending half away and leaves `recvonly`.
    // `transceiverFor` looks for `inactive`, so without this line each new track would add another
    // section to the offer.
    if (transceiver) transceiver.direction = 'inactive';
    delete this.transceivers[kind];
    delete this.senders[kind];
    this.keep(kind, undefined);
  }

  /** True: the browser could only remove and add, so the change has to be negotiated. */
  async replaceTrack(track: MediaStreamTrack): Promise<boolean> {
    const kind = kindOf(track);
    if (!CapabilityFlags.supportReplaceTrack) return this.exchangeSender(track);
    const sender = this.getSender(kind);
    const old = this.trackOf(kind);
    if (old) this.mediaStream.removeTrack(old);
    this.mediaStream.addTrack(track);
    try {
      // Closing ends this wait even if the browser's promise never settles. The catch then returns
      // false, as there is nothing left to negotiate on this connection.
      await this.untilClosed(sender.replaceTrack(track));
    } catch (error) {
      // The next connection sends what the track then holds.
      if (this.isClosed) return false;
      throw new OrvanaRTCError(ErrorCode.SENDER_REPLACE_FAILED, errorText(error));
    }
    this.keep(kind, track);
    return false;
  }

  getSender(kind: MediaKind): RTCRtpSender {
    const senders = CapabilityFlags.supportUnifiedPlan
      ? this.pc.getTransceivers().map(({ sender }) => sender)
      : this.pc.getSenders();
    // A sender whose track was taken away holds null and isn't found, even though its transceiver
    // remains.
    const sender = senders.find(({ track }) => track?.kind === kind);
    if (!sender) throw new OrvanaRTCError(ErrorCode.SENDER_NOT_FOUND);
    return sender;
  }

  /** The browser forgets the packets' priority with each offer. */
  onOfferSettled(): void {
    const networkPriority = SdkParameters.DSCP_TYPE;
    if (!isChromeEngine() || !networkPriority) return;
    const warn = (kind: MediaKind) => (error: unknown) =>
      logger.debug(`set ${kind} sender\`s network priority failed`, errorText(error));
    // Neither call is awaited: a refusal ends in a debug line and can't disturb the negotiation
    // that has just finished.
    if (this.senders.audio) this.setAudioRtpEncodingParameters({ networkPriority }).catch(warn('audio'));
    if (this.senders.video) this.setVideoRtpEncodingParameters({ networkPriority }).catch(warn('video'));
  }

  /** What the browser gives up first when the line or the machine is too slow. */
  async setRtpSenderParameters(_parameters: object, preference: DegradationPreference): Promise<void> {
    // With no video sender, or when the browser refuses, the call still resolves, so callers can't
    // tell from it whether the preference took hold.
    const sender = this.senders.video;
    if (!sender) return;
    try {
      await changeParameters(sender, (parameters) => (parameters.degradationPreference = preference));
    } catch (error) {
      logger.debug(`[${this.ID}] ignore RtpSender.setParameters`, errorText(error));
    }
  }

  async setVideoRtpEncodingParameters(wanted: VideoEncoding): Promise<RTCRtpSendParameters> {
    const sender = this.senders.video;
    const fail = (text: string) => new OrvanaRTCError(ErrorCode.LOW_STREAM_ENCODING_ERROR, text);
    if (!sender) throw fail('Low stream has no video sender.');
    if (isPriority(wanted.networkPriority))
      logger.debug('set video sender network quality:', wanted.networkPriority);
    // The error is made beforehand but thrown only if the sender has no encoding. Missing and zero
    // values are left out: `{ maxBitrate: 500000, maxFramerate: 0 }` changes the bitrate and keeps
    // the frame rate.
    return changeFirstEncoding(sender, wanted, fail('Low stream RtpEncodingParameters is empty.'));
  }

  async setAudioRtpEncodingParameters(wanted: { networkPriority: string }): Promise<RTCRtpSendParameters> {
    const sender = this.senders.audio;
    const fail = (text: string) => new OrvanaRTCError(ErrorCode.SET_ENCODING_PARAMETER_ERROR, text);
    if (!sender) throw fail('pc has no audio sender.');
    if (isPriority(wanted.networkPriority))
      logger.debug('set audio sender network quality:', wanted.networkPriority);
    return changeFirstEncoding(sender, wanted, fail('pc RtpEncodingParameters is empty.'));
  }

  private async transceiverFor(track: MediaStreamTrack): Promise<RTCRtpTransceiver> {
    // The kind is read from the receiver, which has a track from the start; the sender of an idle
    // transceiver has lost its own.
    const idle = this.pc
      .getTransceivers()
      .find(({ direction, receiver }) => direction === 'inactive' && receiver.track.kind === track.kind);
    if (!idle) return this.pc.addTransceiver(track, { direction: 'sendrecv', streams: [this.mediaStream] });
    // Set before the wait below, so that no other search takes the same transceiver meanwhile.
    idle.direction = 'sendrecv';
    await idle.sender.replaceTrack(track);
    return idle;
  }

  private async exchangeSender(track: MediaStreamTrack): Promise<true> {
    const old = this.trackOf(kindOf(track));
    if (!old) throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'can not find replaced track');
    // Removal comes first because `addTrack` refuses a kind that still has a track. Under unified
    // plan it also frees the transceiver that `addTrack` then takes again.
    this.removeTrack(old);
    await this.addTrack(track);
    return true;
  }

  /**
   * Whatever isn't `audio` is taken for video.
   */
  private trackOf(kind: string): MediaStreamTrack | undefined {
    return kind === 'audio' ? this.audioTrack : this.videoTrack;
  }

  private keep(kind: MediaKind, track: MediaStreamTrack | undefined): void {
    this[kind === 'audio' ? 'audioTrack' : 'videoTrack'] = track;
  }
}
