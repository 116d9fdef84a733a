/*
 * Starts, stops and lists the recordings of a room over REST. `RecordService` passes its calls on
 * to `RecordApi`, which builds the urls below one prefix per app. Starting yields the record id
 * that stopping needs. Listing runs through `readPage` until a page names no successor, and it
 * alone sends the installation's credential along.
 */
import { ApiBase, type ApiConfig } from '../session-core/base/api-base';
import { path } from '../session-core/base/path';
import { type Page, type PageId, readPages } from '../session-core/room/paging';
import type { Recording } from '../wire/rest';
import { localServices } from '../wire/settings';

/** A recorder ends by itself when the room has been empty for this long. */
const MAX_IDLE_SECONDS = 900;

/** Every operation names its room, so the one given here is not kept. */
type RecordApiConfig = ApiConfig & { roomUuid?: string };

interface RecordingPage extends Page {
  list: Recording[];
}

/** The cloud recordings of rooms. */
export class RecordApi extends ApiBase {
  constructor(config: RecordApiConfig) {
    super(config);
    // The prefix already holds the domain and the app, so the urls below begin at `/v2`.
    this.prefix = config.sdkDomain + path`/edu/apps/${config.appId}`;
  }

  async queryRoomRecordBy(roomUuid: string): Promise<{ list: Recording[] }> {
    // `readPages` gets a function for a single page and supplies the id to go on from. The lists
    // are then joined in page order.
    const pages = await readPages((nextId) => this.readPage(roomUuid, nextId));
    return { list: pages.flatMap(({ list }) => list) };
  }

  async startRecording(roomUuid: string): Promise<{ recordId: string }> {
    const url = path`/v2/rooms/${roomUuid}/records/start`;
    const data = { recordingConfig: { maxIdleTime: MAX_IDLE_SECONDS } };
    // Of the whole recording only the id is handed on.
    return { recordId: (await this.fetch<Recording>({ method: 'POST', url, data })).data.recordId };
  }

  async stopRecording(roomUuid: string, recordId: string): Promise<unknown> {
    const url = path`/v2/rooms/${roomUuid}/records/${recordId}/stop`;
    return (await this.fetch({ method: 'POST', url })).data;
  }

  private async readPage(roomUuid: string, nextId: PageId): Promise<RecordingPage> {
    // The first page has no id to go on from and is asked for without a query.
    const url = path`/v2/rooms/${roomUuid}/records` + (nextId ? path`?nextId=${nextId}` : '');
    // The credential is looked up for each page, so a change in the settings holds from the next
    // request on.
    const { data } = await this.fetch<RecordingPage>({
      method: 'GET',
      url,
      restToken: localServices().restToken,
    });
    // Absent, null, 0 and empty ids all end the list, as does text that isn't a number, since NaN
    // > 0 is false. An id such as '51' is passed on unchanged.
    return { list: data.list, nextId: Number(data.nextId) > 0 ? data.nextId : undefined };
  }
}

export class RecordService {
  readonly apiService: RecordApi;

  constructor(config: RecordApiConfig) {
    this.apiService = new RecordApi(config);
  }

  getCourseRecordBy(roomUuid: string): Promise<{ list: Recording[] }> {
    return this.apiService.queryRoomRecordBy(roomUuid);
  }

  startRecording(roomUuid: string): Promise<{ recordId: string }> {
    return this.apiService.startRecording(roomUuid);
  }

  stopRecording(roomUuid: string, recordId: string): Promise<unknown> {
    return this.apiService.stopRecording(roomUuid, recordId);
  }
}
