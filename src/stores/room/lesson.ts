import { actionBound, computed, makeObservable } from 'mobx';
import { appKey } from '../../wire/app-key';
import { BizLogger } from '../../services/biz-logger';
import { eduSDKApi } from '../../services/edu-sdk-api';
import { ClassState, QuitRoomReason } from '../../services/enums';
import { EduLogger, EduRoleTypeEnum, EduRoomType, GenericErrorWrapper } from '../../session-core';
import type { AppStore } from '../root/app-store';
import type { AppPlugin } from '../ui/app-plugin';
import { orExplain } from '../ui/error-toast';
import { ClassChat } from './chat';
import { ClassClock, type ClassroomSchedule, type LiveClassStatus } from './clock';

export interface NavigationState {
  cpuUsage: number;
  isStarted: boolean;
  title: string;
  signalQuality: string;
  networkQuality: string;
  /** In ms. */
  networkLatency: number;
  /** In per cent. */
  packetLostRate: number;
  isNative: boolean;
}

interface RoomReward {
  room: number;
  config: { roomLimit: number };
}
type Students = Partial<Record<string, { name?: string; reward?: number }>>;

const SIGNAL_LEVELS = new Map<string, number>([
  ['excellent', 3],
  ['good', 3],
  ['poor', 2],
  ['bad', 2],
  ['very bad', 1],
  ['down', 1],
]);

/** The course of the class: its time, rewards, kicks and end, and what the navigation bar shows. */
export abstract class Lesson extends ClassChat {
  readonly clock = new ClassClock(this.record, this.appStore);

  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
      isClassroomDelayed: computed,
      studentsReward: computed,
      roomReward: computed,
      isTrophyLimit: computed,
      navigationState: computed,
      signalLevel: computed,
      sendReward: actionBound,
      getRewardByUid: actionBound,
      kickOutOnce: actionBound,
      kickOutBan: actionBound,
    });
  }

  get time(): number {
    return this.clock.time;
  }

  get timeShift(): number {
    return this.clock.timeShift;
  }

  get calibratedTime(): number {
    return this.clock.calibratedTime;
  }

  get classroomSchedule(): ClassroomSchedule | undefined {
    return this.clock.schedule;
  }

  get classTimeDuration(): number {
    return this.clock.classTimeDuration;
  }

  get liveClassStatus(): LiveClassStatus {
    return this.clock.liveClassStatus;
  }

  get isClassroomDelayed(): boolean {
    return this.sceneStore.classState === ClassState.end;
  }

  get studentsReward(): Students {
    return (this.roomProperties.students ?? {}) as Students;
  }

  get roomReward(): RoomReward {
    return (this.roomProperties.reward ?? { room: 0, config: { roomLimit: 0 } }) as RoomReward;
  }

  get isTrophyLimit(): boolean {
    return this.roomReward.room >= this.roomReward.config.roomLimit;
  }

  get navigationState(): NavigationState {
    const { cpuUsage, networkQuality, delay, localPacketLostRate } = this.mediaStore;
    return {
      cpuUsage,
      isStarted: this.sceneStore.classState !== ClassState.beforeStart,
      title: this.roomInfo.roomName,
      signalQuality: networkQuality,
      networkQuality,
      networkLatency: delay,
      packetLostRate: localPacketLostRate,
      isNative: this.appStore.isDesktopShell,
    };
  }

  get signalLevel(): number {
    return SIGNAL_LEVELS.get(this.mediaStore.networkQuality) ?? 0;
  }

  get delay(): string {
    return String(this.mediaStore.delay);
  }

  tickClassroom = (): void => this.clock.tick();
  checkClassroomNotification = (): void => this.clock.giveNotices();

  /** A closed class takes everybody out; an ended one says how long the room stays open. */
  onClassStateChanged = async (state: ClassState): Promise<void> => {
    const { uiStore } = this.appStore;
    if (state === ClassState.close) {
      await this.releaseRoom();
      uiStore.fireDialog('room-end-notice', { state });
    }
    const { schedule, timeLeft } = this.clock;
    if (state === ClassState.end && schedule && timeLeft > 0)
      uiStore.fireToast('toast.class_is_end', { reason: timeLeft });
  };

  isBigClassStudent(): boolean {
    const { roomType, userRole } = this.roomInfo;
    return roomType === EduRoomType.SceneTypeBigClass && userRole === EduRoleTypeEnum.student;
  }

  getRewardByUid(userUuid: string): number {
    const { studentsReward } = this;
    return (Object.hasOwn(studentsReward, userUuid) && studentsReward[userUuid]?.reward) || 0;
  }

  async sendReward(userUuid: string, changeReward: number): Promise<unknown> {
    const { roomUuid } = this.roomInfo;
    try {
      return await eduSDKApi.sendRewards({ roomUuid, rewards: [{ userUuid, changeReward }] });
    } catch (error) {
      this.appStore.uiStore.fireToast('toast.failed_to_send_reward');
      BizLogger.warn(GenericErrorWrapper(error));
      return undefined;
    }
  }

  async kickOutOnce(userUuid: string, roomUuid: string): Promise<void> {
    await this.remove(userUuid, eduSDKApi.kickOutOnce({ roomUuid, toUserUuid: userUuid }));
  }

  /** The user can't come back for a while. */
  async kickOutBan(userUuid: string, roomUuid: string): Promise<void> {
    await this.remove(userUuid, eduSDKApi.kickOutBan({ roomUuid, toUserUuid: userUuid }));
  }

  /** Whoever comes back later has no pen. He is out all the same when the board can't be told. */
  private async remove(userUuid: string, request: Promise<unknown>): Promise<void> {
    const { uiStore, boardStore } = this.appStore;
    await orExplain(uiStore, request);
    if (boardStore.checkUserPermission(userUuid))
      await boardStore.revokeUserPermission(userUuid).catch(() => {});
  }

  async endRoom(): Promise<void> {
    await eduSDKApi.updateClassState({ roomUuid: this.roomInfo.roomUuid, state: ClassState.end });
    await this.appStore.releaseRoom();
    this.noticeQuitRoomWith(QuitRoomReason.End);
  }

  /** Whatever goes wrong on the way out, the user must learn why the class is over. */
  async releaseRoom(): Promise<void> {
    try {
      await this.appStore.releaseRoom();
    } catch (error) {
      EduLogger.info('appStore.destroyRoom failed: ', GenericErrorWrapper(error).message);
    }
  }

  noticeQuitRoomWith(reason: QuitRoomReason): void {
    const { uiStore } = this.appStore;
    if (reason === QuitRoomReason.Kick) uiStore.fireDialog('kick-end');
    if (reason === QuitRoomReason.Kicked) uiStore.fireDialog('kicked-end');
    if (reason === QuitRoomReason.End) uiStore.fireDialog('room-end-notice');
  }

  pluginRoomProperties({
    appIdentifier,
  }: Pick<AppPlugin, 'appIdentifier'>): Record<string, unknown> | undefined {
    return appEntry(this.roomProperties, appIdentifier);
  }
}

/** What an extension app keeps in the room's properties. */
export function appEntry(
  properties: Record<string, unknown>,
  appIdentifier: string,
): Record<string, unknown> | undefined {
  const entries = (properties.extApps ?? {}) as Record<string, Record<string, unknown>>;
  const key = appKey(appIdentifier);
  return Object.hasOwn(entries, key) ? entries[key] : undefined;
}
