import {
  action,
  actionBound,
  computed,
  makeObservable,
  observable,
  observableRef,
  reaction,
  toJS,
} from 'mobx';
import { v4 as uuid } from 'uuid';
import { pick } from '../../base/pick';
import { plainName } from '../../base/plain-name';
import { BizLogger } from '../../services/biz-logger';
import type { BoardService } from '../../services/board-api';
import { eduSDKApi } from '../../services/edu-sdk-api';
import type { RecordService } from '../../services/record-api';
import { reportService } from '../../services/report-service';
import { runtimePlatform } from '../../services/runtime';
import { globalStorage } from '../../services/storage';
import type { UploadService } from '../../services/upload';
import { EduLogger, EduManager, EduRoleTypeEnum, GenericErrorWrapper } from '../../session-core';
import type { MediaService, MediaServiceConfig } from '../../session-core/media/media-service';
import type { LocalUserRenderer } from '../../session-core/media/renderers';
import type { EduStream } from '../../session-core/room/records';
import { BoardStore } from '../board';
import { MediaStore } from '../media';
import { PretestStore } from '../pretest';
import { RoomStore } from '../room';
import { SceneStore } from '../scene';
import type { ShareWindowItem } from '../scene/native-sharing';
import { UIStore } from '../ui';
import { type AppStoreParams, NO_ROOM, releasedParams, type RoomInfo, sessionConfig } from './params';

/**
 * Whoever launched the classroom and takes it off the page again. An interface, since that is the launch
 * interface's controller, which stands above the stores.
 */
export interface Launcher {
  bindStoreDestroy(destroy: () => Promise<void>): void;
  bindTokenRenewal(renew: (rtmToken: string) => Promise<void>): void;
  destroy(): Promise<void>;
}

export interface DeviceInfo {
  cameraName: string;
  microphoneName: string;
}

const NO_DEVICES: DeviceInfo = { cameraName: '', microphoneName: '' };

/**
 * The root of the stores of one launched classroom. They reach each other through it.
 *
 *     uiStore       ../ui       toasts, dialogs and switches
 *     pretestStore  ../pretest  the choice of devices and their test
 *     roomStore     ../room     join and leave, clock and chat; holds the store of ../small-class
 *     boardStore    ../board    the whiteboard and its courseware
 *     sceneStore    ../scene    users, streams, tiles, the own camera and microphone
 *     mediaStore    ../media    the figures of sound, picture and network
 */
export class AppStore {
  readonly id = uuid();
  readonly eduManager: EduManager;
  readonly uiStore: UIStore;
  readonly pretestStore: PretestStore;
  readonly roomStore: RoomStore;
  readonly boardStore: BoardStore;
  readonly sceneStore: SceneStore;
  readonly mediaStore: MediaStore;
  params: AppStoreParams;
  roomInfo: RoomInfo = NO_ROOM;
  deviceInfo: DeviceInfo = NO_DEVICES;
  /** Ms since the class began. */
  time = 0;
  cpuRate = 0;
  delay = 0;
  // The class's shared screen is the scene store's; these six are for a host's own screens to set.
  waitingShare = false;
  sharing = false;
  _screenVideoRenderer?: LocalUserRenderer = undefined;
  _screenEduStream?: EduStream = undefined;
  customScreenShareWindowVisible = false;
  customScreenShareItems: ShareWindowItem[] = [];
  _uploadService?: UploadService;
  _boardService?: BoardService;
  _recordService?: RecordService;
  private readonly disposers: (() => void)[] = [];

  constructor(
    params: AppStoreParams,
    readonly dom: HTMLElement | undefined,
    readonly appController: Launcher | undefined,
    /** For stores without a page, which can't have the real one. */
    createMediaService?: (config: MediaServiceConfig) => MediaService,
  ) {
    this.params = params;
    makeObservable(this, {
      params: observableRef,
      roomInfo: observableRef,
      deviceInfo: observableRef,
      time: observable,
      cpuRate: observable,
      delay: observable,
      waitingShare: observable,
      sharing: observable,
      _screenVideoRenderer: observableRef,
      _screenEduStream: observableRef,
      customScreenShareWindowVisible: observable,
      customScreenShareItems: observableRef,
      screenEduStream: computed,
      userRole: computed,
      roomType: computed,
      setRoomInfo: actionBound,
      updateRtmInfo: actionBound,
      updateDeviceInfo: actionBound,
      updateCpuRate: actionBound,
      updateTime: action,
      reset: actionBound,
      resetStates: actionBound,
      resetRoomInfo: actionBound,
      resetParams: actionBound,
    });
    this.bindController();
    BizLogger.info('[ID] appStore ### ', this.id, params.config);
    this.eduManager = new EduManager({ ...sessionConfig(params, runtimePlatform), createMediaService });
    this.takeRoom();
    this.keep('orvana_edu_device', () => ({ deviceInfo: this.deviceInfo }));
    if (params.config.enableLog) this.keepLog();
    this.uiStore = new UIStore(this);
    if (params.language) this.uiStore.setLanguage(params.language);
    this.pretestStore = new PretestStore(this);
    this.roomStore = new RoomStore(this);
    this.boardStore = new BoardStore(this);
    this.sceneStore = new SceneStore(this);
    this.mediaStore = new MediaStore(this);
  }

  get mediaService(): MediaService {
    return this.eduManager.mediaService;
  }

  /** None until the class is joined. */
  get uploadService(): UploadService | undefined {
    return this._uploadService;
  }

  get boardService(): BoardService | undefined {
    return this._boardService;
  }

  get recordService(): RecordService | undefined {
    return this._recordService;
  }

  get screenEduStream(): EduStream | undefined {
    return this._screenEduStream;
  }

  get isWeb(): boolean {
    return this.mediaService.isWeb;
  }

  get isDesktopShell(): boolean {
    return this.mediaService.isDesktopShell;
  }

  /** False for an observer. */
  get isNotInvisible(): boolean {
    return this.userRole !== EduRoleTypeEnum.invisible;
  }

  get userRole(): EduRoleTypeEnum {
    return this.roomInfo.userRole;
  }

  get roomType(): number {
    return this.roomInfo.roomType;
  }

  get userUuid(): string {
    return this.roomInfo.userUuid;
  }

  setRoomInfo(info: RoomInfo): void {
    const place = pick(info, 'roomName', 'roomType', 'roomUuid');
    const user = pick(info, 'userName', 'userRole', 'userUuid', 'rtmUid', 'rtmToken');
    // As the others see it.
    this.roomInfo = { ...place, ...user, userName: plainName(info.userName) };
    this.updateRtmInfo(info);
  }

  /** For the session, and for what is opened from now on. */
  updateRtmInfo({ rtmUid, rtmToken }: Pick<RoomInfo, 'rtmUid' | 'rtmToken'>): void {
    const credentials = { rtmUid, rtmToken };
    this.params = { ...this.params, config: { ...this.params.config, ...credentials } };
    this.eduManager.updateRtmConfig(credentials);
    eduSDKApi.updateRtmInfo(credentials);
    reportService.updateRtmConfig(credentials);
    reportService.setAppId(this.params.config.orvanaAppId);
  }

  /** The class outlasts its first token. One that messaging refuses changes nothing. */
  renewToken = async (rtmToken: string): Promise<void> => {
    await this.eduManager.renewToken(rtmToken);
    const credentials = { rtmUid: this.params.config.rtmUid, rtmToken };
    this.updateRtmInfo(credentials);
    const { uploadService, boardService, recordService } = this;
    const ofClass = [
      this.roomStore.roomApi,
      uploadService,
      boardService?.apiService,
      recordService?.apiService,
    ];
    for (const api of ofClass) api?.updateRtmConfig(credentials);
  };

  updateDeviceInfo({ cameraName, microphoneName }: DeviceInfo): void {
    this.deviceInfo = { cameraName, microphoneName };
  }

  updateCpuRate(rate: number): void {
    this.cpuRate = rate;
  }

  /** A class without a start time has none to count from. */
  updateTime(startTime: number): void {
    if (startTime) this.time = Math.abs(Date.now() - startTime);
  }

  /** Forgets the services of the room that was joined, and the windows that were offered for sharing there. */
  reset(): void {
    this._boardService = undefined;
    this._recordService = undefined;
    this._uploadService = undefined;
    if (this.mediaService.screenRenderer) this._screenVideoRenderer = undefined;
    if (this.isDesktopShell) this.forgetShareWindows();
    this.sceneStore.removeScreenShareWindow();
  }

  resetStates(): void {
    this.mediaStore.resetRoomState();
    this.resetRoomInfo();
    this.resetParams();
    this.reset();
    this.delay = 0;
    this.time = 0;
    this.cpuRate = 0;
    this.waitingShare = this.sharing = false;
    this._screenVideoRenderer = this._screenEduStream = undefined;
    this.forgetShareWindows();
  }

  resetRoomInfo(): void {
    if (this.params.resetRoomInfo) this.roomInfo = { ...NO_ROOM, userRole: EduRoleTypeEnum.invisible };
  }

  resetParams(): void {
    this.params = releasedParams(this.params);
  }

  /** Leaves the class, by whoever's wish. The stores can't join again afterwards. */
  async releaseRoom(): Promise<void> {
    // An open list or question belongs to the class. The dialog that says why it is over comes after this.
    this.uiStore.reset();
    try {
      await this.roomStore.leave();
      reportService.stopHB();
      this.resetStates();
    } catch (error) {
      this.resetStates();
      throw GenericErrorWrapper(error);
    }
  }

  /** The launch controller's part of the end; it holds this without the store. */
  destroy = async (): Promise<void> => {
    try {
      await this.releaseRoom();
    } finally {
      for (const dispose of this.disposers.splice(0)) dispose();
      this.uiStore.dispose();
      this.mediaService.dispose();
    }
  };

  /** Ends the classroom for this page: stores, screens, and a word to the host page. */
  destroyRoom = async (): Promise<void> => {
    await this.appController?.destroy();
  };

  /** On a dead line this takes seconds, and the user must not click again and again. */
  private async sayGoodbye(): Promise<void> {
    const released = this.destroy();
    // The release has closed the dialogs of the class by now.
    this.uiStore.fireDialog('leaving');
    try {
      await released;
    } catch (error) {
      this.uiStore.reset();
      throw error;
    }
  }

  private forgetShareWindows(): void {
    this.customScreenShareWindowVisible = false;
    this.customScreenShareItems = [];
  }

  private bindController(): void {
    if (!this.appController) return;
    this.appController.bindStoreDestroy(() => this.sayGoodbye());
    this.appController.bindTokenRenewal(this.renewToken);
    BizLogger.info('bind store destroy success');
  }

  /** The console belongs to the host page: what it writes after the class is none of our business. */
  private keepLog(): void {
    EduManager.enableDebugLog(true);
    this.disposers.push(() => EduLogger.releaseConsole());
  }

  private takeRoom(): void {
    const { roomInfoParams, config } = this.params;
    const { rtmUid, rtmToken } = config;
    if (roomInfoParams && Object.keys(roomInfoParams).length)
      this.setRoomInfo({ rtmUid, rtmToken, ...roomInfoParams });
    else this.keep('orvana_edu_room', () => ({ roomInfo: this.roomInfo }));
  }

  /** Saves a record now and after every change. */
  private keep(key: string, read: () => object): void {
    const save = (record: object): void => globalStorage.save(key, toJS(record));
    this.disposers.push(reaction(read, save, { fireImmediately: true }));
  }
}
