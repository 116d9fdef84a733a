import {
  action,
  actionBound,
  compareStructural,
  computed,
  makeObservable,
  observable,
  observableRef,
  runInAction,
} from 'mobx';
import { ServiceClock } from '../../base/service-clock';
import { steadyNow } from '../../base/steady-now';
import { BizLogger } from '../../services/biz-logger';
import { type CheckInResult, eduSDKApi } from '../../services/edu-sdk-api';
import { ClassState } from '../../services/enums';
import type { ClassSchedule } from '../../wire/room';
import type { AppStore } from '../root/app-store';
import { inTime } from '../wait';
import type { ClassRecord } from './class-record';
import { MinuteNotices } from './notices';

const TICK_MS = 1000;

/** Ms. Two clocks of one computer part by more than this when it has slept, or when one was set. */
const SLEPT_MS = 2000;

/** Ms. The line may still be away after a sleep. */
const ANSWER_MS = 5000;

/** Ms. The class ends at another time altogether: its notices count anew. */
const NEW_TIME_MS = 60_000;

/** Minutes before the class starts, ends and closes at which the user hears of it. */
const BEFORE_START = [5, 3, 1];
const BEFORE_END = [5, 1];
const BEFORE_CLOSE = [1];

export type ClassroomSchedule = ClassSchedule;

export interface LiveClassStatus {
  classState: 'default' | 'pre-class' | 'in-class' | 'end-class';
  /** In ms. */
  duration: number;
}

/** The class clock: the service's time, what it means for the class, and the notices it gives. */
export class ClassClock {
  /** The page's clock at the last tick. */
  time = 0;
  /** The service's clock minus the page's. */
  timeShift = 0;
  schedule?: ClassroomSchedule;
  private service = new ServiceClock();
  /** The page's clock minus the steady one, when the service last told its time. */
  private lead = 0;
  private isAsking = false;
  private readonly notices = new MinuteNotices();
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly record: ClassRecord,
    private readonly stores: Pick<AppStore, 'uiStore'>,
  ) {
    makeObservable(this, {
      time: observable,
      timeShift: observable,
      schedule: observableRef,
      calibratedTime: computed,
      classTimeDuration: computed,
      liveClassStatus: computed,
      tick: actionBound,
      giveNotices: action,
      follow: action,
      stop: action,
    });
  }

  get calibratedTime(): number {
    return this.time + this.timeShift;
  }

  /** Ms to the start, since the start or since the scheduled end; -1 when there is nothing to count. */
  get classTimeDuration(): number {
    if (!this.schedule) return -1;
    const { startTime, duration } = this.schedule;
    const sinceStart = this.calibratedTime - startTime;
    const { classState } = this.record;
    if (classState === ClassState.beforeStart) return Math.max(0, -sinceStart);
    if (classState === ClassState.start) return Math.max(0, sinceStart);
    if (classState === ClassState.end) return Math.max(0, sinceStart - duration * 1000);
    return -1;
  }

  get liveClassStatus(): LiveClassStatus {
    const { classTimeDuration: duration, schedule } = this;
    if (duration < 0 || !schedule) return { classState: 'default', duration };
    const { classState } = this.record;
    if (classState === ClassState.beforeStart) return { classState: 'pre-class', duration };
    if (classState === ClassState.start) return { classState: 'in-class', duration };
    const sinceStart = Math.max(0, this.calibratedTime - schedule.startTime);
    return { classState: 'end-class', duration: sinceStart };
  }

  /** Ms until the class starts, should end or closes. Negative when it is overdue. */
  get timeLeft(): number {
    const { classState } = this.record;
    if (classState === ClassState.beforeStart) return this.classTimeDuration;
    const { duration = 0, closeDelay = 0 } = this.schedule ?? {};
    const whole = classState === ClassState.start ? duration : closeDelay;
    return whole * 1000 - this.classTimeDuration;
  }

  /** The service has closed the class. True at once after a sleep, in which the steady clock may have stood. */
  get isOver(): boolean {
    const { startTime, duration, closeDelay } = this.schedule!;
    const slept = Date.now() - steadyNow() - this.lead;
    return this.service.now + slept > startTime + (duration + closeDelay) * 1000;
  }

  /** One second of the clock; each tick asks for the next one. */
  tick(): void {
    this.time = Date.now();
    this.timeShift = this.service.now - this.time;
    void this.askAfterSleep();
    this.giveNotices();
    clearTimeout(this.timer);
    this.timer = setTimeout(this.tick, TICK_MS);
  }

  /** Also closes a class whose time is up. */
  giveNotices(): void {
    if (!this.schedule) return;
    const { classState } = this.record;
    const { uiStore } = this.stores;
    const reason = this.timeLeft;
    const passes = (minutes: number[]): boolean => this.notices.passes(classState, reason, minutes);
    if (classState === ClassState.beforeStart && passes(BEFORE_START))
      uiStore.fireToast('toast.time_interval_between_start', { reason });
    if (classState === ClassState.start && passes(BEFORE_END))
      uiStore.fireToast('toast.time_interval_between_end', { reason });
    if (classState !== ClassState.end) return;
    if (passes(BEFORE_CLOSE)) uiStore.fireToast('toast.time_interval_between_close', { reason });
    if (reason < 0) this.record.classState = ClassState.close;
  }

  start({ ts, startTime, duration, closeDelay }: CheckInResult): void {
    this.service = new ServiceClock();
    this.takeTime(ts);
    runInAction(() => (this.schedule = { startTime, duration, closeDelay: closeDelay || 0 }));
    this.tick();
  }

  /** The class has one schedule. Who came before the teacher checked in to another one. */
  follow(schedule: ClassroomSchedule): void {
    if (!this.schedule || compareStructural(schedule, this.schedule)) return;
    const before = this.timeLeft;
    this.schedule = schedule;
    if (Math.abs(this.timeLeft - before) >= NEW_TIME_MS) this.notices.forget();
  }

  stop(): void {
    clearTimeout(this.timer);
    this.notices.forget();
    this.time = 0;
    this.schedule = undefined;
  }

  private takeTime(ts?: number): void {
    if (ts) this.service.see(ts);
    this.lead = Date.now() - steadyNow();
  }

  /** The steady clock may have stood meanwhile. Without an answer the next tick asks again. */
  private async askAfterSleep(): Promise<void> {
    const hasSlept = Math.abs(Date.now() - steadyNow() - this.lead) > SLEPT_MS;
    if (!hasSlept || this.isAsking) return;
    this.isAsking = true;
    try {
      this.takeTime(await inTime(eduSDKApi.getTime(), ANSWER_MS, 'the service does not tell its time'));
    } catch (error) {
      BizLogger.warn('[clock]', error);
    } finally {
      this.isAsking = false;
    }
  }
}
