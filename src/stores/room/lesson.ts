import { actionBound, computed, makeObservable } from 'mobx';
import { appKey } from '../../wire/app-key';
import { BizLogger } from '../../services/biz-logger';
import { eduSDKApi } from '../../services/edu-sdk-api';
import { ClassState, QuitRoomReason } from '../../services/enums';
import { EduRoleTypeEnum, EduRoomType, GenericErrorWrapper } from '../../session-core';
import type { AppPlugin, NavigationState } from '../contract';
import type { AppStore } from '../root/app-store';
import { ClassChat } from './chat';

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

/** Rewards, kicks, the end of the class, and what the navigation bar shows. */
export abstract class Lesson extends ClassChat {
  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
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
    await eduSDKApi.kickOutOnce({ roomUuid, toUserUuid: userUuid });
  }

  /** The user can't come back for a while. */
  async kickOutBan(userUuid: string, roomUuid: string): Promise<void> {
    await eduSDKApi.kickOutBan({ roomUuid, toUserUuid: userUuid });
  }

  async endRoom(): Promise<void> {
    await eduSDKApi.updateClassState({ roomUuid: this.roomInfo.roomUuid, state: ClassState.end });
    await this.appStore.releaseRoom();
    this.noticeQuitRoomWith(QuitRoomReason.End);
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
