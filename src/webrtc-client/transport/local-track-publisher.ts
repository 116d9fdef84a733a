/*
 * Keeps the tracks that a client sends, the peer connection that carries them and the gateway's
 * view of both in step. Adding or removing a track changes the fields and the peer connection
 * first; the gateway learns of it by the first offer, or by a later one once connected.
 * `isOutOfDate` carries that need from a single track to the end of `addTracks`, so several tracks
 * share one exchange. Calls that arrive during an exchange wait for its end and then look at the
 * state afresh. Offers leave as events, whose listener has to supply the answer.
 */
import {
  CapabilityFlags,
  ConnectionEvent,
  emitAsPromise,
  ErrorCode,
  errorText,
  logger,
  OrvanaRTCError,
  StatsUploadKind,
  TrackHint,
  uniqueItems,
  type JoinInfo,
  type MediaKind,
  type VideoCodec,
  type VideoEncoderConfiguration,
} from '../foundation';
import { reporter } from '../foundation/reporting/event-reporter';
import { LocalAudioTrack, LocalTrack, LocalVideoTrack, MixingAudioTrack, type UplinkLimit } from '../media';
import { setRtpSenderParametersByTrackConfig } from './core/peer/degradation';
import { PublishPeerConnection } from './core/peer/publish-peer-connection';
import type { VideoEncoding } from './core/peer/sender-encoding';
import { alignAnswerDirections, fitAnswer } from './core/sdp/answer';
import { chooseCodecs, fitFirstOffer, fitLaterOffer } from './core/sdp/offer';
import type { StatsFilterResult } from './core/statistics/result';
import type { StatsCollector } from './core/statistics/stats-collector';
import { lowStreamOf, setLowStreamEncoding, type LowStreamParameter } from './low-stream';
import { codeOf, offerMessage, P2PConnection } from './p2p-connection';
import { audioRecord, bandwidthRecord, codecRecord, relatedRecord, videoRecord } from './publish-uploads';
import { TrackRequests } from './track-requests';
import { uplinkQuality } from './uplink-quality';

/** Ms until the uplink has settled after a track was added. */
const DETECTION_PERIOD = 8000;

/**
 * Sends the local tracks of one client: one video, and one audio into which several are mixed. The
 * low stream has a publisher of its own, with a reduced copy of the video.
 */
export class LocalTrackPublisher extends P2PConnection<PublishPeerConnection> {
  /**
   * What the peer connection carries: a single published track, or the mix once there have been
   * several.
   */
  audioTrack?: LocalAudioTrack;
  videoTrack?: LocalVideoTrack;
  lowStreamConnection?: LocalTrackPublisher;
  /**
   * Read when a video is added to a low stream's publisher, so a later change leaves the current
   * copy as it is.
   */
  lowStreamParameter?: LowStreamParameter;
  /**
   * True from the start of a connection until its outcome is reported, good or bad.
   */
  _waitingSuccessResponse = false;
  /** A track was added in the last 8 s: too early to judge the uplink. */
  detecting = false;
  /** Published and switched off: no other video may take its place. */
  private disabledVideoTrack?: LocalVideoTrack;
  /**
   * Kept from `addVideo` until the first offer is set. Undefined where the copy is already drawn
   * at its small size.
   */
  private lowStreamEncoding?: VideoEncoding;
  /** The gateway hasn't heard yet of all that is to be sent. */
  private isOutOfDate = false;
  private detectionTimer?: ReturnType<typeof setTimeout>;
  private readonly requests = new TrackRequests(this);

  constructor(
    readonly statsCollector: StatsCollector,
    joinInfo: JoinInfo,
    private readonly codec: VideoCodec,
    readonly isLowStreamConnection = false,
  ) {
    super('pub', joinInfo, joinInfo.stringUid || joinInfo.uid);
    statsCollector.addLocalConnection(this);
  }

  /** The published tracks, not the mix that is sent for several of them. */
  getAllTracks(): LocalTrack[] {
    const { videoTrack, audioTrack } = this;
    const audio = audioTrack instanceof MixingAudioTrack ? audioTrack.trackList : (audioTrack ?? []);
    // `flat` unpacks the mixed tracks and drops the empty arrays that stand for absent ones. The
    // result is a new array, so callers may forget tracks while they loop over it.
    return [videoTrack ?? [], audio].flat();
  }

  /** A track that can't be added ends the call; those before it stay. */
  async addTracks(tracks: LocalTrack[]): Promise<void> {
    if (this.isClosed) throw new OrvanaRTCError(ErrorCode.OPERATION_ABORTED, 'publish abort');
    if (this.connectionState === 'connecting') {
      await this.waitUntilConnected('publish abort');
      // Starts from the top, since the connection may have been closed during the wait.
      return this.addTracks(tracks);
    }
    const published: LocalTrack[] = this.getAllTracks();
    // One after the other: the second audio track has to find the first one already sent to be
    // mixed with it. A track that is given twice or is already published is skipped.
    for (const track of uniqueItems(tracks)) if (!published.includes(track)) await this.addOne(track);
    // Before the connection is up nothing needs telling, as the first offer will contain the
    // tracks.
    if (this.isOutOfDate && this.connectionState === 'connected') await this.renegotiateWithGateway();
  }

  /** `isUnpublish`: for good; else the video is only switched off. */
  async removeTracks(tracks: LocalTrack[], isUnpublish: boolean): Promise<void> {
    // A disabled video isn't among the published tracks, but unpublishing it must still free its
    // place.
    const known = [...this.getAllTracks(), ...(this.disabledVideoTrack ? [this.disabledVideoTrack] : [])];
    const removed = known.filter((track) => tracks.includes(track));
    const kinds = removed.flatMap((track) => this.forget(track, isUnpublish));
    // `forget` has already cleared the fields here. With nothing left to send, the whole
    // connection goes instead of being negotiated empty.
    if (!this.audioTrack && !this.videoTrack) return this.closeP2PConnection();
    // No kind is left over when a mix merely lost one of its tracks: the same media goes on, and
    // the gateway needn't know.
    if (kinds.length) await this.stopSending(kinds);
  }

  async startP2PConnection(): Promise<void> {
    if (!this.audioTrack && !this.videoTrack)
      throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'no track to publish');
    this._waitingSuccessResponse = true;
    this.startTime = Date.now();
    await this.connect(
      'publish abort',
      (pc) => this.publish(pc),
      (error) => {
        this.pc.close();
        this.connectionState = 'disconnected';
        this.reportPublishEvent(false, codeOf(error));
        logger.error(`[${this.connectionId}] connection error`, errorText(error));
      },
    );
  }

  async closeP2PConnection(skipSignal = false): Promise<void> {
    if (this.isClosed) return;
    // Set before anything is awaited, so a second call returns at once and `addTracks` refuses new
    // tracks.
    this.isClosed = true;
    clearTimeout(this.detectionTimer);
    // For a low stream this also closes its copy of the video.
    for (const track of this.getAllTracks()) this.forget(track, true);
    this.stopUploadStats();
    this.statsCollector.removeConnection(this.connectionId);
    // Before the gateway is asked: whoever publishes now takes a new connection.
    this.connectionState = 'disconnected';
    await this.closePC(skipSignal);
    this.removeAllListeners();
  }

  /** Tells the gateway what the connection sends now. What arrives on it meanwhile goes on. */
  async renegotiateWithGateway(): Promise<void> {
    if (this.connectionState === 'connecting') {
      await this.waitUntilConnected('renegotiate abort');
      return this.renegotiateWithGateway();
    }
    logger.debug(`[pc-${this.pc.ID}] renegotiate start`);
    // Also needed after `stopSending`, which doesn't set it. It falls only when the answer is
    // applied, so after a failure the next `addTracks` tries again.
    this.isOutOfDate = true;
    // Unlike a failed start, a failure here doesn't close the peer connection: the state returns
    // to 'connected', and what was agreed before stays in use.
    await this.connect(
      'renegotiate abort',
      (pc) => pc.inTurn(() => this.renegotiate(pc)),
      () => (this.connectionState = 'connected'),
    );
  }

  reportPublishEvent(succ: boolean, ec: string | null, extend?: string): void {
    this._waitingSuccessResponse = false;
    const { audioTrack, videoTrack } = this;
    reporter.publish(this.joinInfo.sid, {
      lts: this.startTime,
      succ,
      ec,
      audioName: audioTrack?.getTrackLabel(),
      videoName: videoTrack?.getTrackLabel(),
      screenshare: this.isScreen,
      audio: !!audioTrack,
      video: !!videoTrack,
      p2pid: this.pc.ID,
      publishRequestid: this.ID,
      extend,
    });
  }

  async handleUpdateBitrateLimit(limit: UplinkLimit): Promise<void> {
    await this.videoTrack?.setBitrateLimit(limit);
  }

  getNetworkQuality(): number {
    const bitrateMax = this.isScreen ? undefined : this.videoTrack?._encoderConfig?.bitrateMax;
    return uplinkQuality(this.pc.getStats(), this.signalRtt(), bitrateMax);
  }

  /** Encoder settings that the answer tells the browser. How a screen is sent is left to the browser. */
  get negotiatedVideo(): VideoEncoderConfiguration | undefined {
    return this.isScreen ? undefined : this.videoTrack?._encoderConfig;
  }

  protected createPC(): PublishPeerConnection {
    return new PublishPeerConnection({ turnServer: this.joinInfo.turnServer });
  }

  protected onPCDisconnected({ code }: OrvanaRTCError): void {
    this.reportPublishEvent(false, code);
  }

  protected uploadStats(stats: StatsFilterResult, previous?: StatsFilterResult): void {
    const {
      timestamp,
      audioSend: [audio],
      videoSend: [video],
    } = stats;
    const { audioTrack, videoTrack } = this;
    const kind = StatsUploadKind.PUBLISH_STATS;
    // A sample can be older than the latest change of tracks, so a record needs both the numbers
    // and the track.
    if (audio && audioTrack) this.upload(kind, audioRecord(timestamp, audio, audioTrack));
    if (video && videoTrack)
      this.upload(kind, videoRecord(timestamp, video, videoTrack, previous?.videoSend[0]));
    this.upload(kind, bandwidthRecord(stats));
  }

  protected override uploadSlowStats(stats: StatsFilterResult): void {
    this.upload(StatsUploadKind.PUBLISH_STATS, codecRecord(stats));
  }

  protected uploadRelatedStats({ videoSend: [video] }: StatsFilterResult): void {
    if (video) this.upload(StatsUploadKind.PUBLISH_RELATED_STATS, relatedRecord(video));
  }

  private get isScreen(): boolean {
    return this.videoTrack?._hints.includes(TrackHint.SCREEN_TRACK) ?? false;
  }

  private get offeredMedia() {
    return { codec: this.codec, audio: this.audioTrack?._encoderConfig, video: this.videoTrack };
  }

  private fitAnswer(sdp: string): string {
    // The same media as in the offer, but with the video's encoder settings in place of the track,
    // and none for a screen.
    return fitAnswer(sdp, { ...this.offeredMedia, video: this.negotiatedVideo });
  }

  private async waitUntilConnected(abortText: string): Promise<void> {
    try {
      await this.createWaitConnectionConnectedPromise();
    } catch {
      // Whatever ended the wait, the caller sees its own operation as aborted.
      throw new OrvanaRTCError(ErrorCode.OPERATION_ABORTED, abortText);
    }
  }

  private async addOne(track: LocalTrack): Promise<void> {
    if (track instanceof LocalVideoTrack) await this.addVideo(track);
    else if (track instanceof LocalAudioTrack) await this.addAudio(track);
    else throw new OrvanaRTCError(ErrorCode.INVALID_LOCAL_TRACK);
  }

  private async addVideo(track: LocalVideoTrack): Promise<void> {
    const { disabledVideoTrack: disabled } = this;
    // One that was closed meanwhile never comes back.
    if (disabled && disabled !== track && !disabled._isClosed)
      throw new OrvanaRTCError(ErrorCode.EXIST_DISABLED_VIDEO_TRACK);
    // Adding the disabled track itself switches it on again, so its place is no longer reserved.
    this.disabledVideoTrack = undefined;
    if (this.videoTrack) throw new OrvanaRTCError(ErrorCode.CAN_NOT_PUBLISH_MULTIPLE_VIDEO_TRACKS);
    if (!this.isLowStreamConnection) return this.send(track);
    // From here on this publisher knows the copy and not `track`, so a removal has to name the
    // copy.
    const low = lowStreamOf(track, this.lowStreamParameter);
    this.lowStreamEncoding = low.encoding;
    await this.send(low.track);
  }

  private async addAudio(track: LocalAudioTrack): Promise<void> {
    const { audioTrack: sent } = this;
    if (!sent) return this.send(track);
    // With tracks A, B and C: A is sent as it is, B replaces it by a mix of A and B, and C joins
    // that mix without touching the peer connection. The mix itself isn't followed for requests;
    // its members are.
    if (!(sent instanceof MixingAudioTrack)) await this.addTrackWithPC(mixOf(sent, track));
    else sent.addAudioTrack(track);
    this.requests.follow(track);
  }

  private async send(track: LocalAudioTrack | LocalVideoTrack): Promise<void> {
    if (!this.isLowStreamConnection) this.detect();
    await this.addTrackWithPC(track);
    this.requests.follow(track);
  }

  private detect(): void {
    this.detecting = true;
    // Each added track starts the period anew: with tracks at 0 s and 5 s it ends at 13 s. The
    // earlier timer would otherwise end it at 8 s.
    clearTimeout(this.detectionTimer);
    this.detectionTimer = setTimeout(() => (this.detecting = false), DETECTION_PERIOD);
  }

  private async addTrackWithPC(track: LocalAudioTrack | LocalVideoTrack): Promise<void> {
    const { pc, connectionState } = this;
    if (connectionState === 'connecting')
      throw new OrvanaRTCError(ErrorCode.INVALID_OPERATION, 'last publish operation has not finished');
    const kind = track.trackMediaType;
    // Has to be read before the fields below are set, since `sentTrack` looks at those same
    // fields.
    const isReplaced = !!this.sentTrack(kind);
    if (track instanceof LocalVideoTrack) this.videoTrack = track;
    else this.audioTrack = track;
    const change = isReplaced ? `replace pc ${kind} track` : `add ${kind} track to pc`;
    logger.debug(`[${this.connectionId}] ${change}`);
    const media = track.getMediaStreamTrack(true);
    if (!isReplaced) await pc.addTrack(media);
    // A new track always needs an offer; a replaced one only if `replaceTrack` says so.
    if (!isReplaced || (await pc.replaceTrack(media))) this.isOutOfDate = true;
    // Before the connection is up, `negotiate` sets these parameters itself.
    if (connectionState === 'connected' && track === this.videoTrack)
      await setRtpSenderParametersByTrackConfig(pc, track);
  }

  private sentTrack(kind: MediaKind): LocalTrack | undefined {
    return kind === 'audio' ? this.audioTrack : this.videoTrack;
  }

  /** Gives the kind that has no track any more, if there is one. */
  private forget(track: LocalTrack, isUnpublish: boolean): MediaKind[] {
    this.requests.unfollow(track);
    // A disabled video is no longer sent, so no kind ends with it. Switching it off once more
    // keeps its place reserved.
    if (track === this.disabledVideoTrack) {
      if (isUnpublish) this.disabledVideoTrack = undefined;
      return [];
    }
    if (track === this.videoTrack) {
      if (!isUnpublish) this.disabledVideoTrack = this.videoTrack;
      // The copy belongs to this publisher, whereas an ordinary track stays open for its owner.
      // Being closed, a copy that was only switched off doesn't make `addVideo` refuse the next
      // one.
      if (this.isLowStreamConnection) this.videoTrack.close();
      this.videoTrack = undefined;
      return ['video'];
    }
    const { audioTrack: sent } = this;
    if (sent instanceof MixingAudioTrack) sent.removeAudioTrack(track as LocalAudioTrack);
    // A mix stays in use even for its last track. Of two tracks, removing the first gives no kind,
    // and removing the second gives 'audio'.
    if (sent instanceof MixingAudioTrack && sent.trackList.length) return [];
    this.audioTrack = undefined;
    return ['audio'];
  }

  private async stopSending(kinds: MediaKind[]): Promise<void> {
    // A failed connection counts as an answer here and not as an error: senders that still exist
    // are stopped, but there is no session to renegotiate.
    const isConnected = await this.createWaitConnectionConnectedPromise().then(
      () => true,
      () => false,
    );
    // A peer connection made meanwhile never had them.
    const sent = this.pc.isClosed ? [] : kinds.filter((kind) => this.pc.sends(kind));
    for (const kind of sent) {
      logger.debug(`[${this.connectionId}] remove ${kind} from pc`);
      this.pc.stopSending(kind);
    }
    if (isConnected && sent.length) await this.renegotiateWithGateway();
  }

  private async publish(pc: PublishPeerConnection): Promise<void> {
    await pc.inTurn(() => this.negotiate(pc));
    await this.icePromise;
    // Closed while the connection was being made: uploads must not start any more.
    if (pc.isClosed) return;
    this.isOutOfDate = false;
    this.startUploadStats();
  }

  private async negotiate(pc: PublishPeerConnection): Promise<void> {
    const { audioTrack, videoTrack } = this;
    // Usually `addTrackWithPC` has put the tracks there already. A peer connection created since
    // then has none, and a second sender for the same kind would be wrong.
    if (audioTrack && !pc.sends('audio')) await pc.addTrack(audioTrack.getMediaStreamTrack(true));
    if (videoTrack && !pc.sends('video')) await pc.addTrack(videoTrack.getMediaStreamTrack(true));
    const offer = chooseCodecs(await pc.createOfferSDP(), this.offeredMedia);
    const sdp = fitFirstOffer(offer, this.offeredMedia);
    await pc.setOfferSDP(sdp);
    pc.onOfferSettled();
    // Not awaited, so the exchange with the gateway goes on meanwhile. The low stream's reduction
    // below is awaited, and its failure ends the start.
    if (videoTrack) void setRtpSenderParametersByTrackConfig(pc, videoTrack);
    logger.debug(`[${this.connectionId}] create and set offer success`);
    if (videoTrack && this.lowStreamEncoding)
      await setLowStreamEncoding(pc, this.lowStreamEncoding, videoTrack);
    if (pc.isClosed) return;
    // The gateway gets the same text that was set locally, after all the fitting.
    const answer = await emitAsPromise(this, ConnectionEvent.NEED_ANSWER, offerMessage(sdp));
    await pc.setAnswerSDP(this.fitAnswer(answer.sdp));
    logger.debug(`[${this.connectionId}] set answer success`);
  }

  private async renegotiate(pc: PublishPeerConnection): Promise<void> {
    try {
      const offer = fitLaterOffer(await pc.createOfferSDP(), this.offeredMedia);
      await pc.setOfferSDP(offer);
      pc.onOfferSettled();
      if (pc.isClosed) return;
      const answer = await emitAsPromise(this, ConnectionEvent.NEED_RENEGOTIATE, offer);
      await pc.setAnswerSDP(alignAnswerDirections(offer, this.fitAnswer(answer.sdp)));
    } catch (error) {
      // An offer that was set but never answered would leave the peer connection waiting for its
      // answer. The error is passed on so that the caller of `connect` can restore the state.
      await pc.rollBackOffer();
      throw error;
    }
    this.isOutOfDate = false;
    logger.debug(`[pc-${pc.ID}] renegotiate success`);
  }
}

function mixOf(...tracks: LocalAudioTrack[]): MixingAudioTrack {
  // Checked before anything is changed: if mixing isn't possible, the track sent so far simply
  // goes on.
  if (!CapabilityFlags.webAudioMediaStreamDest)
    throw new OrvanaRTCError(ErrorCode.NOT_SUPPORTED, 'your browser is not support audio mixing');
  const mix = new MixingAudioTrack();
  for (const track of tracks) mix.addAudioTrack(track);
  return mix;
}
