/*
 * Turns a numbered change into calls on the room's model. `applyEntry()` finds the command's name
 * by its number and the function for it in `APPLY`, and calls that with the payload and a `Change`
 * made of operator, cause and number. The functions have `MessageSerializer` read the wire format
 * where needed, then update the model or fire an event. No state is kept here, and neither order
 * nor doubles are checked: the caller has to pass the entries in sequence.
 */
import type {
  ChatMuteData,
  ClassStateData,
  PropertiesData,
  StreamData,
  StreamsData,
  UserRecord,
  UsersData,
} from '../../wire/room';
import { EduChannelMessageCmdType } from '../enums';
import { EduLogger } from '../logging/logger';
import { isOnline, MessageSerializer, type TextPayload } from './message-reader';
import type { EduStreamData } from './records';
import type { RoomModel } from './room-model';
import type { Change } from './room-record';
import type { Snapshot } from './scene-api';

/** A numbered change of the room: from the channel, from a page of missed ones, or a whole snapshot. */
export interface RoomEntry {
  seqId: number;
  cmd: number;
  /**
   * Not checked before it is applied; a payload of the wrong shape shows as an error thrown by
   * `applyEntry()`.
   */
  data: unknown;
}

type Command = keyof typeof EduChannelMessageCmdType;
type Apply<D> = (room: RoomModel, data: D, change: Change) => void;

/**
 * `APPLY` is typed by these keys, so a command added here doesn't compile until it has its
 * function there.
 */
interface Payloads {
  initState: Snapshot;
  courseState: ClassStateData;
  roomMediaState: ChatMuteData;
  roomChatState: TextPayload;
  roomPropertiesStateChanged: PropertiesData;
  roomPropertiesBatchUpdated: PropertiesData;
  userListChanged: UsersData;
  userStateUpdated: UserRecord;
  userListBatchUpdated: UserRecord;
  streamListChanged: StreamData;
  streamListBatchUpdated: StreamsData;
  customMessage: TextPayload;
}

/**
 * The enum turned round, from number to name, because entries carry the number.
 */
const NAMES = new Map<number, string>(
  Object.entries(EduChannelMessageCmdType).map(([name, cmd]) => [cmd, name]),
);

function applyStreams(room: RoomModel, streams: EduStreamData[], change: Change): void {
  const offline = streams.filter((stream) => !isOnline(stream));
  // Both halves go in one call, so that what came in one message reaches the model as one change.
  room.updateStreamList(streams.filter(isOnline), offline, change);
}

const applyChangedUser: Apply<UserRecord> = (room, user) =>
  room.updateUserState(MessageSerializer.getChangedUser(user));

/** What each command does. The others (the board's) only take their place in the sequence. */
const APPLY: { [C in keyof Payloads]: Apply<Payloads[C]> } = {
  initState(room, { roomInfo, roomState, roomProperties, users }, { seqId }) {
    room.setRoomInfo(roomInfo);
    if (roomState) room.setRoomStatus(MessageSerializer.roomStatus(roomState));
    // Replaces the whole set, where the property commands below hand over changes. An empty object
    // counts as given and replaces too; if the field is missing, the known properties stay.
    if (roomProperties) room.replaceRoomProperties(roomProperties);
    room.setRawUsers(users);
    EduLogger.info(`[initState] [${room.tag}] [${seqId}] set latest currentId, seqId: `, seqId);
  },
  courseState(room, { state, startTime }, { cause }) {
    // Just the fields this command is about are passed; the chat permission has its own command
    // below.
    room.setRoomStatus({ courseState: state, startTime }, cause);
  },
  roomMediaState(room, data, { cause }) {
    room.setRoomStatus({ isStudentChatAllowed: MessageSerializer.isStudentChatAllowed(data) }, cause);
  },
  roomChatState(room, data, { operator }) {
    const sender = data.fromUser?.userUuid;
    // A message from somebody who is not in the user list is dropped without an event, though its
    // number is still used up. So the user list must be up to date before chat is applied.
    if (!room.isListed(sender)) return;
    const textMessage = MessageSerializer.getEduTextMessage(data);
    EduLogger.info(`EDU-STATE [${room.tag}], `, EduLogger.textOf(textMessage));
    const name = room.isLocalUser(sender) ? 'own-chat-message' : 'room-chat-message';
    room.fire(name, { textMessage, operator });
  },
  // Listeners of property changes look for the cause in `operator`, and the other way round.
  roomPropertiesStateChanged(room, { changeProperties, operator, cause }) {
    // Both come from the payload itself, so a missing one is passed as undefined and not as the
    // `{}` that `applyEntry()` puts into the change.
    room.setRoomProperties(changeProperties, cause, operator);
  },
  roomPropertiesBatchUpdated(room, { changeProperties, operator, cause }) {
    room.setRoomBatchProperties(changeProperties, cause, operator);
  },
  userListChanged(room, data, change) {
    const users = MessageSerializer.getUsersStreams(data);
    room.updateUserList(users.onlineUsers, users.offlineUsers, change);
    room.updateStreamList(users.onlineStreams, users.offlineStreams, change);
  },
  userStateUpdated: applyChangedUser,
  userListBatchUpdated: applyChangedUser,
  streamListChanged(room, data, change) {
    applyStreams(room, MessageSerializer.getStreams(data), change);
  },
  streamListBatchUpdated(room, data, change) {
    applyStreams(room, MessageSerializer.getStreamList(data), change);
  },
  customMessage(room, data, { operator }) {
    if (!room.isListed(data.fromUser?.userUuid)) return;
    room.fire('room-message', { textMessage: MessageSerializer.getEduTextMessage(data), operator });
  },
};

/**
 * Reads the model when called, so the log line before a command shows the old status and the one
 * after it the new.
 */
const statusOf = (room: RoomModel): string => `#setRoomStatus: ${EduLogger.textOf(room.roomState)}`;

/** For the log: what a command works on, where that can be said in a few words. */
const SUBJECT: Partial<Record<Command, (room: RoomModel) => string>> = {
  courseState: statusOf,
  roomMediaState: statusOf,
  userListChanged: (room) => `#updateUsersStreams: userList, ${room.roomState.onlineUsersCount} users`,
};

/** Brings one numbered change into the model. Throws when its payload can't be read. */
export function applyEntry(room: RoomModel, { seqId, cmd, data }: RoomEntry): void {
  const name = NAMES.get(cmd) as Command | undefined;
  // Returning without an error lets the sequence go on past numbers that have no function here.
  if (!name || !Object.hasOwn(APPLY, name)) return;
  // The defaults fill in for undefined, as with a snapshot, which names neither. A payload that is
  // null or undefined throws here.
  const { operator = {}, cause = {} } = data as Partial<Change>;
  const log = (when: string): void =>
    EduLogger.info(`[${name}] [${room.tag}] ${when} [${seqId}]${SUBJECT[name]?.(room) ?? ''}`);
  log('before');
  // If this throws, 'after' is not logged and what was already changed stays: a user list may be
  // updated while its streams are not. The data controller then asks for a snapshot to mend it.
  (APPLY[name as keyof Payloads] as Apply<unknown>)(room, data, { operator, cause, seqId });
  log('after');
}
