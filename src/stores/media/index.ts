import { action, actionBound, computed, makeObservable, observable, observableRef } from 'mobx';
import { v4 as uuid } from 'uuid';
import { LocalVideoStreamState } from '../../services/enums';
import { GenericError } from '../../session-core';
import type { MediaService } from '../../session-core/media/media-service';
import type { EncryptionConfig } from '../../session-core/media/options';
import type { LocalUserRenderer, RemoteUserRenderer } from '../../session-core/media/renderers';
import type { NetworkQualityReport } from '../../session-core/media/reports';
import type { AppStore } from '../root/app-store';
import { followMedia } from './events';
import {
  type NetworkQualityLabel,
  qualityLabel,
  type RemoteLosses,
  type SignalStatus,
  type Statistics,
  worseLosses,
} from './network';

interface PictureFigures {
  freezeCount?: number;
  renderFrameRate?: number;
  /** Of somebody else's line: 6 is down. */
  uplinkNetworkQuality?: number;
}

type LocalLoss = NonNullable<NetworkQualityReport['localPacketLoss']>;
const NO_LOSS: LocalLoss = { audioStats: { audioLossRate: 0 }, videoStats: { videoLossRate: 0 } };

const { LOCAL_VIDEO_STREAM_STATE_STOPPED: STOPPED, LOCAL_VIDEO_STREAM_STATE_FAILED: FAILED } =
  LocalVideoStreamState;

/**
 * What the media service tells, as state that screens and other stores can watch. events.ts listens to the
 * service and writes here.
 */
export class MediaStore {
  readonly id = uuid();
  /** The browser has refused to play sound, and the user knows it. */
  autoplay = false;
  remoteUsersRenderer: RemoteUserRenderer[] = [];
  /** By the uid's text. Renderers aren't observed themselves, so their figures are kept here. */
  readonly remoteVideoStats = observable.map<string, PictureFigures>([], { deep: false });
  /** The same of the own camera. */
  localVideoFigures: PictureFigures = {};
  localVideoState: number = STOPPED;
  signalStatus: SignalStatus[] = [];
  cpuUsage = 0;
  _delay?: number = 0;
  localPacketLoss = NO_LOSS;
  /** Of the own microphone, 0 to 100. */
  totalVolume = 0;
  /** How loud everybody speaks, by uid. */
  readonly speakers = observable.map<number, number>();
  networkQuality: NetworkQualityLabel = 'unknown';
  /** The line to the media gateway is away. */
  isReconnecting = false;
  /** It stands, but the network lets neither picture nor sound through. */
  isBlocked = false;
  /** The room was left, and the stores don't enter another one. */
  isOver = false;

  constructor(readonly appStore: AppStore) {
    console.log('[ID] mediaStore ### ', this.id);
    makeObservable(this, {
      autoplay: observable,
      remoteUsersRenderer: observableRef,
      localVideoFigures: observableRef,
      localVideoState: observable,
      signalStatus: observableRef,
      cpuUsage: observable,
      _delay: observable,
      localPacketLoss: observableRef,
      totalVolume: observable,
      networkQuality: observable,
      isReconnecting: observable,
      isBlocked: observable,
      delay: computed,
      localPacketLostRate: computed,
      device: computed,
      takeNetworkQuality: action,
      takeLocalVideo: action,
      forgetLocalVideo: action,
      updateNetworkQuality: action,
      updateNetworkPacketLostRate: action,
      updateSignalStatusWithRemoteUser: action,
      updateSpeaker: action,
      updateRemoteVideoStats: action,
      resetRoomState: actionBound,
      enableMediaEncryption: actionBound,
    });
    followMedia(this);
  }

  get mediaService(): MediaService {
    return this.appStore.eduManager.mediaService;
  }

  /** Round trip in ms. */
  get delay(): number {
    return this._delay ?? 0;
  }

  /** In per cent, of whatever is sent worse: picture or sound. */
  get localPacketLostRate(): number {
    const { audioStats, videoStats } = this.localPacketLoss;
    return Math.max(audioStats.audioLossRate ?? 0, videoStats.videoLossRate ?? 0);
  }

  /** 0: the own camera has failed. */
  get device(): 0 | 1 {
    return this.localVideoState === FAILED ? 0 : 1;
  }

  get _microphoneTrack(): MediaService['microphoneTrack'] {
    return this.appStore.sceneStore._microphoneTrack;
  }

  get _cameraRenderer(): LocalUserRenderer | undefined {
    return this.appStore.sceneStore._cameraRenderer;
  }

  get _screenVideoRenderer(): LocalUserRenderer | undefined {
    return this.appStore.sceneStore._screenVideoRenderer;
  }

  get cameraRenderer(): LocalUserRenderer | undefined {
    return this._cameraRenderer;
  }

  get screenVideoRenderer(): LocalUserRenderer | undefined {
    return this._screenVideoRenderer;
  }

  takeNetworkQuality(report: NetworkQualityReport): void {
    const { downlinkNetworkQuality, uplinkNetworkQuality, localPacketLoss, remotePacketLoss } = report;
    this.updateNetworkQuality(qualityLabel(downlinkNetworkQuality, uplinkNetworkQuality));
    if (report.cpuUsage !== undefined) this.cpuUsage = report.cpuUsage;
    this._delay = report.rtt;
    this.isBlocked = Boolean(report.isMediaBlocked);
    if (localPacketLoss) this.updateNetworkPacketLostRate(localPacketLoss);
    if (!remotePacketLoss) return;
    const { audioStats, videoStats } = remotePacketLoss;
    this.updateSignalStatusWithRemoteUser(
      this.userSignalStatus(this.remoteMaxPacketLoss(audioStats, videoStats)),
    );
    // Whose page was closed or reloaded sends nothing more: his last figures would speak of a picture still.
    for (const uid of this.remoteVideoStats.keys())
      if (!(uid in videoStats)) this.remoteVideoStats.delete(uid);
  }

  /** Pictures flow: whatever failed before is over. The last figures of a camera come after its end. */
  takeLocalVideo({ freezeCount, renderFrameRate }: PictureFigures): void {
    if (!this.cameraRenderer) return;
    this.localVideoFigures = { freezeCount, renderFrameRate };
    if (renderFrameRate) this.localVideoState = LocalVideoStreamState.LOCAL_VIDEO_STREAM_STATE_ENCODING;
  }

  /** What was said of the camera before this one. */
  forgetLocalVideo(): void {
    this.localVideoFigures = {};
    this.localVideoState = STOPPED;
  }

  updateNetworkQuality(label: NetworkQualityLabel): void {
    this.networkQuality = label;
  }

  updateNetworkPacketLostRate(loss: LocalLoss): void {
    this.localPacketLoss = loss;
  }

  /** Of each of the others, whatever arrives worse: picture or sound. */
  remoteMaxPacketLoss(audioStats: Statistics, videoStats: Statistics): RemoteLosses {
    return worseLosses(audioStats, videoStats);
  }

  userSignalStatus(losses: RemoteLosses): SignalStatus[] {
    return Object.entries(losses).map(([uid, packetLossRate]) => ({ uid, packetLossRate }));
  }

  updateSignalStatusWithRemoteUser(status: SignalStatus[]): void {
    this.signalStatus = status;
  }

  updateSpeaker(uid: number, volume: number): void {
    this.speakers.set(uid, volume);
  }

  updateRemoteVideoStats(uid: string, stats: PictureFigures): void {
    this.remoteVideoStats.set(uid, stats);
  }

  /** Before the join. Throws when the client refuses mode or key: the class must not go on in the clear. */
  enableMediaEncryption(enabled: boolean, { mode, key }: EncryptionConfig): void {
    const code = this.mediaService.enableMediaEncryptionConfig(enabled, { mode, key });
    if (code < 0) throw new GenericError({ message: 'enableEncryption failure', code });
  }

  resetRoomState(): void {
    this.isOver = true;
    this.speakers.clear();
    this.remoteVideoStats.clear();
    this.remoteUsersRenderer = [];
    this.forgetLocalVideo();
    this.signalStatus = [];
    this._delay = 0;
    this.localPacketLoss = NO_LOSS;
    this.networkQuality = 'unknown';
    this.isReconnecting = this.isBlocked = false;
  }
}
