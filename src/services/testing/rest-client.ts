import { EduManager } from '../../session-core';
import type { EduClassroomManager } from '../../session-core/room/classroom-manager';
import type { RoomPropertyRecord } from '../../session-core/room/records';
import { EduApiService } from '../../session-core/room/scene-api';
import { noMedia } from '../../session-core/testing/media';
import { type Role, RoomType, sceneRole } from '../../wire/rest';
import { hosts, localServices } from '../../wire/settings';
import { BoardApi } from '../board-api';
import { EduSDKApi } from '../edu-sdk-api';
import { RecordApi } from '../record-api';
import { RoomApi } from '../room-api';

/** Somebody with all REST clients and, once entered, the session core's model of the room. */
export class RestClient {
  readonly edu: EduSDKApi;
  readonly rooms: RoomApi;
  readonly records: RecordApi;
  readonly board: BoardApi;
  scene: EduApiService;
  /** Texts that came, each after the name of its event. */
  readonly heard: string[] = [];
  /** What came to this user alone, as it was sent. */
  readonly envelopes: { cmd: number; requestId: string; data: never }[] = [];
  /** Commands of the room's numbered messages. */
  readonly commands: number[] = [];
  private readonly manager: EduManager;
  private classroom?: EduClassroomManager;

  constructor(
    readonly userUuid: string,
    readonly roomUuid: string,
    readonly role: Role,
    rtmToken: string,
  ) {
    const { appId } = localServices();
    const config = { appId, sdkDomain: hosts.developmentRestDomain, rtmUid: userUuid, rtmToken };
    this.edu = new EduSDKApi(config);
    this.rooms = new RoomApi(config);
    this.records = new RecordApi(config);
    this.board = new BoardApi({ ...config, roomUuid, userToken: '' });
    this.scene = new EduApiService(config);
    this.scene.roomUuid = roomUuid;
    this.manager = new EduManager({ ...config, platform: 'web', createMediaService: noMedia });
  }

  /** With all that has come applied: it would wait half a second for more. */
  get room(): EduClassroomManager {
    this.classroom!.data!.BatchUpdateData();
    return this.classroom!;
  }

  get userToken(): string {
    return this.classroom?.userToken ?? '';
  }

  get properties(): RoomPropertyRecord {
    return this.room.getClassroomInfo().roomProperties;
  }

  /** Names its main stream. */
  get address() {
    const { roomUuid, userUuid } = this;
    return { roomUuid, userUuid, streamUuid: this.room.data!.streamMap.main!.streamUuid };
  }

  async enter(): Promise<void> {
    const { manager, roomUuid, userUuid } = this;
    await manager.login(userUuid);
    const classroom = (this.classroom = manager.createClassroom({ roomUuid, roomName: 'math' }));
    const userRole = sceneRole(this.role, RoomType.smallClass);
    await classroom.join({ userRole, userName: userUuid, userUuid, roomUuid });
    this.scene = classroom.apiService;
    this.board.userToken = this.userToken;
    this.listen(classroom);
  }

  async leave(): Promise<void> {
    await this.manager.logout();
    await this.classroom?.leave();
  }

  private listen(classroom: EduClassroomManager): void {
    const { manager, heard } = this;
    for (const name of ['room-chat-message', 'room-message'] as const)
      classroom.on(name, ({ textMessage }) => heard.push(`${name} ${textMessage.message}`));
    for (const name of ['user-chat-message', 'user-message'] as const)
      manager.on(name, ({ message }) => heard.push(`${name} ${message.message}`));
    const wrapper = manager.rtmWrapper!;
    wrapper.on('MessageFromPeer', ({ message }) => this.envelopes.push(JSON.parse(message.text!)));
    wrapper.channels
      .get(this.roomUuid)!
      .on('ChannelMessage', ({ text }) => this.commands.push(JSON.parse(text!).cmd));
  }
}
