import { ApiBase, type ApiConfig } from '../session-core/base/api-base';
import type { ApiEnvelope } from '../session-core/base/http';
import { path } from '../session-core/base/path';
import type { BoardRecord } from '../wire/rest';

export interface BoardApiConfig extends ApiConfig {
  roomUuid: string;
  /** Of the entry into that room. */
  userToken: string;
}

type Switch = number | boolean;

type BoardRoomInfo = { [Part in keyof BoardRecord]?: Partial<BoardRecord[Part]> };

interface BoardInfo {
  info: Partial<BoardRecord['info']>;
  state: BoardRecord['state'];
}

/** The board service's record of a room. The classroom's own board doesn't go through it. */
export class BoardApi extends ApiBase {
  readonly roomUuid: string;

  constructor(config: BoardApiConfig) {
    super(config);
    this.roomUuid = config.roomUuid;
    this.userToken = config.userToken;
    this.prefix = config.sdkDomain + path`/board/apps/${config.appId}`;
  }

  async getBoardRoomInfo(roomUuid: string): Promise<BoardRoomInfo> {
    return (await this.fetch<BoardRoomInfo>({ method: 'GET', url: path`/v1/rooms/${roomUuid}` })).data;
  }

  async getBoardInfo(roomUuid: string): Promise<BoardInfo> {
    const { info, state } = await this.getBoardRoomInfo(roomUuid);
    return {
      info: { boardId: info?.boardId, boardToken: info?.boardToken },
      state: { follow: state?.follow, grantUsers: state?.grantUsers ?? [] },
    };
  }

  getCurrentBoardInfo(): Promise<BoardInfo> {
    return this.getBoardInfo(this.roomUuid);
  }

  async updateBoardUserState(
    roomUuid: string,
    userUuid: string,
    grantPermission: Switch,
  ): Promise<ApiEnvelope> {
    const url = path`/v1/rooms/${roomUuid}/users/${userUuid}`;
    return this.fetch({ method: 'PUT', url, data: { grantPermission } });
  }

  async updateBoardRoomState(roomUuid: string, follow: Switch): Promise<ApiEnvelope> {
    return this.fetch({ method: 'PUT', url: path`/v1/rooms/${roomUuid}/state`, data: { follow } });
  }

  updateCurrentBoardUserState(userUuid: string, grantPermission: Switch): Promise<ApiEnvelope> {
    return this.updateBoardUserState(this.roomUuid, userUuid, grantPermission);
  }

  updateCurrentBoardState(follow: Switch): Promise<ApiEnvelope> {
    return this.updateBoardRoomState(this.roomUuid, follow);
  }
}

/** The same for the one room that was joined. */
export class BoardService {
  readonly apiService: BoardApi;

  constructor(config: BoardApiConfig) {
    this.apiService = new BoardApi(config);
  }

  getBoardInfo(): Promise<BoardInfo> {
    return this.apiService.getCurrentBoardInfo();
  }

  updateBoardUserState(userUuid: string, grantPermission: Switch): Promise<ApiEnvelope> {
    return this.apiService.updateCurrentBoardUserState(userUuid, grantPermission);
  }

  updateBoardRoomState(follow: Switch): Promise<ApiEnvelope> {
    return this.apiService.updateCurrentBoardState(follow);
  }
}
