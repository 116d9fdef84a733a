import type { RoomSequences, RoomSnapshot, RoomState, UserRecord } from '../../wire/room';
import { path } from '../base/path';
import type { EduAudioSourceType, EduRoleType, EduVideoSourceType } from '../enums';
import { EduLogger } from '../logging/logger';
import { reportService } from '../setup';
import type { PageId } from './paging';
import type { ChangeOrigin, EduRoomInfo, RoomPropertyRecord, ServerStreamRecord } from './records';
import { SceneLists } from './scene-lists';

export interface RoomEntry {
  roomUuid: string;
  userUuid: string;
  userName: string;
  role: EduRoleType;
  /** "0" lets the service choose. */
  streamUuid: string;
  token?: string;
}

interface EntryReply {
  room: { roomInfo: EduRoomInfo; roomState: RoomState; roomProperties: RoomPropertyRecord };
  user: {
    userUuid: string;
    userName: string;
    role: EduRoleType;
    streamUuid: string;
    userToken: string;
    rtmToken: string;
    rtcToken: string;
    muteChat: boolean | number;
    streams?: EntryStream[];
    userProperties?: Record<string, unknown>;
  };
}

export type EntryStream = Omit<ServerStreamRecord, 'userInfo'> & { rtcToken?: string };

function entryResult({ room: { roomInfo, roomState, roomProperties }, user }: EntryReply) {
  const { muteChat, muteVideo, muteAudio, startTime, state } = roomState;
  return {
    room: {
      name: roomInfo.roomName,
      uuid: roomInfo.roomUuid,
      muteChat,
      muteVideo,
      muteAudio,
      startTime,
      state,
      properties: roomProperties,
    },
    user: {
      uuid: user.userUuid,
      name: user.userName,
      role: user.role,
      streamUuid: user.streamUuid,
      userToken: user.userToken,
      rtmToken: user.rtmToken,
      rtcToken: user.rtcToken,
      muteChat: user.muteChat,
      streams: user.streams ?? [],
      properties: user.userProperties ?? {},
    },
  };
}

/** What entering a room gives. */
export type EduEntryResult = ReturnType<typeof entryResult>;

export interface StreamAddress {
  roomUuid: string;
  userUuid: string;
  streamUuid: string;
}

export interface StreamUpsert extends StreamAddress {
  streamName: string;
  videoSourceType: EduVideoSourceType;
  audioSourceType: EduAudioSourceType;
  videoState: boolean | number;
  audioState: boolean | number;
}

export interface StreamUpdate extends StreamAddress {
  streamName?: string;
  videoState?: number;
  audioState?: number;
  generateToken: boolean;
  /** The page's own count. A switch that comes behind a later one no longer counts. */
  switchNumber?: number;
}

export interface StreamGrant {
  streamUuid: string;
  rtcToken: string;
  ts?: number;
}

/** A room's state at one moment; fields that the service left out are unset. */
export interface Snapshot {
  seq: number;
  roomInfo?: EduRoomInfo;
  roomState?: RoomState;
  roomProperties?: RoomPropertyRecord;
  users: UserRecord[];
}

const userPath = (roomUuid: string, userUuid: string): string =>
  path`/v1/rooms/${roomUuid}/users/${userUuid}`;
const streamPath = ({ roomUuid, userUuid, streamUuid }: StreamAddress): string =>
  userPath(roomUuid, userUuid) + path`/streams/${streamUuid}`;
const roomStreamPath = (roomUuid: string, streamUuid: string): string =>
  path`/v1/rooms/${roomUuid}/streams/${streamUuid}`;

/** Client of the scene service: entering a room, its state, users, streams and messages. */
export class EduApiService extends SceneLists {
  login(userUuid: string): Promise<{ rtmToken: string }> {
    return this.dataOf('POST', path`/v1/users/${userUuid}/login`, {});
  }

  async entryRoom({ roomUuid, userUuid, token, ...data }: RoomEntry): Promise<EntryReply> {
    const { userName, role, streamUuid } = data;
    reportService.startTick('joinRoom', 'http', 'entry');
    const url = `${userPath(roomUuid, userUuid)}/entry`;
    const reply = await this.fetch<EntryReply>({
      method: 'POST',
      url,
      data: { userName, role, streamUuid },
      token,
    });
    const status = reply.__status;
    void reportService.reportHttp('joinRoom', 'http', 'entry', status, status === 200, reply.code);
    return reply.data;
  }

  /** From here on every request carries the user token of this room. */
  async joinRoom(
    record: Omit<RoomEntry, 'role' | 'token'> & { userRole: EduRoleType },
  ): Promise<EduEntryResult> {
    const { userRole, ...entry } = record;
    const reply = await this.entryRoom({ ...entry, role: userRole, token: '' });
    const { userToken, userUuid, rtmToken, rtcToken } = reply.user;
    this.roomUuid = record.roomUuid;
    this.localInfo = { userToken, userUuid, rtmToken, rtcToken };
    return entryResult(reply);
  }

  exitRoom(roomUuid: string) {
    return this.request('POST', path`/v1/rooms/${roomUuid}/exit`);
  }

  kickUser({ roomUuid, userUuid }: Omit<StreamAddress, 'streamUuid'>) {
    return this.dataOf('POST', `${userPath(roomUuid, userUuid)}/exit`);
  }

  getRoomConfig(roomUuid: string) {
    return this.request('GET', path`/v1/rooms/${roomUuid}/config`);
  }

  updateClassroomState(roomUuid: string, state: object) {
    return this.request('PUT', path`/v1/rooms/${roomUuid}/state`, state);
  }

  updateCourseState({ roomUuid, courseState }: { roomUuid: string; courseState: number }) {
    return this.dataOf('PUT', path`/v1/rooms/${roomUuid}/states/${courseState}`, {});
  }

  updateRoomProperties(record: { roomUuid: string; key: string; value: unknown; cause?: ChangeOrigin }) {
    const { roomUuid, key, value, cause } = record;
    return this.dataOf('PUT', path`/v1/rooms/${roomUuid}/properties/${key}`, { value, cause });
  }

  updateRoomBatchProperties(record: {
    roomUuid: string;
    properties: RoomPropertyRecord;
    cause?: ChangeOrigin;
  }) {
    const { roomUuid, properties, cause } = record;
    return this.dataOf('PUT', path`/v1/rooms/${roomUuid}/properties`, { properties, cause });
  }

  async batchUpdateRoomAttributes(roomUuid: string, properties: RoomPropertyRecord, cause?: ChangeOrigin) {
    const data = await this.updateRoomBatchProperties({ roomUuid, properties, cause });
    EduLogger.info('batchUpdateRoomAttributes: ', data);
    return data;
  }

  batchRemoveRoomAttributes(roomUuid: string, cause?: ChangeOrigin) {
    return this.dataOf('DELETE', path`/v1/rooms/${roomUuid}/properties`, { cause });
  }

  batchRemoveUserAttributes(roomUuid: string, userUuid: string, cause?: ChangeOrigin) {
    return this.dataOf('DELETE', `${userPath(roomUuid, userUuid)}/properties`, { cause });
  }

  upsertBizStream(stream: StreamUpsert): Promise<StreamGrant> {
    const videoState = Number(stream.videoState);
    const audioState = Number(stream.audioState);
    return this.grantOf('PUT', { ...stream, videoState, audioState });
  }

  createBizStream(stream: StreamUpsert): Promise<StreamGrant> {
    return this.grantOf('POST', stream);
  }

  async updateBizStream({ roomUuid, userUuid, streamUuid, ...data }: StreamUpdate) {
    const address = { roomUuid, userUuid, streamUuid };
    return grant(await this.request<StreamGrant>('PUT', streamPath(address), data));
  }

  async deleteBizStream(address: StreamAddress) {
    const reply = await this.request<object>('DELETE', streamPath(address));
    return { ...reply.data, ts: reply.ts };
  }

  async stopShareScreen(roomUuid: string, streamUuid: string, userUuid: string): Promise<void> {
    await this.deleteBizStream({ roomUuid, streamUuid, userUuid });
  }

  inviteUserPublishStream(address: StreamAddress) {
    return this.dataOf('PUT', streamPath(address), { videoState: 1, audioState: 1 });
  }

  remoteStartStudentCamera(address: StreamAddress) {
    return this.dataOf('PUT', streamPath(address), { videoState: 1, generateToken: false });
  }

  remoteStopStudentCamera(address: StreamAddress) {
    return this.dataOf('PUT', streamPath(address), { videoState: 0, generateToken: false });
  }

  remoteStartStudentMicrophone(address: StreamAddress) {
    return this.dataOf('PUT', streamPath(address), { audioState: 1, generateToken: false });
  }

  remoteStopStudentMicrophone(address: StreamAddress) {
    return this.dataOf('PUT', streamPath(address), { audioState: 0, generateToken: false });
  }

  remoteCloseStudentStream(address: StreamAddress) {
    return this.dataOf('DELETE', streamPath(address), {});
  }

  batchUpsertStream({ roomUuid, streams }: { roomUuid: string; streams: object[] }) {
    return this.dataOf('PUT', path`/v1/rooms/${roomUuid}/streams`, { streams });
  }

  batchDeleteStream({ roomUuid, streams }: { roomUuid: string; streams: object[] }) {
    return this.dataOf('DELETE', path`/v1/rooms/${roomUuid}/streams`, { streams });
  }

  batchUpdateStreamAttributes(streams: object[], cause?: ChangeOrigin) {
    return this.dataOf('PUT', path`/v1/rooms/${this.roomUuid}/streams`, { streams, cause });
  }

  batchRemoveStreamAttributes(streams: object[], cause?: ChangeOrigin) {
    return this.dataOf('DELETE', path`/v1/rooms/${this.roomUuid}/streams`, { streams, cause });
  }

  createStream(roomUuid: string, { streamUuid, ...data }: { streamUuid: string }) {
    return this.request('POST', roomStreamPath(roomUuid, streamUuid), data);
  }

  updatePublishStream(roomUuid: string, streamUuid: string, record: object) {
    return this.request('PUT', roomStreamPath(roomUuid, streamUuid), record);
  }

  removePublishStream(roomUuid: string, streamUuid: string) {
    return this.request('DELETE', roomStreamPath(roomUuid, streamUuid));
  }

  sendRoomChatMessage({ message, roomUuid }: { message: string; roomUuid: string }) {
    return this.dataOf('POST', path`/v1/rooms/${roomUuid}/chat/channel`, { message, type: 1 });
  }

  sendUserChatMessage(record: { message: string; remoteUser: { userUuid: string }; roomUuid: string }) {
    const { message, remoteUser, roomUuid } = record;
    return this.dataOf('POST', `${userPath(roomUuid, remoteUser.userUuid)}/messages/peer`, {
      message,
      type: 1,
    });
  }

  sendChannelMessage({ roomUuid, ...data }: { roomUuid: string; msg: unknown }) {
    return this.request('POST', path`/v1/rooms/${roomUuid}/message/broadcast`, data);
  }

  sendPeerMessage({ roomUuid, ...data }: { roomUuid: string; userId: string; msg: unknown }) {
    return this.request('POST', path`/v1/rooms/${roomUuid}/message/peer`, data);
  }

  /** `enable` true mutes: the flag is what the service stores. */
  allowStudentChatByRole(record: { roomUuid: string; enable: boolean; roles: string[] }) {
    const muteChat = Object.fromEntries(record.roles.map((role) => [role, Number(record.enable)]));
    return this.dataOf('PUT', path`/v1/rooms/${record.roomUuid}/roles/mute`, { muteChat });
  }

  allowRemoteStudentChat(record: { roomUuid: string; userUuid: string; muteChat: boolean | number }) {
    const { roomUuid, userUuid, muteChat } = record;
    return this.dataOf('PUT', userPath(roomUuid, userUuid), { muteChat });
  }

  async syncSnapShot(roomUuid: string): Promise<Snapshot> {
    EduLogger.info('[syncing]');
    const url = path`/v1/rooms/${roomUuid}/snapshot`;
    const { sequence, snapshot } = await this.dataOf<Partial<RoomSnapshot>>('GET', url);
    return { seq: sequence ?? 0, ...snapshot?.room, users: snapshot?.users ?? [] } as Snapshot;
  }

  syncSequence(roomUuid: string, nextId: PageId): Promise<RoomSequences> {
    return this.dataOf('GET', path`/v1/rooms/${roomUuid}/sequences?nextId=${nextId ?? 0}`);
  }

  async subRoomData(record: {
    step: number;
    roomUuid: string;
    requestId: string;
    nextId: PageId;
    nextTs: number;
  }) {
    const { roomUuid, ...data } = record;
    const reply = await this.request('POST', path`/v1/rooms/${roomUuid}/sync`, data);
    EduLogger.info('subRoomData', reply);
    return reply.msg;
  }

  private async grantOf(method: 'PUT' | 'POST', stream: StreamUpsert): Promise<StreamGrant> {
    const { streamName, userUuid, videoSourceType, audioSourceType, videoState, audioState } = stream;
    const data = { streamName, userUuid, videoSourceType, audioSourceType, videoState, audioState };
    return grant(await this.request<StreamGrant>(method, streamPath(stream), data));
  }
}

const grant = ({ data, ts }: { data: StreamGrant; ts?: number }): StreamGrant => ({
  streamUuid: data.streamUuid,
  rtcToken: data.rtcToken,
  ts,
});
