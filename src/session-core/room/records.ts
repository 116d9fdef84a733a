import type { Cause, Person } from '../../wire/room';
import type { EduAudioSourceType, EduRoleType, EduVideoSourceType } from '../enums';

/**
 * Why something changed, as the events of a classroom tell it. An event's `operator` is normally a
 * person and its `cause` a command with data, but property changes carry them the other way round.
 */
export type ChangeOrigin = Partial<Person> & Cause;

export interface EduUser {
  userUuid: string;
  userName: string;
  role: EduRoleType;
  userProperties: Record<string, unknown>;
  /** Holds the mute flag, whatever its name says. */
  isChatAllowed?: boolean | number;
  /** 2 = removed by the teacher. */
  type?: number;
  rtmToken?: string;
}

/** A user as the services and the model hand it over. */
export interface EduUserRecord extends EduUser {
  updateTime?: number;
  state?: number;
  streamUuid?: string;
  rtcToken?: string;
  screenRtcToken?: string;
}

/** The local user's reserved streams: what the media service joins with. */
export interface StreamsMap {
  main?: { streamUuid: string; rtcToken: string };
  screen?: { streamUuid: string; rtcToken: string };
}

/** One entry per id; the later record stands in the earlier one's place. */
function latestBy<T>(items: T[], idOf: (item: T) => string): T[] {
  return [...new Map(items.map((item) => [idOf(item), item])).values()];
}

/** One user of a room. */
export class EduUserData {
  user!: EduUser;
  /** Time of the last update in ms. */
  ts = 0;
  /** 0 = offline. */
  state = 1;
  type?: number;
  streamUuid = '';
  rtcToken = '';
  screenRtcToken = '';
  rtmToken = '';
  /** Filled for the local user only. */
  streams: StreamsMap = {};

  constructor(record: EduUserRecord) {
    this.updateUser(record);
    if (record.rtmToken !== undefined) this.rtmToken = record.rtmToken;
    if (record.type !== undefined) this.type = record.type;
  }

  static fromArray(records: EduUserRecord[]): EduUserData[] {
    return records.map(
      ({ state, updateTime, userUuid, userName, role, userProperties, isChatAllowed, streamUuid, type }) =>
        new EduUserData({
          state,
          updateTime,
          userUuid,
          userName,
          role,
          userProperties,
          isChatAllowed,
          streamUuid,
          type,
        }),
    );
  }

  static combineLatest(records: EduUserRecord[]): EduUserData[] {
    return latestBy(EduUserData.fromArray(records), ({ user }) => user.userUuid);
  }

  /** The old `user` is replaced, not merged. */
  updateUser(record: EduUserRecord): void {
    const { updateTime, state, streamUuid, rtcToken, screenRtcToken, ...user } = record;
    this.user = user;
    if (updateTime !== undefined) this.ts = updateTime;
    if (state !== undefined) this.state = state;
    if (streamUuid !== undefined) this.streamUuid = streamUuid;
    if (rtcToken) this.rtcToken = rtcToken;
    if (screenRtcToken) this.screenRtcToken = screenRtcToken;
  }

  updateState(state: number): void {
    this.state = state;
  }

  setRtcToken(token: string): void {
    this.rtcToken = token;
  }

  setScreenRtcToken(token: string): void {
    this.screenRtcToken = token;
  }

  updateStreamsMap(streams: StreamsMap): void {
    this.streams = streams;
  }
}

export interface StreamOwner {
  userUuid: string;
  userName: string;
  role: EduRoleType;
}

export interface EduStream {
  /** The decimal text of the stream's uid in the media channel. */
  streamUuid: string;
  streamName: string;
  videoSourceType: EduVideoSourceType;
  audioSourceType: EduAudioSourceType;
  /** 0 or 1 from some messages, a boolean from others: test for truth, never for `true`. */
  hasVideo: boolean | number;
  hasAudio: boolean | number;
  userInfo: StreamOwner;
}

export interface EduStreamRecord extends EduStream {
  updateTime?: number;
  state?: number;
  token?: string;
}

/** A stream as the services list it. */
export interface ServerStreamRecord {
  streamUuid: string;
  streamName: string;
  videoSourceType: EduVideoSourceType;
  audioSourceType: EduAudioSourceType;
  videoState: boolean | number;
  audioState: boolean | number;
  state: number;
  updateTime?: number;
  userInfo: StreamOwner;
}

/** One stream of a room. */
export class EduStreamData {
  stream!: EduStream;
  /** Opens the media channel for this stream; only streams of the local user have one. */
  token = '';
  ts = 0;
  /** 0 = offline. */
  state = 1;

  constructor(record: EduStreamRecord) {
    this.updateStream(record);
  }

  static fromArray(records: ServerStreamRecord[]): EduStreamData[] {
    return records.map(
      ({ videoState, audioState, ...record }) =>
        new EduStreamData({
          streamUuid: record.streamUuid,
          streamName: record.streamName,
          videoSourceType: record.videoSourceType,
          audioSourceType: record.audioSourceType,
          hasVideo: videoState,
          hasAudio: audioState,
          userInfo: record.userInfo,
          updateTime: record.updateTime,
          state: record.state,
        }),
    );
  }

  static combineLatest(records: ServerStreamRecord[]): EduStreamData[] {
    return latestBy(EduStreamData.fromArray(records), ({ stream }) => stream.streamUuid);
  }

  updateStream(record: Partial<EduStreamRecord>): void {
    this.takeState(record);
    const { updateTime: _time, state: _state, token: _token, ...fields } = record;
    this.stream = { ...this.stream, ...fields };
  }

  /** Takes everything of the other one, its missing token included. */
  update(other: EduStreamData): void {
    this.updateStream({ ...other.stream, updateTime: other.ts, state: other.state, token: other.token });
  }

  modifyStream(record: Partial<EduStreamRecord>): void {
    this.updateStream(record);
  }

  updateStreamUuid(streamUuid: string): void {
    this.stream = { ...this.stream, streamUuid };
  }

  updateMediaState({ hasAudio, hasVideo }: Partial<Pick<EduStream, 'hasAudio' | 'hasVideo'>>): void {
    this.stream = {
      ...this.stream,
      ...(hasAudio !== undefined && { hasAudio }),
      ...(hasVideo !== undefined && { hasVideo }),
    };
  }

  updateTime(ts: number): void {
    this.ts = ts;
  }

  setRtcToken(token: string): void {
    this.token = token;
  }

  private takeState({ updateTime, state, token }: Partial<EduStreamRecord>): void {
    if (updateTime !== undefined) this.ts = updateTime;
    if (state !== undefined) this.state = state;
    if (token !== undefined) this.token = token;
  }
}

export interface EduRoomInfo {
  roomUuid: string;
  roomName: string;
}

export interface EduRoomStatus {
  /** Class state: 0 before, 1 running, 2 ended, 3 closed. */
  courseState: number;
  /** In ms. */
  startTime: number;
  isStudentChatAllowed: boolean;
  onlineUsersCount: number;
}

/** What the services keep for everybody in a room; each key is replaced whole, never changed in place. */
export type RoomPropertyRecord = Record<string, unknown>;

export interface EduClassroomInfo {
  roomInfo: Partial<EduRoomInfo>;
  roomStatus: Partial<EduRoomStatus>;
  roomProperties: RoomPropertyRecord;
}

export interface EduTextMessage {
  fromUser: Partial<Person>;
  type: number;
  message: string;
  messageId: string;
  sensitiveWords: string[];
  timestamp: number;
}

export interface EduCustomMessage {
  fromUser: Partial<Person>;
  message: string;
  timestamp: number;
}
