import { pick } from '../base/pick';
import { ApiBase, type ApiConfig } from '../session-core/base/api-base';
import type { ApiEnvelope } from '../session-core/base/http';
import { path } from '../session-core/base/path';
import { EduRoomType } from '../session-core/enums';
import { GenericErrorWrapper } from '../session-core/errors';
import {
  type Group,
  ROOM_CONFLICT,
  type RoleConfig,
  type RoomConfig,
  type ScreenShareIdentity,
} from '../wire/rest';
import { BizLogger } from './biz-logger';

const ONE = { limit: 1 };
const ANY = { limit: -1 };

const ONE_TO_ONE: RoleConfig = { host: ONE, broadcaster: ONE };

const ROLE_LIMITS = new Map<number, RoleConfig>([
  [EduRoomType.SceneTypeSmallClass, { host: ONE, broadcaster: { limit: 16 } }],
  [EduRoomType.SceneTypeBigClass, { host: ONE, broadcaster: ONE, audience: ANY }],
  [EduRoomType.SceneTypeBreakoutClass, { host: ONE, audience: ANY, assistant: ONE }],
  [EduRoomType.SceneTypeMiddleClass, { host: ONE, audience: { limit: 100 } }],
]);

const GROUP_SIZE = 4;
const GROUP_ROLES: RoleConfig = { broadcaster: { limit: GROUP_SIZE }, assistant: ONE };

interface WantedRoom {
  roomUuid: string | number;
  roomName: string | number;
  roomType: number;
}

const configPath = (roomUuid: string): string => path`/v1/rooms/${roomUuid}/config`;

/** Rooms with their limits for each role, and the groups in them. */
export class RoomApi extends ApiBase {
  constructor(config: ApiConfig) {
    super(config);
    this.prefix = config.sdkDomain + path`/scene/apps/${config.appId}`;
  }

  /** Makes the room unless it is there; either way gives what holds for it. */
  async fetchRoom(room: WantedRoom): Promise<RoomConfig> {
    const roomUuid = String(room.roomUuid);
    const roleConfig = ROLE_LIMITS.get(room.roomType) ?? ONE_TO_ONE;
    try {
      await this.createRoom({ roomUuid, roomName: String(room.roomName), roleConfig });
    } catch (error) {
      if (GenericErrorWrapper(error).message !== ROOM_CONFLICT) throw error;
    }
    return this.queryRoom(roomUuid);
  }

  async createRoom({ roomUuid, ...data }: RoomConfig): Promise<ApiEnvelope> {
    return this.fetch({ method: 'POST', url: configPath(roomUuid), data });
  }

  async queryRoom(roomUuid: string): Promise<RoomConfig> {
    const { data } = await this.fetch<RoomConfig>({ method: 'GET', url: configPath(roomUuid) });
    return pick(data, 'roomName', 'roomUuid', 'roleConfig');
  }

  async queryScreenShare(roomUuid: string): Promise<ScreenShareIdentity> {
    const { data } = await this.fetch<ScreenShareIdentity>({ method: 'POST', url: configPath(roomUuid) });
    return pick(data, 'uid', 'channel', 'token');
  }

  /** `token` is the user token of the entry. */
  async createGroup(roomUuid: string, memberLimit: number, token: string): Promise<Group> {
    const full_url = this.sdkDomain + path`/grouping/apps/${this.appId}/v1/rooms/${roomUuid}/groups`;
    const data = { roleConfig: GROUP_ROLES, memberLimit };
    return (await this.fetch<Group>({ method: 'POST', full_url, data, token })).data;
  }

  /** Nothing when it fails. */
  async acquireRoomGroupBy(roomUuid: string, token: string): Promise<Group | undefined> {
    try {
      return await this.createGroup(roomUuid, GROUP_SIZE, token);
    } catch (cause) {
      const { code, errCode, message } = GenericErrorWrapper(cause);
      BizLogger.warn(`[room-api]#acquireRoomGroupBy code: ${code ?? errCode} msg: ${message}`);
      return undefined;
    }
  }
}
