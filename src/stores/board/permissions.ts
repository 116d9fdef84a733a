import { actionBound, makeObservable, runInAction, when } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import { EduRoleTypeEnum, GenericErrorWrapper } from '../../session-core';
import { isHostRole } from '../../session-core/enums';
import { ApplianceNames, type GlobalState } from '../../whiteboard/types';
import type { AppStore } from '../root/app-store';
import type { BoardClient } from './board-client';
import { BoardOpening } from './opening';

export const usersOf = ({ grantUsers }: GlobalState): string[] =>
  Array.isArray(grantUsers) ? (grantUsers as string[]) : [];

/** Which students may write. The room's global state says it, and each page asks the room for its own right. */
export abstract class BoardPermissions extends BoardOpening {
  /** What the room was last asked for and hasn't answered yet. */
  private askedWritable?: boolean;

  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
      updateBoardState: actionBound,
      setGrantPermission: actionBound,
      setGrantUsers: actionBound,
      grantBoardPermission: actionBound,
      revokeBoardPermission: actionBound,
      grantUserPermission: actionBound,
      revokeUserPermission: actionBound,
    });
  }

  /** A student begins to write with the selector, never with a pen that lies where the pointer is. */
  async setWritable(writable: boolean): Promise<void> {
    const { room } = this;
    if (!this.online || !room) return;
    const couldWrite = room.isWritable;
    this.askedWritable = writable;
    if (!writable) runInAction(() => (this.isWritingConfirmed = false));
    try {
      await room.setWritable(writable);
    } finally {
      if (this.askedWritable === writable) this.askedWritable = undefined;
    }
    if (this.userRole === EduRoleTypeEnum.student && !couldWrite && room.isWritable) {
      room.setMemberState({ currentApplianceName: ApplianceNames.selector });
      runInAction(() => (this.selector = 'selection'));
    }
    room.disableDeviceInputs = !room.isWritable;
    runInAction(() => (this.isWritingConfirmed = room.isWritable));
  }

  /** Called for every change of the room's global state: page turns and slide steps among them. */
  updateBoardState(globalState: GlobalState): void {
    const grantUsers = usersOf(globalState);
    const granted = grantUsers.includes(this.localUserUuid);
    const isStudent = this.userRole === EduRoleTypeEnum.student;
    if (isStudent && granted !== this.hasPermission)
      this.appStore.uiStore.fireToast(
        granted ? 'toast.teacher_accept_whiteboard' : 'toast.teacher_cancel_whiteboard',
      );
    this.setGrantUsers(grantUsers);
    if (isStudent) this.setGrantPermission(granted);
  }

  setGrantPermission(granted: boolean): void {
    this._grantPermission = granted;
    if (granted === (this.askedWritable ?? this.room?.isWritable)) return;
    this.setWritable(granted).catch((error: unknown) => BizLogger.warn('[board] set writable', error));
  }

  setGrantUsers(grantUsers: string[]): void {
    this.grantUsers = grantUsers;
  }

  checkUserPermission(userUuid: string): boolean {
    return this.grantUsers.includes(userUuid);
  }

  /** This and `revokeUserPermission` tell nobody. */
  async grantUserPermission(userUuid: string): Promise<void> {
    this.joinedClient.grantPermission(userUuid);
  }

  async revokeUserPermission(userUuid: string): Promise<void> {
    this.joinedClient.revokePermission(userUuid);
  }

  /** This and `revokeBoardPermission` show a toast, also for a failure. */
  async grantBoardPermission(userUuid: string): Promise<void> {
    if (await this.hasGranted(userUuid)) this.appStore.uiStore.fireToast('toast.granted_board_success');
  }

  async revokeBoardPermission(userUuid: string): Promise<void> {
    if (await this.hasRevoked(userUuid)) this.appStore.uiStore.fireToast('toast.revoke_board_success');
  }

  /** Gives the right to write or takes it back. The student's tile shows that, so only a failure gets a toast. */
  async switchPermission(userUuid: string): Promise<void> {
    await (this.checkUserPermission(userUuid) ? this.hasRevoked(userUuid) : this.hasGranted(userUuid));
  }

  private hasGranted(userUuid: string): Promise<boolean> {
    const granting = this.grantUserPermission(userUuid).then(() => this.untilConfirmed(userUuid, true));
    return this.succeeds(granting, 'toast.failed_to_authorize_whiteboard');
  }

  private hasRevoked(userUuid: string): Promise<boolean> {
    const revoking = this.revokeUserPermission(userUuid).then(() => this.untilConfirmed(userUuid, false));
    return this.succeeds(revoking, 'toast.failed_to_deauthorize_whiteboard');
  }

  /** The own board shows a change at once, and takes it back when the service refuses it. */
  private async untilConfirmed(userUuid: string, granted: boolean): Promise<void> {
    await this.room?.untilAnswered();
    // Somebody else's grant of the same moment may hide it for an instant.
    const isThere = when(() => this.checkUserPermission(userUuid) === granted, { timeout: 1000 });
    await isThere.catch(() => {
      throw new Error('The whiteboard service refused it');
    });
  }

  private async succeeds(
    request: Promise<void>,
    failure: 'toast.failed_to_authorize_whiteboard' | 'toast.failed_to_deauthorize_whiteboard',
  ): Promise<boolean> {
    try {
      await request;
      return true;
    } catch (error) {
      this.appStore.uiStore.fireToast(failure, { reason: GenericErrorWrapper(error).message });
      return false;
    }
  }

  /** Without one, its client would take a grant and do nothing. */
  private get joinedClient(): BoardClient {
    const { boardClient } = this;
    if (!boardClient || boardClient.disconnected) throw new Error('The whiteboard is not connected');
    // The service refuses it too, but each try would be made again.
    if (!isHostRole(this.userRole)) throw new Error('Only teachers and assistants may do that');
    return boardClient;
  }
}
