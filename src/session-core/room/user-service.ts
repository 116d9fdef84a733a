import { Emitter } from '../../base/emitter';
import { EduAudioSourceType, EduVideoSourceType, PeerInviteEnum } from '../enums';
import { GenericErrorWrapper } from '../errors';
import { EduLogger } from '../logging/logger';
import type { LocalStreamType } from './events';
import type { EduClassroomManager } from './classroom-manager';
import type { EduDataController } from './data-controller';
import {
  type ChangeOrigin,
  type EduStream,
  EduStreamData,
  type EduUser,
  type RoomPropertyRecord,
  type StreamOwner,
} from './records';
import { NO_ORIGIN } from './room-record';
import type { EduApiService, StreamAddress, StreamGrant } from './scene-api';

type Receiver = Pick<EduUser, 'userUuid' | 'userName'>;
type RemoteStream = Pick<EduStream, 'streamUuid'> & { userInfo: Pick<StreamOwner, 'userUuid'> };
type StreamSwitch = boolean | number;

/** What the local user does to its room. Most changes show only when the service tells everybody. */
export class EduUserService extends Emitter<Record<never, unknown[]>> {
  private switches = 0;

  constructor(readonly roomManager: EduClassroomManager) {
    super();
  }

  get roomUuid(): string {
    return this.roomManager.roomUuid;
  }

  get apiService(): EduApiService {
    return this.roomManager.apiService;
  }

  get data(): EduDataController {
    const { data } = this.roomManager;
    if (!data) throw GenericErrorWrapper('the classroom was left');
    return data;
  }

  get localUser(): Partial<EduUser> {
    return this.data.localUser?.user ?? {};
  }

  get localUserUuid(): string {
    return this.localUser.userUuid ?? '';
  }

  get localStream(): EduStreamData | undefined {
    return this.data.localStreamData;
  }

  /** Its `streamUuid` and `token` open the media channel for the shared screen. */
  get screenStream(): EduStreamData | undefined {
    return this.data.localScreenShareStream;
  }

  async publishStream(stream: Omit<EduStream, 'userInfo'>): Promise<Omit<StreamGrant, 'ts'>> {
    const { streamUuid, streamName, hasAudio, hasVideo, videoSourceType, audioSourceType } = stream;
    const published = { streamUuid, streamName, hasAudio, hasVideo, videoSourceType, audioSourceType };
    const reply = await this.upsert(published);
    this.keep('main', published, reply);
    return { streamUuid: reply.streamUuid, rtcToken: reply.rtcToken };
  }

  async unpublishStream({ streamUuid }: { streamUuid: string }): Promise<void> {
    await this.apiService.deleteBizStream(this.own(streamUuid));
    EduLogger.info('[EDU-STATE] unpublish stream remove local stream, streamUuid: ', streamUuid);
    this.data.removeLocalStream(streamUuid);
  }

  /** A screen that was shared before keeps its uuid and name; a first one gets its uuid from the service. */
  async startShareScreen(): Promise<void> {
    const known = this.screenStream?.stream;
    const isFirst = !known?.streamUuid;
    const screen = {
      streamUuid: isFirst ? '0' : known.streamUuid,
      streamName: isFirst ? `${this.localUser.userName}的屏幕共享` : known.streamName,
      videoSourceType: EduVideoSourceType.screen,
      audioSourceType: EduAudioSourceType.mic,
      hasVideo: true,
      hasAudio: true,
    };
    const reply = await this.upsert(screen);
    this.keep('screen', { ...screen, streamUuid: reply.streamUuid }, reply);
  }

  async stopShareScreen(): Promise<void> {
    const streamUuid = this.screenStream?.stream.streamUuid;
    if (!streamUuid) return;
    await this.apiService.stopShareScreen(this.roomUuid, streamUuid, this.localUserUuid);
    EduLogger.info('[EDU-STATE] unpublish stream remove local screen stream, streamUuid: ', streamUuid);
    this.data.removeLocalStream(streamUuid);
  }

  /** A state not given stays as it is. */
  async updateMainStreamState(states: {
    videoState?: StreamSwitch;
    audioState?: StreamSwitch;
  }): Promise<void> {
    const main = this.data.streamMap.main;
    if (!main || !this.localStream) throw GenericErrorWrapper('there is no main stream');
    const asNumber = (state?: StreamSwitch) => (state === undefined ? undefined : Number(Boolean(state)));
    await this.apiService.updateBizStream({
      ...this.own(main.streamUuid),
      streamName: this.localStream.stream.streamName,
      videoState: asNumber(states.videoState),
      audioState: asNumber(states.audioState),
      generateToken: false,
      switchNumber: ++this.switches,
    });
  }

  sendRoomMessage(msg: unknown) {
    return this.apiService.sendChannelMessage({ msg, roomUuid: this.roomUuid });
  }

  sendUserMessage(msg: unknown, { userUuid }: Pick<EduUser, 'userUuid'>) {
    return this.apiService.sendPeerMessage({ msg, userId: userUuid, roomUuid: this.roomUuid });
  }

  sendRoomChatMessage(message: string) {
    return this.apiService.sendRoomChatMessage({ message, roomUuid: this.roomUuid });
  }

  sendUserChatMessage(message: string, remoteUser: Pick<EduUser, 'userUuid'>) {
    return this.apiService.sendUserChatMessage({ message, remoteUser, roomUuid: this.roomUuid });
  }

  updateRoomProperties(record: { key: string; value: unknown; cause?: ChangeOrigin }) {
    return this.apiService.updateRoomProperties({ ...record, roomUuid: this.roomUuid });
  }

  updateRoomBatchProperties(record: { properties: RoomPropertyRecord; cause?: ChangeOrigin }) {
    return this.apiService.updateRoomBatchProperties({ ...record, roomUuid: this.roomUuid });
  }

  updateRoomProperties2(properties: RoomPropertyRecord, cause?: ChangeOrigin) {
    return this.batchUpdateRoomAttributes(properties, cause);
  }

  batchUpdateRoomAttributes(properties: RoomPropertyRecord, cause?: ChangeOrigin) {
    return this.apiService.batchUpdateRoomAttributes(this.roomUuid, properties, cause);
  }

  batchRemoveRoomAttributes(cause?: ChangeOrigin) {
    return this.apiService.batchRemoveRoomAttributes(this.roomUuid, cause);
  }

  updateCourseState(courseState: number) {
    return this.apiService.updateCourseState({ courseState: Number(courseState), roomUuid: this.roomUuid });
  }

  kickUser(userUuid: string) {
    return this.apiService.kickUser({ userUuid, roomUuid: this.roomUuid });
  }

  /** `enable` true mutes. */
  allowStudentChatByRole(enable: boolean, roles: string[]) {
    return this.apiService.allowStudentChatByRole({ enable, roles, roomUuid: this.roomUuid });
  }

  muteStudentChatByRoles(roles: string[]) {
    return this.allowStudentChatByRole(true, roles);
  }

  unmuteStudentChatByRoles(roles: string[]) {
    return this.allowStudentChatByRole(false, roles);
  }

  allowRemoteStudentChat(muteChat: boolean | number, { userUuid }: Pick<EduUser, 'userUuid'>) {
    return this.apiService.allowRemoteStudentChat({ muteChat, userUuid, roomUuid: this.roomUuid });
  }

  remoteStartStudentCamera(stream: RemoteStream) {
    return this.apiService.remoteStartStudentCamera(this.addressOf(stream));
  }

  remoteStopStudentCamera(stream: RemoteStream) {
    return this.apiService.remoteStopStudentCamera(this.addressOf(stream));
  }

  remoteStartStudentMicrophone(stream: RemoteStream) {
    return this.apiService.remoteStartStudentMicrophone(this.addressOf(stream));
  }

  remoteStopStudentMicrophone(stream: RemoteStream) {
    return this.apiService.remoteStopStudentMicrophone(this.addressOf(stream));
  }

  remoteCloseStudentStream(stream: RemoteStream) {
    return this.apiService.remoteCloseStudentStream(this.addressOf(stream));
  }

  inviteStreamBy(address: StreamAddress) {
    return this.apiService.inviteUserPublishStream(address);
  }

  batchUpsertStream(streams: object[]) {
    return this.apiService.batchUpsertStream({ streams, roomUuid: this.roomUuid });
  }

  batchDeleteStream(streams: object[]) {
    return this.apiService.batchDeleteStream({ streams, roomUuid: this.roomUuid });
  }

  batchUpdateStreamAttributes(streams: object[], cause?: ChangeOrigin) {
    return this.apiService.batchUpdateStreamAttributes(streams, cause);
  }

  batchRemoveStreamAttributes(streams: object[], cause?: ChangeOrigin) {
    return this.apiService.batchRemoveStreamAttributes(streams, cause);
  }

  batchRemoveUserAttributes(userUuid: string, cause?: ChangeOrigin) {
    return this.apiService.batchRemoveUserAttributes(this.roomUuid, userUuid, cause);
  }

  sendCoVideoApply(teacher: Receiver) {
    return this.sendCoVideo(teacher, PeerInviteEnum.studentApply);
  }

  acceptCoVideoApply(student: Receiver) {
    return this.sendCoVideo(student, PeerInviteEnum.teacherAccept);
  }

  rejectCoVideoApply(student: Receiver) {
    return this.sendCoVideo(student, PeerInviteEnum.teacherReject);
  }

  studentCancelApply(teacher: Receiver) {
    return this.sendCoVideo(teacher, PeerInviteEnum.studentCancel);
  }

  studentCloseStream(teacher: Receiver) {
    return this.sendCoVideo(teacher, PeerInviteEnum.studentStop);
  }

  teacherCloseStream(student: Receiver) {
    return this.sendCoVideo(student, PeerInviteEnum.teacherStop);
  }

  private get localOwner(): StreamOwner {
    const { userUuid = '', userName = '', role = 'invisible' } = this.localUser;
    return { userUuid, userName, role };
  }

  private own(streamUuid: string): StreamAddress {
    return { roomUuid: this.roomUuid, userUuid: this.localUserUuid, streamUuid };
  }

  private addressOf({ streamUuid, userInfo: { userUuid } }: RemoteStream): StreamAddress {
    return { roomUuid: this.roomUuid, userUuid, streamUuid };
  }

  private upsert({ hasVideo, hasAudio, ...stream }: Omit<EduStream, 'userInfo'>): Promise<StreamGrant> {
    const { streamName, videoSourceType, audioSourceType } = stream;
    return this.apiService.upsertBizStream({
      ...this.own(stream.streamUuid),
      streamName,
      videoSourceType,
      audioSourceType,
      videoState: Boolean(hasVideo),
      audioState: Boolean(hasAudio),
    });
  }

  /** A message may overtake the reply. Then what it said of the stream stands, and only the token is new. */
  private keep(type: LocalStreamType, stream: Omit<EduStream, 'userInfo'>, reply: StreamGrant): void {
    const record = { ...stream, userInfo: this.localOwner, updateTime: reply.ts, token: reply.rtcToken };
    const granted = new EduStreamData({ ...record, state: 1 });
    const known = type === 'main' ? this.localStream : this.screenStream;
    const isSame = known?.stream.streamUuid === stream.streamUuid;
    if (known && isSame && reply.ts && known.ts >= reply.ts)
      granted.updateStream({ ...known.stream, state: known.state, updateTime: known.ts });
    this.data.upsertLocalStream(type, granted, NO_ORIGIN);
  }

  private sendCoVideo({ userUuid, userName }: Receiver, type: PeerInviteEnum) {
    return this.sendUserChatMessage(JSON.stringify({ cmd: 1, data: { userUuid, userName, type } }), {
      userUuid,
    });
  }
}
