import type { UserRecord } from '../../wire/room';
import { EduLogger } from '../logging/logger';
import type { StreamCoordinator } from '../media/stream-coordinator';
import { LocalPresence } from './local-presence';
import { isOnline, MessageSerializer } from './message-reader';
import { EduStreamData, EduUserData } from './records';
import { type Change, NO_ORIGIN } from './room-record';

const NO_STREAM_UUID = '0';

/** Not for a snapshot: that would be a line for everybody in the room. */
function logUser(step: string, { user }: EduUserData, { seqId }: Change): void {
  if (seqId !== undefined) EduLogger.info(`[EDU-STATE] ${step}`, EduLogger.textOf(user));
}

/**
 * One room as the service sees it: the class, its users, their streams. A message costs what it
 * changes, however many people are in the room; that is also why only changed records are logged.
 */
export class RoomModel extends LocalPresence {
  /** Pages only: decides which of the remote streams are received. */
  streamCoordinator?: Pick<StreamCoordinator, 'addEduStreams' | 'removeEduStreams'>;
  private readonly users = new Map<string, EduUserData>();

  get userList(): EduUserData[] {
    return [...this.users.values()];
  }

  get streamList(): EduStreamData[] {
    return [...this.streams.values()];
  }

  get userIds(): string[] {
    return [...this.users.keys()];
  }

  /**
   * The service counts another entry of the local user than the one that this page had its answer to: one
   * that the page gave up came late. What would be done with its stream then never reaches this page.
   */
  get isOvertaken(): boolean {
    const listed = this.localUser?.streamUuid || NO_STREAM_UUID;
    return listed !== NO_STREAM_UUID && listed !== this.streamMap.main?.streamUuid;
  }

  isListed(userUuid: string | undefined): boolean {
    return userUuid !== undefined && this.users.has(userUuid);
  }

  userIsOffline(user: EduUserData): boolean {
    return !isOnline(user);
  }

  streamIsOffline(stream: EduStreamData): boolean {
    return !isOnline(stream);
  }

  updateUserList(online: EduUserData[], offline: EduUserData[], change: Change): void {
    this.log('before', change, 'updateUserList', { online, offline });
    this.addUserList(online, change);
    this.removeUserList(offline, change);
    this.log('after', change, 'updateUserList', { users: this.users.size });
  }

  addUserList(entries: EduUserData[], change: Change): void {
    for (const entry of entries) {
      const isListed = this.isListed(entry.user.userUuid);
      if (!this.userIsOffline(entry)) {
        logUser(`${isListed ? 'update' : 'add'} user in addUserList before`, entry, change);
        this.putUser(entry, change);
      } else if (isListed) {
        logUser('remove user in addUserList before', entry, change);
        this.dropUser(entry, change);
        logUser('remove user in addUserList after ', entry, change);
      }
    }
  }

  /** Whoever isn't listed is skipped. */
  removeUserList(entries: EduUserData[], change: Change): void {
    if (!entries.length) return;
    EduLogger.info(
      `[EDU-STATE] [${this.tag}] seqId: [${change.seqId}] removeUserList: `,
      EduLogger.textOf(entries),
    );
    for (const entry of entries) this.dropUser(entry, change);
  }

  /** Takes the new fields of one user and tells nobody. */
  updateUserState(changed: EduUserData): void {
    const { userUuid } = changed.user;
    const target = this.isLocalUser(userUuid) ? this.localUser : this.users.get(userUuid);
    const { ts: updateTime, state, streamUuid } = changed;
    target?.updateUser({ ...target.user, ...changed.user, updateTime, state, streamUuid });
  }

  updateUserProperties(changed: EduUserData): void {
    this.updateUserState(changed);
  }

  updateStreamList(online: EduStreamData[], offline: EduStreamData[], change: Change): void {
    this.log('before', change, 'updateStreamList', { online, offline });
    this.addStreams(online, change);
    this.removeStreams(offline, change);
    this.streamCoordinator?.addEduStreams(online);
    this.streamCoordinator?.removeEduStreams(offline);
    this.log('after', change, 'updateStreamList', { streams: this.streams.size });
  }

  /** Streams of people who are not in the room are left out. */
  addStreams(entries: EduStreamData[], change: Change): void {
    for (const entry of entries) {
      const { userUuid } = entry.stream.userInfo;
      if (!this.isListed(userUuid) && !this.isLocalUser(userUuid)) continue;
      if (this.streamIsOffline(entry)) this.dropStream(entry, change, 'addStreams');
      else this.putStream(entry, change);
    }
  }

  removeStreams(entries: EduStreamData[], change: Change): void {
    for (const entry of entries) this.dropStream(entry, change, 'removeStreams');
  }

  /**
   * Takes the users of a snapshot. Users and streams that it lacks ended while nobody told us. The
   * local user is in the list whatever the snapshot says, as a record made here.
   */
  setRawUsers(records: UserRecord[]): void {
    if (!this.localUser) return;
    const users = [...EduUserData.fromArray(records), this.ownEntry(this.localUser)];
    const streams = MessageSerializer.streamsOf(records);
    const gone = { users: this.usersBeyond(users), streams: this.streamsBeyond(streams) };
    const own = users.find(({ user }) => this.isLocalUser(user.userUuid));
    if (own) {
      const { user, streamUuid } = own;
      this.upsertLocalUser({ ...user, streamUuid, isChatAllowed: Boolean(user.isChatAllowed) });
    }
    const left = users.filter((user) => !isOnline(user));
    this.updateUserList(users.filter(isOnline), [...left, ...gone.users], NO_ORIGIN);
    this.arrangeUsers(users);
    const ended = streams.filter((stream) => !isOnline(stream));
    this.updateStreamList(streams.filter(isOnline), [...ended, ...gone.streams], NO_ORIGIN);
  }

  protected countUsers(): void {
    this.setRoomStatus({ onlineUsersCount: this.users.size });
  }

  protected forgetUsers(): void {
    this.users.clear();
    this.streams.clear();
  }

  private putUser(entry: EduUserData, { operator, cause }: Change): void {
    const { userUuid } = entry.user;
    const known = this.users.has(userUuid);
    this.users.set(userUuid, entry);
    this.countUsers();
    const event = { user: entry, operator, cause };
    if (this.isLocalUser(userUuid)) {
      this.renewLocalUser(entry);
      this.fire('local-user-updated', event);
    } else this.fire(known ? 'remote-user-updated' : 'remote-user-added', event);
  }

  /** All pages list people in one order, also one that missed how somebody went and came back. */
  private arrangeUsers(order: EduUserData[]): void {
    for (const userUuid of new Set(order.map(({ user }) => user.userUuid))) {
      const entry = this.users.get(userUuid);
      if (!entry) continue;
      this.users.delete(userUuid);
      this.users.set(userUuid, entry);
    }
  }

  private renewLocalUser({ user, ts: updateTime, state }: EduUserData): void {
    const { localUser } = this;
    localUser?.updateUser({ ...localUser.user, ...user, updateTime, state, rtmToken: localUser.rtmToken });
  }

  /** The streams go with their owner. */
  private dropUser(entry: EduUserData, change: Change): void {
    const { userUuid } = entry.user;
    if (!this.users.delete(userUuid)) return;
    this.countUsers();
    this.removeStreams(
      this.streamList.filter(({ stream }) => stream.userInfo.userUuid === userUuid),
      change,
    );
    const event = { user: entry, operator: change.operator, cause: change.cause };
    if (this.isLocalUser(userUuid)) {
      this.localUser?.updateState(0);
      this.fire('local-user-removed', { ...event, type: entry.type });
    } else this.fire('remote-user-removed', event);
  }

  private putStream(entry: EduStreamData, change: Change): void {
    const { stream } = entry;
    const type = this.isLocalStreams(entry) ? this.typeOfOwn(entry) : undefined;
    if (type) {
      this.upsertLocalStream(type, entry, change);
      return;
    }
    const known = this.streams.has(stream.streamUuid);
    this.upsertTargetStream(entry);
    if (this.isLocalStreams(entry)) return;
    const { operator, cause } = change;
    this.fire(known ? 'remote-stream-updated' : 'remote-stream-added', { stream, operator, cause });
  }

  private dropStream(entry: EduStreamData, change: Change, by: string): void {
    const { streamUuid } = entry.stream;
    this.noteEnd(entry);
    const known = this.streams.get(streamUuid);
    if (!known) return;
    if (this.isLocalStreams(known)) {
      this.removeLocalStream(streamUuid, change, `${by}[${change.seqId}]`);
      return;
    }
    this.removeTargetStream(streamUuid);
    const { operator, cause } = change;
    this.fire('remote-stream-removed', { stream: entry.stream, operator, cause });
  }

  private ownEntry({ user: { userUuid, userName, role } }: EduUserData): EduUserData {
    const user = { userUuid, userName, role, userProperties: {}, isChatAllowed: false };
    return new EduUserData({ ...user, state: 1, updateTime: 0, streamUuid: NO_STREAM_UUID });
  }

  private usersBeyond(known: EduUserData[]): EduUserData[] {
    const uuids = new Set(known.map(({ user }) => user.userUuid));
    const gone = this.userList.filter(({ user }) => !uuids.has(user.userUuid));
    for (const user of gone) user.updateState(0);
    return gone;
  }

  /** Reserved local streams that have not begun are no news to a snapshot: they stay. */
  private streamsBeyond(known: EduStreamData[]): EduStreamData[] {
    const uuids = new Set(known.map(({ stream }) => stream.streamUuid));
    return this.streamList.filter((entry) => isOnline(entry) && !uuids.has(entry.stream.streamUuid));
  }

  private log(when: 'before' | 'after', { seqId }: Change, operation: string, records: object): void {
    EduLogger.info(`[${this.tag}] ${when} [${seqId}]#${operation}: `, EduLogger.textOf(records));
  }
}
