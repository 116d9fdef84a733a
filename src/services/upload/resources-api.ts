/*
 * Lists, records and removes the files of a room, and gets the credentials for storing a new one.
 * The methods build their address with `path` and hand the request to `dataOf`, which sends it by
 * the inherited `fetch`, limits the wait and unwraps the envelope. Refusals and silence reject,
 * whereas a missing record is an ordinary answer with `success: false`.
 */
import { ApiBase, type ApiConfig, type ApiRequest } from '../../session-core/base/api-base';
import { path } from '../../session-core/base/path';
import type { ConversionOptions, CoursewareRecord, StsTokenResult } from '../../wire/resources';
import { answered } from './failures';

interface InRoom {
  roomUuid: string;
}

interface StsParams extends InRoom, Pick<CoursewareRecord, 'resourceUuid' | 'resourceName' | 'ext'> {
  fileSize: number;
  conversion?: ConversionOptions;
}

type MaterialParams = InRoom & Omit<CoursewareRecord, 'updateTime' | 'scenes' | 'convert'>;

export type MaterialAnswer =
  | { success: true; data: CoursewareRecord; message: 'found' }
  | { success: false; data: null; message: 'not_found' };

const answerWith = (data?: CoursewareRecord | null): MaterialAnswer =>
  data ? { success: true, data, message: 'found' } : { success: false, data: null, message: 'not_found' };

/** The records of a room's files. One request each, no retry. */
export class ResourcesApi extends ApiBase {
  /** `answered` has its own: what becomes of an upload is worth a longer wait. */
  protected override replyLimitMs = Infinity;

  constructor(config: ApiConfig) {
    super(config);
    // The domain stays outside the template, since `path` would escape its slashes.
    this.prefix = config.sdkDomain + path`/edu/apps/${config.appId}`;
  }

  async fetchPublicResources(roomUuid: string): Promise<CoursewareRecord[]> {
    return this.dataOf({ method: 'GET', url: path`/v1/rooms/${roomUuid}/resources` });
  }

  async fetchPersonResources(roomUuid: string, userUuid: string): Promise<CoursewareRecord[]> {
    return this.dataOf({ method: 'GET', url: path`/v1/rooms/${roomUuid}/users/${userUuid}/resources` });
  }

  async queryMaterial({ name, roomUuid }: InRoom & { name: string }): Promise<MaterialAnswer> {
    const records = await this.fetchPublicResources(roomUuid);
    // The whole list is fetched and searched here. Names must match exactly, and the first of
    // several equal ones wins.
    return answerWith(records.find(({ resourceName }) => resourceName === name));
  }

  getFileInQueryMaterial(params: InRoom & { resourceName: string }): Promise<MaterialAnswer> {
    return this.queryMaterial({ roomUuid: params.roomUuid, name: params.resourceName });
  }

  async fetchStsToken(params: StsParams): Promise<{ success: true; data: StsTokenResult }> {
    const { roomUuid, resourceUuid, resourceName, ext, fileSize: size, conversion } = params;
    const url = path`/v1/rooms/${roomUuid}/resources/${resourceUuid}/sts`;
    // Without a conversion the field is undefined, and JSON leaves it out of the body.
    const data = { resourceName, ext, size, conversion };
    return { success: true, data: await this.dataOf({ method: 'PUT', url, data }) };
  }

  async createMaterial({ roomUuid, resourceUuid, ...data }: MaterialParams): Promise<MaterialAnswer> {
    const url = path`/v1/rooms/${roomUuid}/resources/${resourceUuid}`;
    // Null data rejects nothing; it becomes `not_found`, so callers have to look at `data`.
    return answerWith(await this.dataOf<CoursewareRecord | null>({ method: 'PUT', url, data }));
  }

  async removeMaterials(params: InRoom & { resourceUuids: string[]; userUuid?: string }): Promise<unknown> {
    const { roomUuid, resourceUuids } = params;
    const url = path`/v1/rooms/${roomUuid}/resources`;
    return this.dataOf({ method: 'DELETE', url, data: { resourceUuids } });
  }

  /**
   * When the limit passes, only the waiting ends. The request isn't cancelled, so the service may
   * still carry out a write that was reported here as lost.
   */
  private async dataOf<T>(request: ApiRequest): Promise<T> {
    return (await answered(this.fetch<T>(request))).data;
  }
}
