import { Emitter } from '../../../base/emitter';
import type { MediaRelay } from '../../../wire/rest';
import { EduLogger } from '../../logging/logger';
import { rtcScenario } from '../../setup';
import { ENCRYPTION_MODES } from '../encryption-modes';
import type { MediaWrapperEvents } from '../media-wrapper';
import type { ChannelJoin, EncryptionConfig } from '../options';
import type { ClientConfig, MediaKind, RtcClient, RtcFactory, RtcUser } from '../rtc';
import { StreamCoordinator } from '../stream-coordinator';
import type { RemoteUser } from '../tracks';
import { LossMeter } from './loss-meter';
import { firstPicture, localVideo, networkQuality, remoteVideos } from './quality-report';
import { waysTo } from './relays';

/** Ms. Often enough for a meter that moves with the voice. */
export const VOLUME_INTERVAL = 300;

export interface WebWrapperConfig {
  /** The factory of the WebRTC client. */
  orvanaWebSdk: RtcFactory;
  webConfig: ClientConfig;
  appId: string;
  area: string;
}

/** The room's media channel, and extra ones beside it: clients, their events and their statistics. */
export abstract class MainChannel extends Emitter<MediaWrapperEvents> {
  readonly orvanaWebSdk: RtcFactory;
  readonly clientConfig: ClientConfig;
  readonly appId: string;
  streamCoordinator?: StreamCoordinator = new StreamCoordinator();
  joined = false;
  localUid?: number;
  channelName = '';
  protected readonly losses = new LossMeter();
  private _client?: RtcClient;
  private registered?: RtcClient;
  /** Of the latest attempt to join; `channelName` is that of the channel joined. */
  private wantedChannel = '';
  private readonly subClients = new Map<string, RtcClient>();
  private readonly intervalMap = new Map<string, ReturnType<typeof setInterval>>();
  // Hidden from log lines.
  #encryption?: [mode: string, key: string];
  #relay?: MediaRelay;

  constructor({ orvanaWebSdk, webConfig, appId, area }: WebWrapperConfig) {
    super();
    this.orvanaWebSdk = orvanaWebSdk;
    this.clientConfig = webConfig;
    this.appId = appId;
    orvanaWebSdk.setArea([area] as Parameters<RtcFactory['setArea']>[0]);
    orvanaWebSdk.setParameter('AUDIO_SOURCE_AVG_VOLUME_DURATION', VOLUME_INTERVAL);
    orvanaWebSdk.setParameter('AUDIO_VOLUME_INDICATION_INTERVAL', VOLUME_INTERVAL);
    this.forwardPictures(this.streamCoordinator!);
  }

  get client(): RtcClient | undefined {
    return this._client;
  }

  /** The uid of the own shared screen. */
  protected abstract readonly localScreenUid?: number;

  fire<K extends keyof MediaWrapperEvents>(event: K, ...payload: MediaWrapperEvents[K]): void {
    this.emit(event, ...payload);
  }

  prepare(): RtcClient {
    this._client = this.createClient();
    return this._client;
  }

  init(): void {
    this.follow(this.prepare());
  }

  async join({ channel, token, uid }: ChannelJoin): Promise<number> {
    const client = this.registerClientByChannelName(channel);
    EduLogger.debug('web#join', channel, uid);
    this.localUid = await client.join(this.appId, channel, token, uid);
    this.joined = true;
    this.channelName = channel;
    return this.localUid;
  }

  async leave(): Promise<void> {
    await this._client?.leave();
    this.joined = false;
  }

  /** Resolves with the channel's client, unless it had one before. */
  async joinSubChannel({ channel, token, uid }: ChannelJoin): Promise<RtcClient | undefined> {
    if (this.subClients.has(channel)) return undefined;
    const client = this.createClient();
    await client.join(this.appId, channel, token, uid);
    this.subClients.set(channel, client);
    return client;
  }

  async leaveSubChannel(channel: string): Promise<void> {
    await this.subClients.get(channel)?.leave();
    this.releaseChannel(channel);
  }

  /** Forgets a sub channel's client without making it leave. */
  releaseChannel(channel: string): void {
    this.subClients.get(channel)?.removeAllListeners();
    this.subClients.delete(channel);
  }

  enableAudioVolumeIndicator(): void {
    this._client?.enableAudioVolumeIndicator();
    EduLogger.info(' enableAudioVolumeIndicator ');
  }

  rteEncryptionMode2RtcEncryptionMode(mode: number): string | undefined {
    return ENCRYPTION_MODES[mode];
  }

  /** Holds for every client from its next join on: the shared screen is as secret as the faces. */
  enableMediaEncryptionConfig(enable: boolean, { mode, key }: EncryptionConfig): number {
    const name = this.rteEncryptionMode2RtcEncryptionMode(mode) ?? String(mode);
    const setting: [string, string] = [enable ? name : 'none', key];
    (this._client ?? this.prepare()).setEncryptionConfig(...setting);
    this.#encryption = setting;
    return 0;
  }

  /** Every client made from now on goes through it where nothing else leads to the gateway. */
  useRelay(relay: MediaRelay): void {
    this.#relay = relay;
  }

  /** Takes the place of an interval of that name. A reset ends them all. */
  addInterval<T>(callback: (argument: T) => void, name: string, argument: T, ms: number): void {
    this.closeInterval(name);
    const timer = setInterval(() => callback(argument), ms);
    this.intervalMap.set(name, timer);
  }

  closeInterval(name: string): void {
    clearInterval(this.intervalMap.get(name));
    this.intervalMap.delete(name);
  }

  clearAllInterval(): void {
    for (const name of this.intervalMap.keys()) this.closeInterval(name);
  }

  /** Makes no client leave. */
  releaseAllClient(): void {
    EduLogger.info('call web media service releaseAllClient');
    if (this._client) EduLogger.info('call web media service main client removeAllListeners');
    this._client?.removeAllListeners();
    this._client = this.registered = undefined;
    for (const channel of this.subClients.keys()) {
      EduLogger.info(`call web media service screenClient sub client ${channel} removeAllListeners`);
      this.releaseChannel(channel);
    }
  }

  protected createClient(): RtcClient {
    const client = this.orvanaWebSdk.createClient(this.clientConfig);
    if (this.#encryption) client.setEncryptionConfig(...this.#encryption);
    if (this.#relay) client.setTurnServer(waysTo(this.#relay));
    return client;
  }

  protected forgetChannel(): void {
    this.releaseAllClient();
    this.clearAllInterval();
    this.losses.reset();
    this.joined = false;
    this.localUid = undefined;
    this.channelName = this.wantedChannel = '';
    this.streamCoordinator?.removeAllListeners();
    this.streamCoordinator?.updateRtcClient();
    this.streamCoordinator = undefined;
  }

  /** Before every join: the client ends its volume indicator whenever it is out of a channel. */
  registerClientByChannelName(channel: string): RtcClient {
    const client = this._client ?? this.prepare();
    this.wantedChannel = channel;
    for (const [key, value] of Object.entries(rtcScenario)) this.orvanaWebSdk.setParameter(key, value);
    this.follow(client);
    this.enableAudioVolumeIndicator();
    return client;
  }

  /** A second join finds the listeners of the first one. */
  private follow(client: RtcClient): void {
    if (this.registered === client) return;
    this.registered = client;
    this.streamCoordinator?.updateRtcClient(client);
    this.followUsers(client);
    this.followConnection(client);
    this.followMeasures(client);
  }

  private followUsers(client: RtcClient): void {
    const unlessOwn =
      (take: (user: RtcUser, kind: MediaKind) => void) => (user: RtcUser, kind: MediaKind) => {
        if (user.uid !== this.localScreenUid) take(user, kind);
      };
    client.on(
      'user-published',
      unlessOwn((user, kind) => {
        EduLogger.info('user-published ', user.uid, kind);
        this.streamCoordinator?.addRtcStream(user, kind);
      }),
    );
    client.on(
      'user-unpublished',
      unlessOwn((user, kind) => this.streamCoordinator?.removeRtcStream(user, kind)),
    );
  }

  private followConnection(client: RtcClient): void {
    client.on('connection-state-change', (curState, revState) =>
      this.emit('connection-state-change', { curState, revState, channel: this.wantedChannel }),
    );
    for (const event of ['token-privilege-will-expire', 'token-privilege-did-expire'] as const)
      client.on(event, () => this.emit(event));
    client.on('exception', (err) => this.emit('exception', { err, channel: this.wantedChannel }));
    client.on('stream-fallback', (uid, isFallbackOrRecover) =>
      this.emit('stream-fallback', { uid, isFallbackOrRecover, channel: this.wantedChannel }),
    );
  }

  private followMeasures(client: RtcClient): void {
    client.on('network-quality', (quality) => {
      const channel = this.wantedChannel;
      this.emit('localVideoStats', localVideo(client));
      for (const stats of remoteVideos(client)) this.emit('remoteVideoStats', stats);
      this.emit('network-quality', networkQuality(client, this.losses, { quality, channel }));
    });
    client.on('volume-indicator', (levels) => {
      const speakers = levels.map(({ uid, level }) => ({ uid: Number(uid), volume: level }));
      const totalVolume = speakers.reduce((sum, { volume }) => sum + volume, 0);
      const channel = this.wantedChannel;
      this.emit('volume-indication', { channel, speakers, speakerNumber: speakers.length, totalVolume });
    });
  }

  /** The coordinator tells of pictures only; it plays sound by itself. */
  private forwardPictures(coordinator: StreamCoordinator): void {
    for (const event of ['user-published', 'user-unpublished'] as const)
      coordinator.on(event, (user, mediaType) =>
        this.emit(event, { user: user as RemoteUser, mediaType, channel: this.wantedChannel }),
      );
    coordinator.on('user-published', (user) =>
      user.videoTrack?.once('first-frame-decoded', () => this.emit('remoteVideoStats', firstPicture(user))),
    );
  }
}
