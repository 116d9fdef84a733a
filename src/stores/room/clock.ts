import { actionBound, computed, makeObservable, observable, observableRef, runInAction } from 'mobx';
import type { CheckInResult } from '../../services/edu-sdk-api';
import { ClassState } from '../../services/enums';
import { EduLogger, GenericErrorWrapper } from '../../session-core';
import type { LiveClassStatus } from '../contract';
import type { AppStore } from '../root/app-store';
import { MinuteNotices } from './notices';
import { RoomValues } from './values';

const TICK_MS = 1000;

/** Minutes before the class starts, ends and closes at which the user hears of it. */
const BEFORE_START = [5, 3, 1];
const BEFORE_END = [5, 1];
const BEFORE_CLOSE = [1];

export interface ClassroomSchedule {
  /** Ms since the epoch. */
  startTime: number;
  /** In seconds. */
  duration: number;
  /** In seconds: how long the room stays open after its scheduled end. */
  closeDelay: number;
}

/** The class clock: the service's time, what it means for the class, and the notices it gives. */
export abstract class ClassClock extends RoomValues {
  /** The page's clock at the last tick. */
  time = 0;
  /** The service's clock minus the page's. */
  timeShift = 0;
  classroomSchedule?: ClassroomSchedule;
  private readonly notices = new MinuteNotices();
  private timer?: ReturnType<typeof setTimeout>;

  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
      time: observable,
      timeShift: observable,
      classroomSchedule: observableRef,
      calibratedTime: computed,
      classTimeDuration: computed,
      liveClassStatus: computed,
      isClassroomDelayed: computed,
      tickClassroom: actionBound,
      checkClassroomNotification: actionBound,
    });
  }

  get calibratedTime(): number {
    return this.time + this.timeShift;
  }

  /** Ms to the start, since the start or since the scheduled end; -1 when there is nothing to count. */
  get classTimeDuration(): number {
    if (!this.classroomSchedule) return -1;
    const { startTime, duration } = this.classroomSchedule;
    const sinceStart = this.calibratedTime - startTime;
    const { classState } = this.sceneStore;
    if (classState === ClassState.beforeStart) return Math.max(0, -sinceStart);
    if (classState === ClassState.start) return Math.max(0, sinceStart);
    if (classState === ClassState.end) return Math.max(0, sinceStart - duration * 1000);
    return -1;
  }

  get liveClassStatus(): LiveClassStatus {
    const { classTimeDuration: duration, classroomSchedule } = this;
    if (duration < 0 || !classroomSchedule) return { classState: 'default', duration };
    const { classState } = this.sceneStore;
    if (classState === ClassState.beforeStart) return { classState: 'pre-class', duration };
    if (classState === ClassState.start) return { classState: 'in-class', duration };
    const sinceStart = Math.max(0, this.calibratedTime - classroomSchedule.startTime);
    return { classState: 'end-class', duration: sinceStart };
  }

  get isClassroomDelayed(): boolean {
    return this.sceneStore.classState === ClassState.end;
  }

  /** One second of the clock; each tick asks for the next one. */
  tickClassroom(): void {
    this.time = Date.now();
    this.checkClassroomNotification();
    clearTimeout(this.timer);
    this.timer = setTimeout(this.tickClassroom, TICK_MS);
  }

  checkClassroomNotification(): void {
    if (!this.classroomSchedule) return;
    const { classState } = this.sceneStore;
    const { uiStore } = this.appStore;
    const reason = this.timeLeft;
    const passes = (minutes: number[]): boolean => this.notices.passes(classState, reason, minutes);
    if (classState === ClassState.beforeStart && passes(BEFORE_START))
      uiStore.fireToast('toast.time_interval_between_start', { reason });
    if (classState === ClassState.start && passes(BEFORE_END))
      uiStore.fireToast('toast.time_interval_between_end', { reason });
    if (classState !== ClassState.end) return;
    if (passes(BEFORE_CLOSE)) uiStore.fireToast('toast.time_interval_between_close', { reason });
    if (reason < 0) this.sceneStore.classState = ClassState.close;
  }

  /** A closed class takes everybody out; an ended one says how long the room stays open. */
  onClassStateChanged = async (state: ClassState): Promise<void> => {
    const { uiStore } = this.appStore;
    if (state === ClassState.close) {
      await this.releaseRoom();
      uiStore.fireDialog('room-end-notice', { state });
    }
    if (state !== ClassState.end || !this.classroomSchedule) return;
    if (this.timeLeft > 0) uiStore.fireToast('toast.class_is_end', { reason: this.timeLeft });
  };

  protected startClock({ ts, startTime, duration, closeDelay }: CheckInResult): void {
    runInAction(() => {
      this.timeShift = ts - Date.now();
      this.classroomSchedule = { startTime, duration, closeDelay: closeDelay || 0 };
    });
    this.tickClassroom();
  }

  protected stopClock(): void {
    clearTimeout(this.timer);
    this.notices.forget();
    this.time = 0;
    this.classroomSchedule = undefined;
  }

  /** Whatever goes wrong on the way out, the user must learn why the class is over. */
  async releaseRoom(): Promise<void> {
    try {
      await this.appStore.releaseRoom();
    } catch (error) {
      EduLogger.info('appStore.destroyRoom failed: ', GenericErrorWrapper(error).message);
    }
  }

  /** Ms until the class starts, should end or closes. Negative when it is overdue. */
  private get timeLeft(): number {
    const { classState } = this.sceneStore;
    if (classState === ClassState.beforeStart) return this.classTimeDuration;
    const { duration = 0, closeDelay = 0 } = this.classroomSchedule ?? {};
    const whole = classState === ClassState.start ? duration : closeDelay;
    return whole * 1000 - this.classTimeDuration;
  }
}
