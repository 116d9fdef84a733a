import { actionBound, makeObservable, reaction, runInAction } from 'mobx';
import { BizLogger } from '../../services/biz-logger';
import type { CheckInResult } from '../../services/edu-sdk-api';
import { QuitRoomReason } from '../../services/enums';
import { TOKEN_EXPIRED } from '../../services/error-texts';
import { reportService } from '../../services/report-service';
import type { RoomApi } from '../../services/room-api';
import { EduLogger, GenericError, GenericErrorWrapper } from '../../session-core';
import type { EduClassroomManager } from '../../session-core/room/classroom-manager';
import type { EduManagerEvents } from '../../session-core/room/events';
import type { Cause } from '../../wire/room';
import type { AppStore } from '../root/app-store';
import { SmallClassStore } from '../small-class';
import { followCause, type PropertyChange } from './causes';
import { explained } from './failures';
import { getSessionConfig, joinClass } from './joining';
import { Lesson } from './lesson';
import { takeStreams } from './room-lists';
import { Visit } from './visit';

/** Half a second: the shown class time never looks stuck. */
const CLASS_TIME_MS = 500;

/**
 * One class session: the way in, what happens in the class, and the way out.
 * It is one class cut into files; each link extends the one above it.
 *
 *     IntervalHost  ../interval-host  periodic timers by name
 *     RoomValues    values.ts         the other stores, the local user's part, the room's properties
 *     ClassChat     chat.ts           sending, history and the ban; holds the `ChatList`
 *     Lesson        lesson.ts         rewards, kicks and the end; holds the `ClassClock`
 *     RoomStore     here              join and leave; holds the `SmallClassStore` and the `Visit`
 *
 * The steps of the join stand in joining.ts; class-events.ts follows the room from then on.
 */
export class RoomStore extends Lesson {
  readonly smallClassStore: SmallClassStore;
  /** From the start of the join on. */
  roomApi?: RoomApi;
  private readonly disposers: (() => void)[] = [];
  private visit?: Visit;

  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, { reset: actionBound });
    this.smallClassStore = new SmallClassStore(this);
  }

  /**
   * Call it once, when the room page mounts. Resolves when the user is in the class, or when the room was
   * released on the way. A failure opens a dialog and rejects.
   */
  join = async (): Promise<void> => {
    const visit = new Visit();
    this.visit = visit;
    const { uiStore } = this.appStore;
    this.disposers.push(
      reaction(
        () => this.sceneStore.classState,
        (state) => void this.onClassStateChanged(state),
      ),
    );
    uiStore.startLoading();
    runInAction(() => (this.stage = 'entering'));
    try {
      await joinClass(this, visit);
    } catch (cause) {
      await this.giveUp(visit, cause);
    }
  };

  /** Always resolves: a step that fails doesn't keep the others from running. */
  leave = async (): Promise<void> => {
    const { visit, sceneStore, appStore } = this;
    visit?.end();
    runInAction(() => (sceneStore.joiningRTC = false));
    // On a dead line each of them waits some seconds for its answer.
    await Promise.all([
      attempt(() => sceneStore.leaveRtc()),
      attempt(() => appStore.boardStore.leave()),
      attempt(() => this.eduManager.logout()),
    ]);
    await attempt(async () => visit?.classroom?.leave());
    this.stopClassTime();
    try {
      this.reset();
    } catch (error) {
      BizLogger.error(GenericErrorWrapper(error).message);
      await attempt(async () => this.reset());
    }
    appStore.uiStore.updateCurSeqId(0);
    appStore.uiStore.updateLastSeqId(0);
  };

  getSessionConfig() {
    return getSessionConfig(this);
  }

  /** The clock stops also when a neighbour fails. */
  reset(): void {
    try {
      this.appStore.resetStates();
      this.sceneStore.reset();
    } finally {
      this.record.clear();
      this.forgetClass();
      this.chatList.clear();
      this.clock.stop();
      for (const dispose of this.disposers.splice(0)) dispose();
    }
  }

  /** What a change of the room's properties means, by the reason that came with it. */
  handleCause(cause: Cause, change: PropertyChange): void {
    followCause(this, cause, change);
  }

  /** What the check-in says of the class. This may close it at once. */
  takeCheckIn(reply: CheckInResult): void {
    this.clock.start(reply);
    if (reply.relay) this.appStore.mediaService.useRelay(reply.relay);
    runInAction(() => {
      this.record.canChatting = !reply.muteChat;
      this.record.isRecorded = Boolean(reply.isRecording);
      this.record.classState = reply.state;
    });
  }

  /** The join is complete. */
  takeClass(classroom: EduClassroomManager): void {
    runInAction(() => {
      this.roomProperties = classroom.getClassroomInfo().roomProperties;
      this.record.userList = classroom.getFullUserList();
      takeStreams(this, classroom);
      this.joined = true;
      this.roomJoined = true;
    });
  }

  countClassTime(startTime: number): void {
    this.addInterval('timer', () => this.appStore.updateTime(startTime), CLASS_TIME_MS);
  }

  stopClassTime(): void {
    this.delInterval('timer');
  }

  /** A login elsewhere ends the class here. */
  async followConnection({ newState, reason }: EduManagerEvents['ConnectionStateChanged'][0]): Promise<void> {
    runInAction(() => (this.isLineAway = newState === 'RECONNECTING'));
    if (newState === 'ABORTED' && reason === 'REMOTE_LOGIN') {
      await this.releaseRoom();
      this.appStore.uiStore.fireToast('toast.classroom_remote_join');
      this.noticeQuitRoomWith(QuitRoomReason.Kick);
    }
    reportService.updateConnectionState(newState);
  }

  /** Another entry, with a new token, is the only way back. */
  async endExpired(): Promise<void> {
    await this.releaseRoom();
    const error = new GenericError({ message: 'the token has expired' }, { errCode: TOKEN_EXPIRED });
    this.appStore.uiStore.fireDialog('generic-error-dialog', { error });
  }

  /** After a release only the started steps are undone: whoever released the room told the user why. */
  private async giveUp(visit: Visit, cause: unknown): Promise<void> {
    const { uiStore } = this.appStore;
    this.eduManager.removeAllListeners();
    uiStore.stopLoading();
    if (visit.isOver) return this.leave();
    try {
      await this.appStore.destroy();
    } catch (error) {
      EduLogger.info(' appStore.destroyRoom ', GenericErrorWrapper(error).message);
    }
    const error = GenericErrorWrapper(cause);
    void reportService.reportElapse('joinRoom', 'end', { result: false, errCode: error.message });
    uiStore.fireDialog('generic-error-dialog', { error: explained(error) });
    throw error;
  }
}

async function attempt(step: () => Promise<void>): Promise<void> {
  try {
    await step();
  } catch (error) {
    BizLogger.error(GenericErrorWrapper(error).message);
  }
}
