/*
 * Receives the media of one remote user over a connection of its own and feeds it into that user's
 * track objects. `startP2PConnection` runs `subscribe`, which negotiates, waits for the wanted
 * tracks and hands them to `receive`; `reconnectPC` of the base class goes the same way again with
 * a new peer connection. Later changes of the options take no negotiation: `want` moves tracks
 * between the user and `unusedTracks`. Both ways read `subscribeOptions`, which is why
 * `setSubscribeOptions` waits while a connection is being set up.
 */
import {
  ConnectionEvent,
  emitAsPromise,
  ErrorCode,
  logger,
  OrvanaRTCError,
  RemoteTrackEvent,
  removeItem,
  StatsUploadKind,
  TrackInternalEvent,
  type JoinInfo,
  type MediaKind,
  type RemoteAudioTrackStats,
  type RemoteVideoTrackStats,
} from '../foundation';
import { reporter } from '../foundation/reporting/event-reporter';
import { ReportEventId, type ReportFields } from '../foundation/reporting/report-items';
import { RemoteAudioTrack, RemoteVideoTrack } from '../media';
import { kindOf } from './core/peer/peer-connection';
import { SubscribePeerConnection } from './core/peer/subscribe-peer-connection';
import { addOpusStereo } from './core/sdp/opus';
import { fitSubscribeOffer } from './core/sdp/subscribe-offer';
import { meanOf, qualityOf } from './core/statistics/quality';
import type { StatsFilterResult } from './core/statistics/result';
import { isRemoteAudioFreeze, isRemoteVideoFreeze } from './core/statistics/freeze';
import type { StatsCollector } from './core/statistics/stats-collector';
import type { ReceivedUser, SubscribeOptions } from './core/subscription';
import { codeOf, offerMessage, P2PConnection } from './p2p-connection';
import { audioRecord, relatedAudioRecord, relatedVideoRecord, videoRecord } from './subscribe-uploads';

type FirstFrame =
  | 'FIRST_AUDIO_DECODE'
  | 'FIRST_AUDIO_RECEIVED'
  | 'FIRST_VIDEO_DECODE'
  | 'FIRST_VIDEO_RECEIVED';

const isSame = (a: SubscribeOptions, b: SubscribeOptions) => a.audio === b.audio && a.video === b.video;

/**
 * Receives one user. The gateway always sends both kinds of track; one that isn't wanted is kept
 * aside, so that it can be turned on without a new negotiation.
 */
export class RemoteTrackSubscriber extends P2PConnection<SubscribePeerConnection> {
  /** What was asked for last. `subscribeOptions` follow as soon as the connection stands. */
  wantedOptions: SubscribeOptions;
  /**
   * Tracks that came unasked and those that `drop` took from the user.
   */
  private unusedTracks: MediaStreamTrack[] = [];

  constructor(
    readonly user: ReceivedUser,
    private readonly statsCollector: StatsCollector,
    joinInfo: JoinInfo,
    public subscribeOptions: SubscribeOptions,
  ) {
    // `createPC` runs in here, before `user` and `statsCollector` are set, so it may use them only
    // inside callbacks.
    super('sub', joinInfo, user.uid);
    this.wantedOptions = subscribeOptions;
    statsCollector.addRemoteConnection(this);
  }

  async startP2PConnection(): Promise<void> {
    if (!this.subscribeOptions) throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'no subscribe options');
    this.startTime = Date.now();
    await this.connect(
      'subscribe abort',
      (pc) => this.subscribe(pc),
      (error) => {
        // Closed before the state changes, so that listeners find it closed. `connect` rejects a
        // closed peer connection at once; a new attempt therefore goes through `reconnectPC`.
        this.pc.close();
        this.connectionState = 'disconnected';
        this.report(false, codeOf(error));
      },
    );
  }

  async closeP2PConnection(skipSignal = false): Promise<void> {
    if (this.isClosed) return;
    // Set first: a second call then returns early, and a running `reconnectPC` stops after its
    // wait.
    this.isClosed = true;
    this.stopUploadStats();
    this.statsCollector.removeConnection(this.connectionId);
    // Rejects a start that is still pending, as `connect` follows the state.
    this.connectionState = 'disconnected';
    this.want({ audio: false, video: false });
    await this.closePC(skipSignal);
    // Comes last, because `closePC` asks its question through these listeners.
    this.removeAllListeners();
  }

  async setSubscribeOptions(next: SubscribeOptions): Promise<void> {
    // Read before `wantedOptions` changes. Say audio is in use and both kinds were asked for
    // during a connect: a call that goes back to audio equals the current options, yet it mustn't
    // return early, or the first call, still waiting, would turn video on for good.
    const isSettled = isSame(this.wantedOptions, this.subscribeOptions);
    this.wantedOptions = next;
    if (isSettled && isSame(next, this.subscribeOptions)) return;
    if (this.connectionState === 'connecting')
      await this.createWaitConnectionConnectedPromise().catch(() => {
        // No connection came about, so the wish falls back to what is in force.
        this.wantedOptions = this.subscribeOptions;
        const text = 'can not update subscribe options, operation abort';
        throw new OrvanaRTCError(ErrorCode.OPERATION_ABORTED, text);
      });
    if (!isSame(next, this.subscribeOptions)) this.want(next);
  }

  getNetworkQuality(): number {
    const { audioRecv, videoRecv, rtt: mediaRtt, recvPacketLossRate: loss } = this.pc.getStats();
    // With nothing coming in there is nothing to judge, which counts as the best grade.
    if (!audioRecv.length && !videoRecv.length) return 1;
    const rtt = meanOf(this.signalRtt(), mediaRtt);
    const jitter = audioRecv[0]?.jitterMs;
    // Without a jitter, or with one of 0, its share goes to loss and round trip. With no loss, a
    // round trip of 750 and a jitter of 200 the sum is 0.1 + 0.1 = 0.2; without the jitter it is
    // 0.15.
    return qualityOf(
      jitter
        ? (60 * loss) / 50 + (0.2 * rtt) / 1500 + (0.2 * jitter) / 400
        : (70 * loss) / 50 + (0.3 * rtt) / 1500,
    );
  }

  protected createPC(): SubscribePeerConnection {
    const pc = new SubscribePeerConnection({ turnServer: this.joinInfo.turnServer });
    // Keeps the id of this peer connection: a late callback may come when `this.pc` is already
    // another.
    const tell = (event: FirstFrame, extra?: ReportFields) => () => this.reportFirst(pc.ID, event, extra);
    pc.onFirstAudioReceived = tell('FIRST_AUDIO_RECEIVED');
    pc.onFirstVideoReceived = tell('FIRST_VIDEO_RECEIVED');
    pc.onFirstVideoDecoded = (videowidth, videoheight) =>
      this.reportFirst(pc.ID, 'FIRST_VIDEO_DECODE', { videowidth, videoheight });
    pc.onFirstAudioDecoded = () => {
      this.user.audioTrack?.emit(RemoteTrackEvent.FIRST_FRAME_DECODED);
      this.reportFirst(pc.ID, 'FIRST_AUDIO_DECODE');
    };
    return pc;
  }

  /**
   * `reconnectPC` calls this before it makes the next peer connection, so the report bears the id
   * of the lost one.
   */
  protected onPCDisconnected({ code }: OrvanaRTCError): void {
    this.report(false, code);
  }

  protected uploadStats({ timestamp, audioRecv: [audio], videoRecv: [video] }: StatsFilterResult): void {
    const { audioTrack, videoTrack } = this.user;
    const kind = StatsUploadKind.SUBSCRIBE_STATS;
    if (audio && audioTrack) this.upload(kind, audioRecord(timestamp, audio, audioTrack));
    if (video && videoTrack) this.upload(kind, videoRecord(timestamp, video, videoTrack));
  }

  protected uploadRelatedStats(stats: StatsFilterResult, previous?: StatsFilterResult): void {
    const { audioTrack, videoTrack } = this.user;
    const [peerId, kind] = [String(this.getUserId()), StatsUploadKind.SUBSCRIBE_RELATED_STATS];
    const {
      audioRecv: [audio],
      videoRecv: [video],
    } = stats;
    if (audio) this.upload(kind, relatedAudioRecord(peerId, audio, isRemoteAudioFreeze(audioTrack)));
    if (!video) return;
    // No freeze is told before video is ready, however the two snapshots compare.
    const isFreeze =
      this.pc._statsFilter.videoIsReady && isRemoteVideoFreeze(videoTrack, video, previous?.videoRecv[0]);
    this.upload(kind, relatedVideoRecord(peerId, video, isFreeze));
  }

  private async subscribe(pc: SubscribePeerConnection): Promise<void> {
    const log = `[${this.connectionId}]`;
    // The handler has to be in place before the answer is set, since that is when the browser
    // announces the tracks. Awaiting it here would keep the offer from ever going out.
    const collected = this.collectTracks(pc);
    const sdp = fitSubscribeOffer(await pc.createOfferSDP());
    await pc.setOfferSDP(sdp);
    if (pc.isClosed) return;
    logger.debug(`${log} create and set offer success`);
    const answer = await emitAsPromise(this, ConnectionEvent.NEED_ANSWER, offerMessage(sdp));
    await pc.setAnswerSDP(addOpusStereo(answer.sdp));
    logger.debug(`${log} set answer success`);
    // If the peer connection is closed meanwhile, this may wait for good; the caller is freed by
    // the state that `connect` follows.
    const [tracks] = await Promise.all([collected, this.icePromise]);
    // Otherwise tracks of a replaced peer connection would take the place of the new ones.
    if (pc.isClosed) return;
    for (const track of tracks) this.receive(track);
    this.report(true);
    this.startUploadStats();
  }

  private collectTracks(pc: SubscribePeerConnection): Promise<MediaStreamTrack[]> {
    // What an earlier peer connection left here has ended.
    this.unusedTracks = [];
    const tracks: MediaStreamTrack[] = [];
    const has = (kind: MediaKind) => tracks.some((track) => track.kind === kind);
    return new Promise((resolve) => {
      pc.onTrack = (track) => {
        if (!this.isWanted(track)) return this.setAside(track, `unused ontrack event ${track.kind}`);
        tracks.push(track);
        logger.debug(`[${this.connectionId}] subscribe ontrack: ${track.kind}`);
        // With both kinds wanted, an audio track alone doesn't match yet and the wait goes on; the
        // video track completes it. Whatever comes later goes straight to `onTrack`, as the list
        // has been handed over.
        if (!isSame({ audio: has('audio'), video: has('video') }, this.subscribeOptions)) return;
        pc.onTrack = (later) => this.onTrack(later);
        logger.debug(`[${this.connectionId}] get all subscribed tracks`);
        resolve(tracks);
      };
    });
  }

  private onTrack(track: MediaStreamTrack): void {
    if (!this.isWanted(track)) return this.setAside(track, `unused ontrack event, kind: ${track.kind}`);
    logger.debug(`[${this.connectionId}] emit pc ontrack after subscribe ${track.kind}`);
    this.receive(track);
  }

  private isWanted(track: MediaStreamTrack): boolean {
    return this.subscribeOptions[kindOf(track)];
  }

  private setAside(track: MediaStreamTrack, note: string): void {
    logger.debug(`[${this.connectionId}] ${note}`);
    this.unusedTracks.push(track);
  }

  /** The user's track objects stay the same while peer connections come and go. */
  private receive(track: MediaStreamTrack): void {
    const { user } = this;
    const kind = kindOf(track);
    const known = user[`_${kind}Track`];
    if (known) return known._updateOriginMediaStreamTrack(track);
    if (kind === 'audio') this.pc._statsFilter.setIsFirstAudioDecoded(false);
    const created =
      kind === 'audio'
        ? (user._audioTrack = new RemoteAudioTrack(track, user.uid, user._uintid))
        : (user._videoTrack = new RemoteVideoTrack(track, user.uid, user._uintid));
    created.on(TrackInternalEvent.GET_STATS, (answer) => answer(this.statsOf(kind)));
    logger.info(`[${this.connectionId}] create remote ${kind} track: ${created.getTrackId()}`);
  }

  private want(next: SubscribeOptions): void {
    const { audio, video } = this.subscribeOptions;
    const change = `[a: ${audio}, v: ${video}] -> [a: ${next.audio}, v: ${next.video}]`;
    logger.debug(`[${this.connectionId}] update subscribe options ${change}`);
    // Has to be set before tracks are moved: `onTrack` would otherwise set aside again what has
    // just been turned on.
    this.subscribeOptions = next;
    if (!next.audio) this.drop('audio');
    if (!next.video) this.drop('video');
    this.emitOnTrackFromUnusedTracks();
  }

  private drop(kind: MediaKind): void {
    const track = this.user[`_${kind}Track`];
    if (!track) return;
    // Put by before `_destroy`, so that turning the kind on again can reuse the same browser track
    // under a new track object.
    this.unusedTracks.push(track._originMediaStreamTrack);
    track._destroy();
    track.removeAllListeners(TrackInternalEvent.GET_STATS);
    this.user[`_${kind}Track`] = undefined;
  }

  private emitOnTrackFromUnusedTracks(): void {
    for (const kind of ['audio', 'video'] as const) {
      // An ended track can't be revived, so it is passed over; if no live one is left, nothing
      // happens for this kind.
      const track = this.unusedTracks.find((each) => each.kind === kind && each.readyState === 'live');
      if (!track || !this.subscribeOptions[kind]) continue;
      removeItem(this.unusedTracks, track);
      this.onTrack(track);
    }
  }

  private statsOf(kind: MediaKind): RemoteAudioTrackStats | RemoteVideoTrackStats {
    const { statsCollector, connectionId } = this;
    return kind === 'audio'
      ? statsCollector.getRemoteAudioTrackStats(connectionId)
      : statsCollector.getRemoteVideoTrackStats(connectionId);
  }

  private report(succ: boolean, ec: string | null = null): void {
    reporter.subscribe(this.joinInfo.sid, {
      lts: this.startTime,
      succ,
      ...this.subscribeOptions,
      peerid: this.user.uid,
      ec,
      subscribeRequestid: this.ID,
      p2pid: this.pc.ID,
    });
  }

  /**
   * The elapsed time counts from the latest start, which a reconnection sets anew: begun at 1000
   * and called at 1850, it reports 850.
   */
  private reportFirst(p2pid: number, event: FirstFrame, extra?: ReportFields): void {
    reporter.firstRemoteFrame(this.joinInfo.sid, ReportEventId[event], event, {
      peer: this.user._uintid,
      ...extra,
      subscribeElapse: Date.now() - this.startTime,
      subscribeRequestid: this.ID,
      p2pid,
    });
  }
}
