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

type Flag = (typeof FLAGS)[Work]['teacher' | 'student'];

/** What is being done to somebody's devices. His tile shows it meanwhile. */
export abstract class SceneWork extends SceneTiles {
  setOpeningCamera(isBusy: boolean, userUuid: string): void {
    this.mark(this.flagOf('openingCamera', userUuid), isBusy);
  }

  setClosingCamera(isBusy: boolean, userUuid: string): void {
    this.mark(this.flagOf('closingCamera', userUuid), isBusy);
  }

  setLoadingMicrophone(isBusy: boolean, userUuid: string): void {
    this.mark(this.flagOf('loadingMicrophone', userUuid), isBusy);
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
    // Found before the step: he may have left by its end.
    const flag = this.flagOf(work, userUuid);
    this.mark(flag, true);
    try {
      await step();
    } finally {
      this.mark(flag, false);
    }
  }

  private mark(flag: Flag | undefined, isBusy: boolean): void {
    if (flag) runInAction(() => (this[flag] = isBusy));
  }

  private flagOf(work: Work, userUuid: string): Flag | undefined {
    const side = this.sideOf(userUuid);
    return side && FLAGS[work][side];
  }

  private sideOf(userUuid: string): 'teacher' | 'student' | undefined {
    if (userUuid === this.userUuid)
      return this.localUser.userRole === EduRoleTypeEnum.teacher ? 'teacher' : 'student';
    const role = this.getUserBy(userUuid)?.role;
    if (!role) return undefined;
    return role === EduRoleType.student || role === EduRoleType.audience ? 'student' : 'teacher';
  }
}
