/*
 * Turns the payloads of messages and snapshots into the records the room model works with. The
 * methods are static and keep no state between calls; besides their result they only write log
 * lines. Users and streams arrive nested, streams inside their users, and are taken apart here:
 * each stream gets a copy of its owner's identity, so it can be handled without the user. Types
 * are asserted rather than checked, so a caller has to know which kind of payload it holds.
 */
import { pick } from '../../base/pick';
import type {
  ChatData,
  MediaMute,
  Person,
  RoomState,
  StreamData,
  StreamRecord,
  UserRecord,
} from '../../wire/room';
import type { EduAudioSourceType, EduVideoSourceType } from '../enums';
import { EduLogger } from '../logging/logger';
import {
  EduStreamData,
  EduUserData,
  type EduCustomMessage,
  type EduRoomInfo,
  type EduRoomStatus,
  type EduTextMessage,
  type ServerStreamRecord,
} from './records';

/** A text's payload: live messages carry `sendTime`, messages to one user `ts`. */
export type TextPayload = Partial<Omit<ChatData, 'type'>> & { type?: number; ts?: number };

/**
 * Users are divided as the payload divided them, streams by their own state.
 */
export interface UsersStreams {
  onlineUsers: EduUserData[];
  offlineUsers: EduUserData[];
  onlineStreams: EduStreamData[];
  offlineStreams: EduStreamData[];
}

interface UsersPayload {
  onlineUsers?: UserRecord[];
  offlineUsers?: UserRecord[];
}

interface RoomInfoPayload {
  roomInfo?: EduRoomInfo;
  roomState?: RoomState;
}

/** One page of users with their streams, as a sync sends it. */
interface UserStreamPage {
  step: number;
  count: number;
  total: number;
  nextId?: string;
  nextTs: number;
  isFinished: number;
  list: UserRecord[];
}

/**
 * Any state but 0 counts as online.
 */
export const isOnline = ({ state }: { state: number }): boolean => state !== 0;

/**
 * Copies three fields and leaves any others behind. A missing person gives an object with
 * undefined fields, so callers can read from it without a test; the default doesn't cover null,
 * which would throw.
 */
const personOf = ({ userUuid, userName, role }: Partial<Person> = {}): Partial<Person> => ({
  userUuid,
  userName,
  role,
});

/**
 * The nested streams are taken out of the user record; `streamsOf` reads them separately.
 */
const userOf = ({ muteChat, streams: _streams, ...user }: UserRecord): EduUserData =>
  new EduUserData({ ...user, isChatAllowed: muteChat });

/** The services name a stream's source by plain numbers. */
const streamOf = (stream: StreamRecord, owner: Person): ServerStreamRecord => ({
  ...stream,
  videoSourceType: stream.videoSourceType as EduVideoSourceType,
  audioSourceType: stream.audioSourceType as EduAudioSourceType,
  userInfo: { userUuid: owner.userUuid, userName: owner.userName, role: owner.role },
});

/** Most lists of a message are empty, and a large class sends many messages. */
function logList(head: string, list: unknown[]): void {
  // The test also saves building the text, which would otherwise be done for empty lists too.
  if (list.length) EduLogger.info(head, EduLogger.textOf(list));
}

function loggedStreamsOf(users: UserRecord[], step: string): EduStreamData[] {
  const streams = MessageSerializer.streamsOf(users);
  logList(`[serializer] ${step}, extractRawStreams: `, streams);
  return streams;
}

/** Reads the payloads of the services' messages and snapshots. */
export class MessageSerializer {
  /** Null when the text is no JSON. */
  static readMessage(text: string): unknown {
    try {
      return JSON.parse(text);
    } catch (error) {
      EduLogger.warn(String(error));
      // The text "null" is valid JSON and gives the same result, so a caller can't tell the two
      // apart. What was parsed has an unchecked shape.
      return null;
    }
  }

  static getOperator({ operator }: { operator?: Partial<Person> }): Partial<Person> {
    return personOf(operator);
  }

  static getFromUser({ fromUser }: { fromUser?: Partial<Person> }): Partial<Person> {
    return personOf(fromUser);
  }

  static getEduTextMessage(payload: TextPayload): EduTextMessage {
    // For the time, `||` also skips a `ts` of 0: without `ts` and with `sendTime` 1700 it is 1700,
    // and with neither it is 0.
    return {
      fromUser: MessageSerializer.getFromUser(payload),
      type: payload.type ?? 0,
      message: payload.message ?? '',
      messageId: payload.messageId ?? '',
      sensitiveWords: payload.sensitiveWords ?? [],
      timestamp: payload.ts || payload.sendTime || 0,
    };
  }

  static getEduCustomMessage(payload: TextPayload): EduCustomMessage {
    const fromUser = MessageSerializer.getFromUser(payload);
    // Only `ts` is read here; a payload that carries just `sendTime` gets 0.
    return { fromUser, message: payload.message ?? '', timestamp: payload.ts ?? 0 };
  }

  static getRoomInfo({ roomInfo, roomState }: RoomInfoPayload): RoomInfoPayload {
    return { roomInfo, roomState };
  }

  static getUserStream(payload: UserStreamPage): UserStreamPage {
    return pick(payload, 'step', 'count', 'total', 'nextId', 'nextTs', 'isFinished', 'list');
  }

  static roomStatus(roomState: RoomState & { users?: unknown[] }): EduRoomStatus {
    // The count is the length of the `users` list given along with the state, so it is 0 when that
    // list is absent.
    return {
      courseState: roomState.state,
      startTime: roomState.startTime,
      isStudentChatAllowed: MessageSerializer.isStudentChatAllowed(roomState),
      onlineUsersCount: MessageSerializer.onlineUsersCount(roomState),
    };
  }

  static onlineUsersCount({ users }: { users?: unknown[] }): number {
    return users?.length ?? 0;
  }

  static isStudentChatAllowed({ muteChat }: { muteChat?: Partial<MediaMute> }): boolean {
    // One flag set for either role is enough to forbid: audience 1 and broadcaster 0 gives false.
    // Without `muteChat` chat is allowed.
    return !muteChat?.audience && !muteChat?.broadcaster;
  }

  static extractStreamsFromUser({ streams }: Pick<UserRecord, 'streams'>): StreamRecord[] {
    return streams ?? [];
  }

  /** Each stream is online or offline by its own state, whatever its owner's. */
  static getUsersStreams(payload: UsersPayload): UsersStreams {
    const { onlineUsers = [], offlineUsers = [] } = payload;
    EduLogger.info('[serializer] getUserStreams: ', EduLogger.textOf(payload));
    // Streams of both user lists are joined before they are divided again. A stream with state 1
    // whose owner is in `offlineUsers` therefore ends up in `onlineStreams`.
    const streams = [
      ...loggedStreamsOf(onlineUsers, 'getUsersStreams'),
      ...loggedStreamsOf(offlineUsers, 'rawOfflineUsers getUsersStreams'),
    ];
    const lists = {
      ...MessageSerializer.getUsers(payload),
      onlineStreams: streams.filter(isOnline),
      offlineStreams: streams.filter((stream) => !isOnline(stream)),
    };
    for (const [name, list] of Object.entries(lists)) logList(`[EduUsersStreams] ${name}: `, list);
    return lists;
  }

  static getUsers(payload: UsersPayload): Pick<UsersStreams, 'onlineUsers' | 'offlineUsers'> {
    const { onlineUsers = [], offlineUsers = [] } = payload;
    // Goes by the list a user came in; its `state` isn't consulted.
    return { onlineUsers: onlineUsers.map(userOf), offlineUsers: offlineUsers.map(userOf) };
  }

  static streamsOf(users: UserRecord[]): EduStreamData[] {
    // Flattens to one list, in the order of the users and of the streams within each; a user
    // without streams adds nothing.
    const records = users.flatMap((user) =>
      MessageSerializer.extractStreamsFromUser(user).map((stream) => streamOf(stream, user)),
    );
    return EduStreamData.fromArray(records);
  }

  static getChangedUser(payload: UserRecord): EduUserData {
    // A change without a state means the user is present. An explicit 0 is kept, as `??` replaces
    // only null and undefined.
    return userOf({ ...payload, state: payload.state ?? 1 });
  }

  /**
   * Reads a message about one stream, where the owner comes as `fromUser` and not as an enclosing
   * user. The result is a list of one, the same shape the other stream readers give. Missing
   * sources become 0, missing audio or video states false.
   */
  static getStreams(payload: Omit<StreamData, 'operator' | 'cause'>): EduStreamData[] {
    return [
      new EduStreamData({
        streamUuid: payload.streamUuid,
        streamName: payload.streamName,
        videoSourceType: (payload.videoSourceType ?? 0) as EduVideoSourceType,
        audioSourceType: (payload.audioSourceType ?? 0) as EduAudioSourceType,
        hasVideo: Boolean(payload.videoState),
        hasAudio: Boolean(payload.audioState),
        updateTime: payload.updateTime,
        state: payload.state,
        userInfo: payload.fromUser,
      }),
    ];
  }

  static getStreamList({ streams }: { streams: Omit<StreamData, 'operator' | 'cause'>[] }): EduStreamData[] {
    return streams.flatMap((stream) => MessageSerializer.getStreams(stream));
  }

  static getAction({ action }: { action?: number }): number | undefined {
    return action;
  }

  static getFollowMode({ followMode }: { followMode?: number | string | boolean }): number {
    // Accepts the mode in several forms: true and "1" both give 1. A missing mode gives NaN, which
    // is falsy and equals no number.
    return Number(followMode);
  }

  static getBoardUsersState<T extends { userUuid?: string }>(list: T[]): T[] {
    // Drops entries whose uuid is missing or empty. The rest are the same objects, not copies, in
    // a new list.
    return list.filter(({ userUuid }) => userUuid);
  }

  /** Gives none, whatever the list holds: streams are read by `getUsersStreams`. */
  static getStreamsFromUserList(data: unknown): EduStreamData[] {
    EduLogger.info('getStreamsFromUserList#data', data);
    return [];
  }
}
