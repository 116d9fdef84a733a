import { v4 as uuid } from 'uuid';
import { Emitter } from '../../base/emitter';
import { redact } from '../../base/redact';
import { SERVICE_ACCOUNT } from '../../wire/rtm';
import { type GenericError, GenericErrorWrapper } from '../errors';
import { EduLogger } from '../logging/logger';
import { loadDesktopWrapper, MediaService } from '../media';
import type { MediaService as Media, MediaServiceConfig } from '../media/media-service';
import type { StreamCoordinator } from '../media/stream-coordinator';
import { appRecord, reportService, rtcScenario } from '../setup';
import { EduClassroomManager } from './classroom-manager';
import { EduDataController } from './data-controller';
import type { ConnectionEvent, EduManagerEvents } from './events';
import { readPeerMessage } from './peer-message';
import { RtmWrapper } from './rtm-wrapper';
import { EduApiService } from './scene-api';

declare global {
  // eslint-disable-next-line no-var
  var logPath: string | undefined;
  // eslint-disable-next-line no-var
  var videoSourceLogPath: string | undefined;
}

export interface EduManagerConfig {
  appId: string;
  rtmUid: string;
  rtmToken: string;
  platform: 'web' | 'desktop';
  /** Base address of the scene service. */
  sdkDomain: string;
  /** In place of the real media service, for a session without a page. */
  createMediaService?: (config: MediaServiceConfig) => Media;
  /** Taken, and not used. */
  logLevel?: string;
  logDirectoryPath?: string;
  /** Desktop: the native engine. */
  orvanaRtc?: unknown;
  cefClient?: unknown;
  codec?: string;
  rtcArea?: string;
  rtmArea?: string;
  /** The room type. */
  scenarioType?: number;
}

function logPaths(directory?: string): MediaServiceConfig['desktopLogPath'] {
  if (directory)
    return { logPath: `${directory}/orvanasdk.log`, videoSourceLogPath: `${directory}/videosource.log` };
  const { logPath = '', videoSourceLogPath = '' } = globalThis;
  return { logPath, videoSourceLogPath };
}

/** What can be printed: engines hold themselves. */
function mediaFree({ orvanaRtc: _engine, cefClient: _client, ...plain }: EduManagerConfig): object {
  return plain;
}

function mediaConfig(config: EduManagerConfig): MediaServiceConfig {
  const { platform, cefClient, appId, rtcArea = 'GLOBAL', rtmArea = 'GLOBAL' } = config;
  const common = { platform, cefClient, appId, rtcArea, rtmArea, codec: config.codec || 'vp8' };
  if (platform !== 'desktop') return common;
  return { ...common, orvanaSdk: config.orvanaRtc, desktopLogPath: logPaths(config.logDirectoryPath) };
}

/** The session of one launched classroom: login, classrooms, logout. */
export class EduManager extends Emitter<EduManagerEvents> {
  static _debug = false;
  static enable = true;
  static isDesktopShell = false;

  readonly apiService: EduApiService;
  readonly mediaService: Media;
  readonly _classroomMap = new Map<string, EduClassroomManager>();
  readonly _dataBuffer = new Map<string, EduDataController>();
  private messaging?: RtmWrapper;
  private lastChange?: ConnectionEvent;
  private currentSessionId = uuid();

  constructor(readonly config: EduManagerConfig) {
    super();
    const { appId, sdkDomain, scenarioType } = config;
    rtcScenario['rtc.report_app_scenario'].appScenario = scenarioType || 0;
    const media = mediaConfig(config);
    this.mediaService = config.createMediaService?.(media) ?? new MediaService(media);
    if (EduManager._debug) console.log(JSON.stringify(redact(mediaFree(config))));
    this.apiService = this.createApiService();
    Object.assign(appRecord, { appId, sdkDomain });
    reportService.updateRtmConfig(config);
    reportService.setAppId(appId);
  }

  static init(config: EduManagerConfig): EduManager {
    return new EduManager(config);
  }

  /** Keeps the page's console lines from here on. */
  static enableDebugLog(enable: boolean): void {
    EduManager.enable = enable;
    if (enable) EduLogger.init(appRecord.appId);
  }

  /** Resolves when a session can be built over the native engine: its wrapper is loaded only now. */
  static useDesktopEngine(): Promise<void> {
    EduManager.isDesktopShell = true;
    return loadDesktopWrapper();
  }

  static uploadLog(..._args: unknown[]): Promise<never> {
    return Promise.reject('not implemented');
  }

  /** None before the login and after the logout. */
  get rtmWrapper(): RtmWrapper | undefined {
    return this.messaging;
  }

  get sessionId(): string {
    return this.currentSessionId;
  }

  /** Pages only. */
  get streamCoordinator(): StreamCoordinator | undefined {
    return this.mediaService.sdkWrapper.streamCoordinator;
  }

  fire<K extends keyof EduManagerEvents>(event: K, ...payload: EduManagerEvents[K]): void {
    this.emit(event, ...payload);
  }

  async login(userUuid: string): Promise<void> {
    reportService.initReportUserParams({ sid: this.sessionId, appId: this.config.appId, uid: userUuid });
    const step = { event: 'init', category: 'rtm', api: 'login' };
    const codeOf = ({ message }: GenericError) => message;
    try {
      await reportService.measure(step, () => this._login(userUuid), codeOf);
    } catch (error) {
      throw GenericErrorWrapper(error);
    }
    reportService.startHB();
  }

  prepareLogin(userUuid: string): Promise<{ rtmToken: string }> {
    return this.apiService.login(userUuid);
  }

  /** Whatever the messaging service says to it, the session is over afterwards. */
  async logout(): Promise<void> {
    if (!this.messaging) return;
    try {
      await this.messaging.destroyRtm();
    } finally {
      this.removeAllListeners();
      this.messaging = undefined;
      reportService.stopHB();
      reportService.resetParams();
      this.currentSessionId = uuid();
    }
  }

  /** The running login goes on with this token, and comes back with it after a cut. */
  async renewToken(rtmToken: string): Promise<void> {
    await this.messaging?.renewToken(rtmToken);
  }

  /** For all requests from now on, those of a running classroom too. */
  updateRtmConfig({ rtmUid, rtmToken }: Pick<EduManagerConfig, 'rtmUid' | 'rtmToken'>): void {
    Object.assign(this.config, { rtmUid, rtmToken });
    const classrooms = [...this._classroomMap.values()];
    for (const { apiService } of [this, ...classrooms]) apiService.updateRtmConfig({ rtmUid, rtmToken });
    EduLogger.info('updateRtmConfig: ', { rtmUid });
  }

  createClassroom({ roomUuid, roomName }: { roomUuid: string; roomName: string }): EduClassroomManager {
    reportService.initReportRoomParams({ rid: roomUuid });
    const apiService = this.createApiService();
    const classroom = new EduClassroomManager({ roomUuid, roomName, eduManager: this, apiService });
    this._classroomMap.set(roomUuid, classroom);
    this._dataBuffer.get(roomUuid)?.close();
    this._dataBuffer.set(roomUuid, new EduDataController(classroom));
    classroom.syncStreamCoordinator();
    return classroom;
  }

  private createApiService(): EduApiService {
    const { appId, rtmToken, rtmUid, sdkDomain } = this.config;
    return new EduApiService({ appId, rtmToken, rtmUid, sdkDomain });
  }

  private async _login(userUuid: string): Promise<void> {
    const { appId, rtmArea = 'GLOBAL' } = this.config;
    EduLogger.debug('login userUuid: ', userUuid);
    const { rtmToken } = await this.prepareLogin(userUuid);
    EduLogger.debug('prepareLogin login userUuid: ', userUuid, ' success');
    const wrapper = new RtmWrapper();
    wrapper.on('ConnectionStateChanged', (change) => void this.followConnection(wrapper, change));
    wrapper.on('MessageFromPeer', (message) => {
      EduLogger.info('[rtm] MessageFromPeer', message);
      // The text names its own author, and only the service has checked that name.
      if (message.peerId === SERVICE_ACCOUNT) readPeerMessage(message.message.text ?? '', this);
    });
    wrapper.on('TokenExpired', () => {
      // As long as the connection stands, nothing is lost.
      if (wrapper.connectionState === 'RECONNECTING') this.fire('TokenExpired');
    });
    EduLogger.debug('rtm login userUuid: ', userUuid, ' success');
    await wrapper.login({ userUuid, rtmToken, appId, uploadLog: true, area: [rtmArea] });
    EduLogger.debug('login userUuid: ', userUuid, ' success');
    this.messaging = wrapper;
  }

  /** While the connection was away messages were lost: first every room fetches them. */
  private async followConnection(wrapper: RtmWrapper, change: ConnectionEvent): Promise<void> {
    EduLogger.info('[rtm] ConnectionStateChanged', change);
    this.lastChange = change;
    const { prevConnectionState, connectionState } = wrapper;
    if (prevConnectionState === 'RECONNECTING' && connectionState === 'CONNECTED') {
      await this.resync();
      // Meanwhile the connection may have gone again, or the session: that has been told.
      if (this.messaging !== wrapper || this.lastChange !== change) return;
    }
    reportService.updateConnectionState(wrapper.connectionState);
    this.fire('ConnectionStateChanged', change);
  }

  private async resync(): Promise<void> {
    for (const [roomUuid, data] of this._dataBuffer) {
      EduLogger.info('[syncing] classroom', roomUuid);
      await data.resume();
    }
  }
}
