import { actionBound, makeObservable } from 'mobx';
import { eduSDKApi } from '../../services/edu-sdk-api';
import { EduRoleTypeEnum, GenericErrorWrapper } from '../../session-core';
import type { AppStore, BoardStore, SceneStore } from '../contract';
import type { RoomStore } from '../room';
import { fireErrorToast } from '../ui/error-toast';
import { SmallClassRoster } from './roster';

/** What teachers and students do in a class with a podium. The service's answer comes as a change of the room. */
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
    await this.orExplain('studentHandsUp err', eduSDKApi.startHandsUp(this.to(toUserUuid)));
  }

  async studentCancelHandsUp(): Promise<void> {
    await eduSDKApi.cancelHandsUp({ roomUuid: this.roomUuid });
  }

  async studentDismissHandsUp(toUserUuid: string): Promise<void> {
    await eduSDKApi.dismissHandsUp(this.to(toUserUuid));
  }

  async teacherAcceptHandsUp(toUserUuid: string): Promise<void> {
    await this.orExplain('teacherAcceptHandsUp err', eduSDKApi.acceptHandsUp(this.to(toUserUuid)));
  }

  async teacherRejectHandsUp(toUserUuid: string): Promise<void> {
    await eduSDKApi.refuseHandsUp(this.to(toUserUuid));
  }

  /** A student can only take itself off the podium. */
  async revokeCoVideo(toUserUuid: string): Promise<void> {
    const isStudent = this.roomStore.roomInfo.userRole === EduRoleTypeEnum.student;
    await eduSDKApi.revokeCoVideo(isStudent ? { roomUuid: this.roomUuid } : this.to(toUserUuid));
  }

  /** One star. */
  async sendReward(userUuid: string): Promise<void> {
    const { roomUuid } = this;
    await eduSDKApi.sendRewards({ roomUuid, rewards: [{ userUuid, changeReward: 1 }] });
  }

  async handleRosterClick(action: string, userUuid: string): Promise<void> {
    const row = this.rosterUserList.find(({ uid }) => uid === userUuid);
    if (!row) return;
    if (action === 'camera') await switchCamera(this.appStore, userUuid);
    if (action === 'mic') await switchMicrophone(this.appStore, userUuid);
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

  /** The user learns why, and the caller as well. */
  private async orExplain(label: string, request: Promise<unknown>): Promise<void> {
    try {
      await request;
    } catch (cause) {
      fireErrorToast(this.appStore.uiStore, cause);
      console.log(label, cause);
      throw GenericErrorWrapper(cause);
    }
  }
}

const streamOf = ({ streamList }: SceneStore, userUuid: string) =>
  streamList.find(({ userInfo }) => userInfo.userUuid === userUuid);

type Switchboard = Pick<AppStore, 'sceneStore' | 'uiStore'>;

/** Nothing happens to a user without a stream. */
export function switchCamera(store: Switchboard, userUuid: string): Promise<void> {
  const { sceneStore } = store;
  const stream = streamOf(sceneStore, userUuid);
  const isLocal = userUuid === sceneStore.userUuid;
  return orTell(store, async () => {
    if (stream?.hasVideo) await sceneStore.muteVideo(userUuid, isLocal);
    else if (stream) await sceneStore.unmuteVideo(userUuid, isLocal);
  });
}

export function switchMicrophone(store: Switchboard, userUuid: string): Promise<void> {
  const { sceneStore } = store;
  const stream = streamOf(sceneStore, userUuid);
  const isLocal = userUuid === sceneStore.userUuid;
  return orTell(store, async () => {
    if (stream?.hasAudio) await sceneStore.muteAudio(userUuid, isLocal);
    else if (stream) await sceneStore.unmuteAudio(userUuid, isLocal);
  });
}

/** A click on a button has nobody who would catch its failure. */
async function orTell({ uiStore }: Switchboard, change: () => Promise<void>): Promise<void> {
  try {
    await change();
  } catch (error) {
    const { message: reason } = GenericErrorWrapper(error);
    uiStore.fireToast('toast.media_method_call_failed', { reason });
  }
}

const switchBoard = (boardStore: BoardStore, userUuid: string, granted: boolean): Promise<void> =>
  granted ? boardStore.revokeBoardPermission(userUuid) : boardStore.grantBoardPermission(userUuid);
