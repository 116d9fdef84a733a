import { runInAction } from 'mobx';
import { EduRoleType, EduRoleTypeEnum } from '../../session-core';
import { waitFor } from '../wait';
import { SceneTiles } from './tiles';

/** Ms. The service tells everybody of a change, the one who asked for it too. */
const SERVICE_PATIENCE = 10_000;
const SERVICE_INTERVAL = 200;

export type Work = 'openingCamera' | 'closingCamera' | 'loadingMicrophone';

const FLAGS = {
  openingCamera: { teacher: 'openingTeacherCamera', student: 'openingStudentCamera' },
  closingCamera: { teacher: 'closingTeacherCamera', student: 'closingStudentCamera' },
  loadingMicrophone: { teacher: 'loadingTeacherMicrophone', student: 'loadingStudentMicrophone' },
} as const;

/** What is being done to somebody's devices. His tile shows it meanwhile. */
export abstract class SceneWork extends SceneTiles {
  setOpeningCamera(isBusy: boolean, userUuid: string): void {
    this.setBusy('openingCamera', isBusy, userUuid);
  }

  setClosingCamera(isBusy: boolean, userUuid: string): void {
    this.setBusy('closingCamera', isBusy, userUuid);
  }

  setLoadingMicrophone(isBusy: boolean, userUuid: string): void {
    this.setBusy('loadingMicrophone', isBusy, userUuid);
  }

  /** Resolves also when the time is up. */
  waitFor(test: () => boolean, timeoutMs: number, intervalMs: number): Promise<void> {
    return waitFor(test, timeoutMs, intervalMs);
  }

  /** Resolves when the room shows it, or when that takes too long. */
  protected untilService(isSo: () => boolean): Promise<void> {
    return this.waitFor(isSo, SERVICE_PATIENCE, SERVICE_INTERVAL);
  }

  protected async whileBusy(work: Work, step: () => Promise<unknown>, userUuid: string): Promise<void> {
    this.setBusy(work, true, userUuid);
    try {
      await step();
    } finally {
      this.setBusy(work, false, userUuid);
    }
  }

  private setBusy(work: Work, isBusy: boolean, userUuid: string): void {
    const side = this.sideOf(userUuid);
    if (side) runInAction(() => (this[FLAGS[work][side]] = isBusy));
  }

  private sideOf(userUuid: string): 'teacher' | 'student' | undefined {
    if (userUuid === this.userUuid)
      return this.localUser.userRole === EduRoleTypeEnum.teacher ? 'teacher' : 'student';
    const role = this.getUserBy(userUuid)?.role;
    if (!role) return undefined;
    return role === EduRoleType.student || role === EduRoleType.audience ? 'student' : 'teacher';
  }
}
