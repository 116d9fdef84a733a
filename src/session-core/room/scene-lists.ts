import { path } from '../base/path';
import { EduLogger } from '../logging/logger';
import { type Page, type PageId, queryOf, readPages } from './paging';
import {
  EduStreamData,
  EduUserData,
  type EduUserRecord,
  type ServerStreamRecord,
  type StreamOwner,
} from './records';
import { SceneTransport } from './scene-transport';

const PAGE_SIZE = 1000;

export interface ListParams {
  count: number;
  nextId?: PageId;
  includeOffline?: number;
  updateTimeOffset?: number;
}

interface ListPage<T> extends Page {
  list: T[];
  ts?: number;
  count?: number;
  total?: number;
}

type UserWithStreams = EduUserRecord & { streams?: Omit<ServerStreamRecord, 'userInfo'>[] };

const ownerOf = ({ userUuid, userName, role }: EduUserRecord): StreamOwner => ({ userUuid, userName, role });

/** One record per user and per stream, each the latest, in the order of first appearance. */
function mergePages(pages: ListPage<UserWithStreams>[]) {
  const users = new Map<string, EduUserRecord>();
  const streams = new Map<string, ServerStreamRecord>();
  for (const { streams: own = [], ...user } of pages.flatMap(({ list }) => list)) {
    users.set(user.userUuid, user);
    if (!own.length) EduLogger.warn('combineLatestStreamIndexList is empty');
    for (const stream of own) streams.set(stream.streamUuid, { ...stream, userInfo: ownerOf(user) });
  }
  return { users: [...users.values()], streams: [...streams.values()] };
}

/** The users and streams of a room, page by page. */
export class SceneLists extends SceneTransport {
  /** The room entered; operations that name no room work on it. */
  roomUuid = '';
  lastUserListTime = 0;
  lastStreamListTime = 0;

  getUserList(roomUuid: string, params: ListParams): Promise<ListPage<EduUserRecord>> {
    return this.dataOf('GET', path`/v1/rooms/${roomUuid}/users?` + listQuery(params));
  }

  getStreamList(roomUuid: string, params: ListParams): Promise<ListPage<ServerStreamRecord>> {
    return this.dataOf('GET', path`/v1/rooms/${roomUuid}/users/streams?` + listQuery(params));
  }

  /** 0 leaves offset and offline flag out of the request. */
  async fetchUsersStreams(
    nextId: PageId,
    count: number,
    updateTimeOffset = 0,
    includeOffline = 0,
  ): Promise<ListPage<UserWithStreams>> {
    const query = queryOf({
      count,
      updateTimeOffset: updateTimeOffset || undefined,
      includeOffline: includeOffline || undefined,
      nextId,
    });
    const page = await this.dataOf<ListPage<UserWithStreams>>(
      'GET',
      path`/v1/rooms/${this.roomUuid}/users/userStreams?` + query,
    );
    return { count: page.count, total: page.total, nextId: page.nextId, list: page.list, ts: page.ts };
  }

  async syncUserList(roomUuid: string): Promise<EduUserData[]> {
    const since = { updateTimeOffset: this.lastUserListTime, includeOffline: 1, count: PAGE_SIZE };
    const pages = await readPages((nextId) => this.getUserList(roomUuid, { nextId, ...since }));
    this.lastUserListTime = pages.at(-1)?.ts || this.lastUserListTime;
    return EduUserData.fromArray(pages.flatMap(({ list }) => list));
  }

  async syncStreamList(roomUuid: string): Promise<EduStreamData[]> {
    const since = { updateTimeOffset: this.lastStreamListTime, includeOffline: 1, count: PAGE_SIZE };
    const pages = await readPages((nextId) => this.getStreamList(roomUuid, { nextId, ...since }));
    this.lastStreamListTime = pages.at(-1)?.ts || this.lastStreamListTime;
    return EduStreamData.fromArray(pages.flatMap(({ list }) => list));
  }

  /** What changed since the latest reply, those who left included. */
  async fetchAllOfflineUsersStream() {
    const pages = await readPages((nextId) => this.fetchUsersStreams(nextId, PAGE_SIZE, this.latestTime, 1));
    this.latestTime = pages.at(-1)?.ts || this.latestTime;
    return mergePages(pages);
  }

  async fetchAllOnlineUserStream(): Promise<{ users: EduUserData[]; streams: EduStreamData[] }> {
    const pages = await readPages(async (nextId) => {
      const page = await this.fetchUsersStreams(nextId, PAGE_SIZE);
      EduLogger.info('fetchUsersStreams', page);
      return page;
    });
    this.latestTime = pages.at(-1)?.ts || this.latestTime;
    const { users, streams } = mergePages(pages);
    return { users: EduUserData.fromArray(users), streams: EduStreamData.fromArray(streams) };
  }
}

const listQuery = ({ count, nextId, includeOffline, updateTimeOffset }: ListParams): string =>
  queryOf({ count, nextId, includeOffline, updateTimeOffset });
