/*
 * Takes a client into a room and out of it again, and answers questions about the room from the
 * data controller kept in `eduManager._dataBuffer`. Joining asks the service for an entry, gives
 * the result to the data, joins the room's channel, fetches a snapshot and applies it, in that
 * order; the user service is made last. The getters look the data up at the call, so that after it
 * was removed they give undefined or empty values. `leave()` may come during a wait of the join,
 * which then fails.
 */
import { Emitter } from '../../base/emitter';
import { EduRoleType } from '../enums';
import { GenericErrorWrapper } from '../errors';
import { EduLogger } from '../logging/logger';
import { reportService } from '../setup';
import { channelIntake } from './channel-intake';
import type { EduDataController, RoomHost } from './data-controller';
import type { EduManager } from './edu-manager';
import type { ClassroomEvents } from './events';
import type { EduClassroomInfo, EduStream, EduStreamData, EduUser, EduUserData } from './records';
import type { ChannelObserver, RtmWrapper } from './rtm-wrapper';
import type { EduApiService, EduEntryResult } from './scene-api';
import { EduUserService } from './user-service';

export interface JoinParams {
  userRole: EduRoleType;
  roomUuid: string;
  userName: string;
  userUuid: string;
  /**
   * Left out or empty, it is sent to the service as '0'.
   */
  streamUuid?: string;
  /** Told by the stores and not used here. */
  sceneType?: number;
}

interface ClassroomOptions {
  roomUuid: string;
  roomName: string;
  eduManager: EduManager;
  apiService: EduApiService;
}

type Handler<K extends keyof ClassroomEvents> = (...payload: ClassroomEvents[K]) => void;

/** One classroom: entering and leaving it, its events and what is known of it. */
export class EduClassroomManager implements RoomHost {
  readonly eduManager: EduManager;
  /**
   * Key of this room's data in `_dataBuffer`, and the channel name a message must carry to be
   * taken in.
   */
  readonly rawRoomUuid: string;
  readonly roomName: string;
  readonly apiService: EduApiService;
  readonly bus = new Emitter<ClassroomEvents>();
  /**
   * Set once joining the channel has resolved, and cleared again by `leaveChannel()`.
   */
  private observer?: ChannelObserver;
  private joinedUserService?: EduUserService;

  constructor({ roomUuid, roomName, eduManager, apiService }: ClassroomOptions) {
    this.rawRoomUuid = roomUuid;
    this.roomName = roomName;
    this.eduManager = eduManager;
    this.apiService = apiService;
  }

  get roomUuid(): string {
    return this.rawRoomUuid;
  }

  /** There is one from the end of a successful join on. */
  get userService(): EduUserService | undefined {
    return this.joinedUserService;
  }

  /** None after the room was left. */
  get data(): EduDataController | undefined {
    return this.eduManager._dataBuffer.get(this.rawRoomUuid);
  }

  get rtmWrapper(): RtmWrapper | undefined {
    return this.eduManager.rtmWrapper;
  }

  get localUser(): EduUserData | undefined {
    return this.data?.localUser;
  }

  get userToken(): string | undefined {
    return this.data?.userToken;
  }

  get classroom(): EduClassroomInfo {
    // The empty record lets callers read the three parts without asking whether there is data.
    return this.data?.classroom ?? { roomInfo: {}, roomStatus: {}, roomProperties: {} };
  }

  get studentList(): EduUser[] {
    return this.usersAs(EduRoleType.student);
  }

  get teacherList(): EduUser[] {
    return this.usersAs(EduRoleType.teacher);
  }

  on<K extends keyof ClassroomEvents>(event: K, handler: Handler<K>): void {
    this.bus.on(event, handler);
  }

  off<K extends keyof ClassroomEvents>(event: K, handler: Handler<K>): void {
    this.bus.off(event, handler);
  }

  emit<K extends keyof ClassroomEvents>(event: K, ...payload: ClassroomEvents[K]): void {
    this.bus.emit(event, ...payload);
  }

  removeAllEventListener(): void {
    this.bus.removeAllListeners();
  }

  getLocalUser(): EduUserData | undefined {
    return this.localUser;
  }

  getClassroomInfo(): EduClassroomInfo {
    return this.classroom;
  }

  getLocalStreamData(): EduStreamData | undefined {
    return this.data?.localStreamData;
  }

  getLocalScreenData(): EduStreamData | undefined {
    return this.data?.localScreenShareStream;
  }

  getFullUserList(): EduUser[] {
    return (this.data?.userList ?? []).map(({ user }) => user);
  }

  getFullStreamList(): EduStream[] {
    return (this.data?.streamList ?? []).map(({ stream }) => stream);
  }

  /** Students who came as audience are not counted. */
  getStudentCount(): number {
    return this.studentList.length;
  }

  getTeacherCount(): number {
    return this.teacherList.length;
  }

  getStudentList(): EduUser[] {
    return this.studentList;
  }

  getTeacherList(): EduUser[] {
    return this.teacherList;
  }

  async join(params: JoinParams): Promise<void> {
    try {
      await reportService.measure({ event: 'joinRoom', category: 'end' }, () => this._join(params));
    } catch (error) {
      // Stops the timer and the syncing, so that nothing more is applied to a room that was not
      // entered. The data stays in `_dataBuffer`, and `setLocalData()` opens it again at the next
      // attempt.
      this.data?.close();
      // It may be tried again, and a channel can be joined only once.
      await this.leaveChannel().catch(() => {});
      throw error;
    }
  }

  async prepareRoomJoin({ userRole, userName, userUuid, streamUuid }: JoinParams): Promise<EduEntryResult> {
    EduLogger.info('[EDU-STATE] [ClassRoom Manager] [breakout] params ', userRole);
    // This classroom's own uuid is sent; the `roomUuid` among the params is not read.
    const { roomUuid } = this;
    const entry = { roomUuid, userRole, userName, userUuid, streamUuid: streamUuid || '0' };
    return this.apiService.joinRoom(entry);
  }

  /**
   * The data is closed before the channel is left, so that messages still coming in during the
   * wait start no run. It is deleted from `_dataBuffer` afterwards; if leaving the channel
   * rejects, the closed data stays there.
   */
  async leave(): Promise<void> {
    const { roomUuid, rtmWrapper } = this;
    this.data?.close();
    EduLogger.debug('leave classroom ', roomUuid);
    await this.leaveChannel();
    if (!rtmWrapper) return;
    this.eduManager._dataBuffer.delete(this.rawRoomUuid);
    EduLogger.debug('leave classroom ', roomUuid, ' success');
  }

  joinRTC(_params?: unknown): Promise<never> {
    return Promise.reject('joinRTC not implement');
  }

  leaveRTC(): Promise<never> {
    return Promise.reject('leaveRTC not implement');
  }

  /** Pages only: the room's streams decide what the media service receives. */
  syncStreamCoordinator(): void {
    if (this.data) this.data.streamCoordinator = this.eduManager.streamCoordinator;
  }

  private usersAs(role: EduRoleType): EduUser[] {
    return this.getFullUserList().filter((user) => user.role === role);
  }

  private async _join(params: JoinParams): Promise<void> {
    const { roomUuid } = this;
    // Fails before the service is asked when there is no data for this room.
    this.requireData();
    EduLogger.debug('[EDU-STATE] [ClassRoom Manager] join classroom ', roomUuid);
    const entry = await this.prepareRoomJoin(params);
    EduLogger.debug(
      '[EDU-STATE] [ClassRoom Manager] join classroom [prepareRoomJoin] ',
      roomUuid,
      ' success',
    );
    const { rtmWrapper } = this;
    if (!rtmWrapper) return;
    const data = this.requireData();
    // Comes before the channel and the snapshot because it opens the syncing again: closed data
    // plans no run and applies nothing, and a failed attempt leaves it closed.
    data.setLocalData(entry);
    await this.joinChannel(rtmWrapper, data);
    await data.syncFullSequence();
    // Applies at once and throws the first failure, so a snapshot that can't be applied fails the
    // join. One that could not be fetched doesn't: nothing is ready then, and a later attempt
    // fills the room. With a snapshot at 10 and messages 11 and 12 heard meanwhile, this one run
    // applies all three.
    this.requireData().BatchUpdateData();
    // Thrown in here so that `join()` closes the data and leaves the channel, as after a failed
    // request.
    if (data.isOvertaken) throw GenericErrorWrapper('another entry has taken the place of this one');
    this.joinedUserService = new EduUserService(this);
    EduLogger.debug('join classroom ', roomUuid, ' success');
  }

  /** Asked again after each wait of the join: the classroom may be left while it is being entered. */
  private requireData(): EduDataController {
    if (!this.data) throw GenericErrorWrapper('the classroom was left');
    return this.data;
  }

  private async leaveChannel(): Promise<void> {
    // The listeners go first, so that this observer hands on nothing while the leave is awaited.
    this.observer?.removeAllListeners();
    this.observer = undefined;
    EduLogger.debug('leave rtm channel ', this.roomUuid);
    await this.rtmWrapper?.leave({ channelName: this.roomUuid });
  }

  /** Heard from the first moment on: what comes before the snapshot waits for it. */
  private async joinChannel(rtmWrapper: RtmWrapper, data: EduDataController): Promise<void> {
    const name = { channelName: this.roomUuid };
    const [channel, observer] = rtmWrapper.createObserverChannel(name);
    EduLogger.debug('[EDU-STATE] add ChannelMessage onChannelMessageHandler');
    observer.on('ChannelMessage', channelIntake(this.roomUuid, data));
    EduLogger.debug('[EDU-STATE] join');
    await rtmWrapper.join(channel, observer, name);
    EduLogger.debug('[EDU-STATE] join success');
    // Has to be set before the check below: if the room was left during the wait, the second
    // `leave()` finds the observer here and removes its listeners. `_join()` then fails at its
    // next `requireData()`.
    this.observer = observer;
    // The leave came too early to find the channel.
    if (!this.data) await this.leave();
  }
}
