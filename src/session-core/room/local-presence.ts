/*
 * Keeps the local user and its two stream slots, main and screen, next to the list of streams by
 * uuid. Entering the room fills the user first and then both slots, because a new slot takes its
 * owner from the user. Later changes go through the same upsert and remove methods, which alter
 * the held objects in place, bring the list into line and then fire the event. A slot outlives its
 * stream, so late messages about an ended stream can still be matched by uuid.
 */
import { EduAudioSourceType, EduVideoSourceType } from '../enums';
import { EduLogger } from '../logging/logger';
import type { LocalStreamType } from './events';
import { type Change, type EventSink, NO_ORIGIN, RoomRecord } from './room-record';
import { EduStreamData, EduUserData, type EduUserRecord, type StreamOwner, type StreamsMap } from './records';
import type { EduEntryResult, EntryStream } from './scene-api';

const NO_STREAM = { streamUuid: '', rtcToken: '' };

/** The streams reserved for a user at its entry. Of several screen streams the last one counts. */
function reservedStreams({ streamUuid, rtcToken, streams }: EduEntryResult['user']): StreamsMap {
  // The main stream is left out even if its source is a screen, so one uuid can't fill both slots.
  // With main `m` and screens `s1`, `s2` in that order, `s2` is reserved.
  const screen = streams.findLast(
    (stream) => stream.streamUuid !== streamUuid && stream.videoSourceType === EduVideoSourceType.screen,
  );
  return {
    main: { streamUuid, rtcToken },
    screen: screen ? { streamUuid: screen.streamUuid, rtcToken: screen.rtcToken ?? '' } : NO_STREAM,
  };
}

/** The local user and its two streams: camera with microphone ("main"), and the shared screen. */
export abstract class LocalPresence extends RoomRecord {
  localUserUuid = '';
  userToken?: string;
  localUser?: EduUserData;
  /** By uuid, in the order of their arrival. */
  protected readonly streams = new Map<string, EduStreamData>();
  /** They stay after the streams' end, with state 0. */
  private cached: Partial<Record<LocalStreamType, EduStreamData>> = {};

  constructor(
    events: EventSink,
    /** Names this instance in log lines. */
    readonly tag: string,
  ) {
    super(events);
  }

  /**
   * After the stream's end this still returns the object, with state 0: test the state, not just
   * the presence.
   */
  get localStreamData(): EduStreamData | undefined {
    return this.cached.main;
  }

  get localScreenShareStream(): EduStreamData | undefined {
    return this.cached.screen;
  }

  get streamMap(): StreamsMap {
    return this.localUser?.streams ?? {};
  }

  /**
   * Ended streams are included, since their slots stay filled.
   */
  get streamIds(): string[] {
    return Object.values(this.cached).map(({ stream }) => stream.streamUuid);
  }

  /**
   * A missing or empty uuid is nobody's, so it can't match while no local user is set.
   */
  isLocalUser(userUuid: string | undefined): boolean {
    return Boolean(userUuid) && userUuid === this.localUserUuid;
  }

  isLocalStreams({ stream }: EduStreamData): boolean {
    return this.isLocalUser(stream.userInfo.userUuid);
  }

  isMainStream(streamUuid: string): boolean {
    return this.cached.main?.stream.streamUuid === streamUuid;
  }

  isScreenShare(streamUuid: string): boolean {
    return this.cached.screen?.stream.streamUuid === streamUuid;
  }

  /** Takes over what entering the room gave. Both local streams exist from here on. */
  setLocalData({ user }: EduEntryResult): void {
    this.localUserUuid = user.uuid;
    this.userToken = user.userToken;
    const reserved = reservedStreams(user);
    // Has to come before the loop below: `localOwner` reads the name and role from `localUser`.
    this.upsertLocalUser(
      {
        userUuid: user.uuid,
        userName: user.name,
        role: user.role,
        isChatAllowed: Boolean(user.muteChat),
        userProperties: user.properties,
        rtmToken: user.rtmToken,
      },
      reserved,
    );
    for (const type of ['main', 'screen'] as const) {
      const uuid = reserved[type]?.streamUuid ?? '';
      // The reserved uuid may not be among the entry's streams; `enteredStream` then falls back to
      // its defaults.
      const known = user.streams.find(({ streamUuid }) => streamUuid === uuid);
      this.upsertLocalStream(type, this.enteredStream(uuid, known), NO_ORIGIN);
    }
  }

  /**
   * A known user is updated in place, so references to it stay valid. The streams map is set
   * before the event, and listeners find it there. A first user is announced as added only if its
   * state isn't 0; a known one is always announced as updated.
   */
  upsertLocalUser(record: EduUserRecord, streams?: StreamsMap): void {
    const known = this.localUser;
    const user = known ?? new EduUserData(record);
    known?.updateUser(record);
    if (streams) user.updateStreamsMap(streams);
    this.localUser = user;
    const head = `EDU-STATE EduDataController: [${this.tag}]`;
    EduLogger.info(`${head}  access localUser: `, EduLogger.textOf(user.user));
    EduLogger.info(`${head} ${known ? 'upsert' : 'added'} local user `, record.userUuid);
    if (known) this.fire('local-user-updated', { user, operator: {}, cause: {} });
    else if (user.state) this.fire('local-user-added', { user, operator: {}, cause: {} });
  }

  /** Tells nobody when nothing changed. */
  setLocalUser(user: EduUserData): void {
    const { localUser } = this;
    // Compares the serialized forms, so a differing timestamp counts as a change if it is
    // serialized. Without a local user the left side is undefined, which never equals the text,
    // and the given object is adopted.
    if (JSON.stringify(localUser) === JSON.stringify(user)) return;
    if (localUser) localUser.updateUser({ ...user.user, updateTime: user.ts, state: user.state });
    this.localUser = localUser ?? user;
    this.fire('local-user-updated', { user: this.localUser, operator: {}, cause: {} });
  }

  /**
   * Slot first, then list, then event: a listener that asks for the local stream or the list gets
   * the new state.
   */
  upsertLocalStream(type: LocalStreamType, stream: EduStreamData, { operator, cause, seqId }: Change): void {
    EduLogger.info(
      `[EDU-STATE] upsertLocalStream: [${seqId}] type: `,
      type,
      ', data: ',
      EduLogger.textOf(stream.stream),
      ', operator: ',
      EduLogger.textOf(operator),
    );
    const known = this.cached[type];
    const data = known ? this.renewed(known, stream) : this.firstOf(type, stream);
    this.cached[type] = data;
    this.upsertTargetStream(data);
    // The number is passed on only for a main stream that was there before. In the other cases the
    // spread adds no `seqId` key at all.
    const numbered = known && type === 'main' && seqId !== undefined;
    this.fire('local-stream-updated', { data, type, operator, cause, ...(numbered && { seqId }) });
  }

  /** Ends the main or the screen stream. Any other stream of the local user only leaves the list. */
  removeLocalStream(streamUuid: string, { operator, cause }: Change = NO_ORIGIN, label?: string): void {
    EduLogger.info(
      `[EDU-STATE] [${this.tag}] seqId: [${label}] removeLocalStream remove after, streamUuid `,
      streamUuid,
    );
    // Done for any uuid, before the slot is looked up. `typeOf` reads the slots and not the list,
    // so it still finds the type afterwards.
    this.removeTargetStream(streamUuid);
    const type = this.typeOf(streamUuid);
    const ended = type && this.cached[type];
    if (!ended) return;
    // The slot's object is changed, not replaced, and keeps its uuid: a later message for that
    // uuid is again recognized as main or screen.
    ended.modifyStream({
      streamUuid,
      hasAudio: false,
      hasVideo: false,
      videoSourceType: type === 'main' ? EduVideoSourceType.camera : EduVideoSourceType.screen,
      audioSourceType: EduAudioSourceType.mic,
      state: 0,
      token: '',
      userInfo: this.localOwner,
    });
    this.fire('local-stream-removed', { stream: ended.stream, type, operator, cause, seqId: label });
  }

  upsertTargetStream(stream: EduStreamData): void {
    const { streamUuid } = stream.stream;
    const known = this.streams.has(streamUuid);
    this.streams.set(streamUuid, stream);
    // Replacing a listed stream doesn't trigger a count; only a new uuid does, once it is in the
    // map.
    if (!known) this.countUsers();
  }

  removeTargetStream(streamUuid: string): void {
    this.streams.delete(streamUuid);
  }

  /** Which of the two local streams the uuid names. */
  protected typeOf(streamUuid: string): LocalStreamType | undefined {
    if (this.isScreenShare(streamUuid)) return 'screen';
    return this.isMainStream(streamUuid) ? 'main' : undefined;
  }

  /** A first screen gets its uuid from the service, whose message may come before its answer, or without one. */
  protected typeOfOwn({ stream }: EduStreamData): LocalStreamType | undefined {
    // Holds only until the slot has a uuid. With none, a screen message for `s9` is taken as
    // 'screen'; once `s9` is in the slot, another screen `s10` matches neither slot.
    const isFirstScreen =
      stream.videoSourceType === EduVideoSourceType.screen && !this.cached.screen?.stream.streamUuid;
    return this.typeOf(stream.streamUuid) ?? (isFirstScreen ? 'screen' : undefined);
  }

  /** Also of a local stream that isn't listed: a reply from before its end would show it again. */
  protected noteEnd({ stream: { streamUuid }, ts }: EduStreamData): void {
    const type = this.typeOf(streamUuid);
    const own = type && this.cached[type];
    // The time never moves back: with 50 held, an end at 40 leaves 50, and one at 70 makes it 70.
    own?.updateTime(Math.max(own.ts, ts));
  }

  /**
   * Called by `upsertTargetStream` when a uuid is new to the list, with the stream already in it.
   */
  protected abstract countUsers(): void;

  protected forgetLocalUser(): void {
    this.localUserUuid = '';
    this.localUser = undefined;
    this.cached = {};
  }

  private get localOwner(): StreamOwner {
    const { userUuid = '', userName = '', role = 'invisible' } = this.localUser?.user ?? {};
    return { userUuid, userName, role };
  }

  /** The service gives a shared screen its uuid late: the list must not keep it under the old one. */
  private renewed(known: EduStreamData, stream: EduStreamData): EduStreamData {
    // Must be read before the update, which changes this very object. The caller then lists it
    // under its present uuid, so it appears once.
    const before = known.stream.streamUuid;
    known.update(stream);
    if (before !== known.stream.streamUuid) this.removeTargetStream(before);
    return known;
  }

  /**
   * The owner is the local user, whatever the given stream says. Main keeps its sources and time;
   * a screen gets fixed sources and is built without the time.
   */
  private firstOf(type: LocalStreamType, { stream, state, token, ts }: EduStreamData): EduStreamData {
    const owned = { ...stream, state, token, userInfo: this.localOwner };
    if (type === 'main') return new EduStreamData({ ...owned, updateTime: ts });
    const { screen: videoSourceType } = EduVideoSourceType;
    return new EduStreamData({ ...owned, videoSourceType, audioSourceType: EduAudioSourceType.mic });
  }

  private enteredStream(streamUuid: string, known?: EntryStream): EduStreamData {
    // A stream the entry didn't list starts with audio and video on but state 0, so it counts as
    // offline.
    return new EduStreamData({
      streamUuid,
      streamName: '',
      videoSourceType: EduVideoSourceType.none,
      audioSourceType: EduAudioSourceType.none,
      hasVideo: known ? known.videoState : true,
      hasAudio: known ? known.audioState : true,
      state: known?.state ?? 0,
      userInfo: this.localOwner,
    });
  }
}
