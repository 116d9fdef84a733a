import { ApiBase, type ApiConfig, type ApiRequest } from '../session-core/base/api-base';
import { path } from '../session-core/base/path';
import { appKey } from '../wire/app-key';
import type { CheckIn, ClassPhase, ClientConfiguration } from '../wire/rest';
import { reportService } from './report-service';

interface InRoom {
  roomUuid: string;
}
interface ByUser extends InRoom {
  userUuid: string;
}
interface ToUser extends InRoom {
  toUserUuid: string;
}
type MaybeToUser = InRoom & Partial<ToUser>;

export interface CheckInParams extends ByUser {
  roomName: string;
  roomType: number;
  userName: string;
  role: number;
  /** Ms since the epoch. */
  startTime?: number;
  /** In seconds. */
  duration?: number;
  /** Of the whiteboard. */
  region: string;
}

/** `ts` is the service's time in ms. */
export type CheckInResult = CheckIn & { ts: number };

interface HistoryPage {
  nextId?: number | string;
  sort: number;
}

interface Reward {
  userUuid: string;
  changeReward: number;
}

export interface SentChat {
  message: string;
  messageId: string;
  sensitiveWords: string[];
  /** The service's time in ms. */
  ts?: number;
}

const HANDS_UP = 'processes/handsUp';

/**
 * The education service: what a class can do beyond users and streams. One request each, no retry.
 * Every operation is async, so that an id refused before the request rejects like a refused request.
 */
export class EduSDKApi extends ApiBase {
  constructor(config: ApiConfig) {
    super(config);
    this.updateConfig(config);
  }

  updateConfig({ appId, sdkDomain }: Pick<ApiConfig, 'appId' | 'sdkDomain'>): void {
    this.appId = appId;
    this.sdkDomain = sdkDomain;
    this.prefix = `${sdkDomain}/edu/apps/${appId}`;
  }

  updateRtmInfo(info: Pick<ApiConfig, 'rtmUid' | 'rtmToken'>): void {
    this.updateRtmConfig(info);
  }

  async getConfig(): Promise<ClientConfiguration> {
    return this.ask({ method: 'GET', url: '/v2/client/configs' });
  }

  /** The service's clock, in ms. Any reply tells it; this one is short. */
  async getTime(): Promise<number | undefined> {
    return (await this.fetch({ method: 'GET', url: '/v2/client/configs' })).ts;
  }

  async checkIn({ roomUuid, userUuid, region, ...person }: CheckInParams): Promise<CheckInResult> {
    const { roomName, roomType, role, startTime, userName, duration } = person;
    reportService.startTick('joinRoom', 'http', 'preflight');
    const { data, ts, code, __status } = await this.fetch<CheckInResult>({
      method: 'PUT',
      url: path`/v2/rooms/${roomUuid}/users/${userUuid}`,
      data: { roomName, roomType, role, startTime, userName, duration, boardRegion: region },
    });
    void reportService.reportHttp('joinRoom', 'http', 'preflight', __status, __status === 200, code);
    return { ...data, ts: ts ?? Date.now() };
  }

  async updateClassState({ roomUuid, state }: InRoom & { state: ClassPhase }): Promise<unknown> {
    return this.inRoom('PUT', roomUuid, path`states/${state}`);
  }

  /** `url` is the page that the recording opens. */
  async updateRecordingState(record: InRoom & { state: 0 | 1; url?: string }): Promise<unknown> {
    const { roomUuid, state, url } = record;
    const data = { mode: 'web', webRecordConfig: { rootUrl: url }, backupCount: 0 };
    return this.inRoom('PUT', roomUuid, path`records/states/${state}`, data);
  }

  /** 0: there is none that works. */
  async reportCameraState(record: ByUser & { state: number; microphone?: number }): Promise<unknown> {
    const { roomUuid, userUuid, state: camera, microphone } = record;
    return this.inRoom('PUT', roomUuid, path`users/${userUuid}/device`, { camera, microphone });
  }

  async getHistoryChatMessage<T>({ roomUuid, data }: ByUser & { data: HistoryPage }): Promise<T> {
    const next = data.nextId ? path`nextId=${data.nextId}&` : '';
    return this.inRoom('GET', roomUuid, `chat/messages?${next}sort=${data.sort}`);
  }

  /** A message that is sent again with its `messageId` is said once. */
  async sendChat(
    record: ByUser & { data: { message: string; type: 1; messageId?: string } },
  ): Promise<SentChat> {
    const { roomUuid, userUuid, data } = record;
    const url = path`/v2/rooms/${roomUuid}/from/${userUuid}/chat`;
    const { data: sent, ts } = await this.fetch<SentChat>({ method: 'POST', url, data });
    return { ...sent, ts };
  }

  /** 1 stops the students' chat. */
  async muteChat({ roomUuid, muteChat }: InRoom & { muteChat: 0 | 1 }): Promise<unknown> {
    return this.inRoom('PUT', roomUuid, 'mute', { muteChat });
  }

  async sendRewards({ roomUuid, rewards }: InRoom & { rewards: Reward[] }): Promise<unknown> {
    return this.inRoom('POST', roomUuid, 'rewards', { rewardDetails: rewards });
  }

  async startHandsUp({ roomUuid, toUserUuid }: ToUser): Promise<unknown> {
    return this.inRoom('POST', roomUuid, `${HANDS_UP}/progress`, { toUserUuid });
  }

  /** Without a user the local one lowers its hand. */
  async cancelHandsUp({ roomUuid, toUserUuid }: MaybeToUser): Promise<unknown> {
    const data = toUserUuid ? { toUserUuid } : undefined;
    return this.inRoom('DELETE', roomUuid, `${HANDS_UP}/progress`, data);
  }

  async refuseHandsUp({ roomUuid, toUserUuid }: ToUser): Promise<unknown> {
    return this.inRoom('DELETE', roomUuid, `${HANDS_UP}/progress`, { toUserUuid });
  }

  async acceptHandsUp({ roomUuid, toUserUuid }: ToUser): Promise<unknown> {
    return this.inRoom('POST', roomUuid, `${HANDS_UP}/acceptance`, { toUserUuid });
  }

  /** The local student leaves the podium, whoever is named. */
  async dismissHandsUp({ roomUuid }: MaybeToUser): Promise<unknown> {
    return this.inRoom('DELETE', roomUuid, `${HANDS_UP}/acceptance`);
  }

  /** Without a user the local one leaves the podium. */
  async revokeCoVideo({ roomUuid, toUserUuid }: MaybeToUser): Promise<unknown> {
    const data = toUserUuid ? { toUserUuid } : undefined;
    return this.inRoom('DELETE', roomUuid, `${HANDS_UP}/acceptance`, data);
  }

  async revokeAllCoVideo({ roomUuid }: InRoom): Promise<unknown> {
    return this.inRoom('DELETE', roomUuid, `${HANDS_UP}/acceptance/all`);
  }

  async handsUp({ roomUuid, toUserUuid, payload }: ToUser & { payload: unknown }): Promise<unknown> {
    const data = { payload: JSON.stringify({ cmd: 1, data: payload }) };
    return this.inRoom('POST', roomUuid, path`handup/${toUserUuid}`, data);
  }

  async allowHandsUp({ roomUuid, state }: InRoom & { state: number }): Promise<unknown> {
    return this.inRoom('PUT', roomUuid, path`processes/handsUp/${state}`);
  }

  async kickOutOnce({ roomUuid, toUserUuid }: ToUser): Promise<unknown> {
    return this.kickOut(roomUuid, toUserUuid, { state: 0, duration: 0 });
  }

  /** Keeps the user out for ten minutes, as the dialog promises. */
  async kickOutBan({ roomUuid, toUserUuid }: ToUser): Promise<unknown> {
    return this.kickOut(roomUuid, toUserUuid, { state: 1, duration: 600 });
  }

  async startShareScreen(roomUuid: string, userUuid: string): Promise<unknown> {
    return this.inRoom('POST', roomUuid, path`users/${userUuid}/screen/1`);
  }

  async stopShareScreen(roomUuid: string, userUuid: string): Promise<unknown> {
    return this.inRoom('POST', roomUuid, path`users/${userUuid}/screen/0`);
  }

  async startPrivateChat(roomUuid: string, userUuid: string): Promise<unknown> {
    return this.inRoom('PUT', roomUuid, path`users/${userUuid}/privateSpeech`);
  }

  async stopPrivateChat(roomUuid: string, userUuid: string): Promise<unknown> {
    return this.inRoom('DELETE', roomUuid, path`users/${userUuid}/privateSpeech`);
  }

  async updateExtAppProperties(roomUuid: string, appIdentifier: string, properties: object, cause: unknown) {
    return this.changeApp('PUT', roomUuid, appIdentifier, { properties, cause });
  }

  /** `properties` are the keys to delete. */
  async deleteExtAppProperties(
    roomUuid: string,
    appIdentifier: string,
    properties: string[],
    cause: unknown,
  ) {
    return this.changeApp('DELETE', roomUuid, appIdentifier, { properties, cause });
  }

  private changeApp(method: string, roomUuid: string, appIdentifier: string, data: object): Promise<unknown> {
    return this.inRoom(method, roomUuid, path`extApps/${appKey(appIdentifier)}/properties`, data);
  }

  private kickOut(roomUuid: string, userUuid: string, dirty: object): Promise<unknown> {
    return this.inRoom('POST', roomUuid, path`users/${userUuid}/exit`, { dirty });
  }

  private inRoom<T>(method: string, roomUuid: string, rest: string, data?: object): Promise<T> {
    return this.ask({ method, url: path`/v2/rooms/${roomUuid}/` + rest, data });
  }

  private async ask<T>(request: ApiRequest): Promise<T> {
    return (await this.fetch<T>(request)).data;
  }
}

/** Shared by stores, hooks and application. */
export const eduSDKApi = new EduSDKApi({ appId: '', sdkDomain: '', rtmToken: '', rtmUid: '' });
