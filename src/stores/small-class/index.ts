import { actionBound, makeObservable } from 'mobx';
import { eduSDKApi } from '../../services/edu-sdk-api';
import { EduRoleTypeEnum } from '../../session-core';
import type { BoardStore } from '../board';
import type { RoomStore } from '../room';
import { orExplain } from '../ui/error-toast';
import { pause } from '../wait';
import { SmallClassRoster } from './roster';
import { switchDevice } from './switch-device';

/**
 * What teachers and students do in a class with a podium. The service's answer comes as a change of the room; of a
 * request that fails both the user and the caller learn why.
 * It is one class cut into files; each link extends the one above it.
 *
 *     HandsUp           hands-up-lists.ts  who raised a hand and who stands on the podium
 *     SmallClassRoster  roster.ts          the roster's rows and the podium's tiles
 *     SmallClassStore   here               the requests: hands, podium, stars, clicks in the roster
 */
export class SmallClassStore extends SmallClassRoster {
  constructor(roomStore: RoomStore) {
    super(roomStore);
    makeObservable(this, {
      studentHandsUp: actionBound,
      studentCancelHandsUp: actionBound,
      studentDismissHandsUp: actionBound,
      teacherAcceptHandsUp: actionBound,
      teacherRejectHandsUp: actionBound,
      revokeCoVideo: actionBound,
      handleRosterClick: actionBound,
      sendReward: actionBound,
    });
  }

  async studentHandsUp(toUserUuid: string): Promise<void> {
    await this.logged('studentHandsUp err', eduSDKApi.startHandsUp(this.to(toUserUuid)));
  }

  async studentCancelHandsUp(): Promise<void> {
    await this.orExplain(eduSDKApi.cancelHandsUp({ roomUuid: this.roomUuid }));
  }

  async studentDismissHandsUp(toUserUuid: string): Promise<void> {
    await this.orExplain(eduSDKApi.dismissHandsUp(this.to(toUserUuid)));
  }

  async teacherAcceptHandsUp(toUserUuid: string): Promise<void> {
    await this.logged('teacherAcceptHandsUp err', eduSDKApi.acceptHandsUp(this.to(toUserUuid)));
  }

  async teacherRejectHandsUp(toUserUuid: string): Promise<void> {
    await this.orExplain(eduSDKApi.refuseHandsUp(this.to(toUserUuid)));
  }

  /** A student can only take itself off the podium. */
  async revokeCoVideo(toUserUuid: string): Promise<void> {
    const isStudent = this.roomStore.roomInfo.userRole === EduRoleTypeEnum.student;
    const user = isStudent ? { roomUuid: this.roomUuid } : this.to(toUserUuid);
    await this.orExplain(eduSDKApi.revokeCoVideo(user));
  }

  /**
   * One star. It is seen half a second after the answer, and none can be taken back: until then a second click
   * means the same one.
   */
  async sendReward(userUuid: string): Promise<void> {
    const { roomUuid } = this;
    await this.orExplain(eduSDKApi.sendRewards({ roomUuid, rewards: [{ userUuid, changeReward: 1 }] }));
    await pause(1000);
  }

  async handleRosterClick(action: string, userUuid: string): Promise<void> {
    const row = this.rosterUserList.find(({ uid }) => uid === userUuid);
    if (!row) return;
    if (action === 'camera' || action === 'mic') await switchDevice(this.sceneStore, action, userUuid);
    if (!this.isHost) return;
    if (action === 'podium')
      await (row.onPodium ? this.revokeCoVideo(userUuid) : this.teacherAcceptHandsUp(userUuid));
    if (action === 'whiteboard') await switchBoard(this.boardStore, userUuid, row.whiteboardGranted);
    if (action === 'kick-out')
      this.appStore.uiStore.fireDialog('kick-dialog', { userUuid, roomUuid: this.roomUuid });
  }

  private get roomUuid(): string {
    return this.roomStore.roomInfo.roomUuid;
  }

  private to(toUserUuid: string) {
    return { roomUuid: this.roomUuid, toUserUuid };
  }

  private orExplain(request: Promise<unknown>): Promise<unknown> {
    return orExplain(this.appStore.uiStore, request);
  }

  private async logged(label: string, request: Promise<unknown>): Promise<void> {
    try {
      await this.orExplain(request);
    } catch (error) {
      console.log(label, error);
      throw error;
    }
  }
}

const switchBoard = (boardStore: BoardStore, userUuid: string, granted: boolean): Promise<void> =>
  granted ? boardStore.revokeBoardPermission(userUuid) : boardStore.grantBoardPermission(userUuid);
