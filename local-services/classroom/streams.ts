import { RoomCommand, type Cause, type StreamRecord } from '../../src/wire/room';
import { personOf, type Member } from './member';
import type { Room } from './room';

export type StreamChange = Partial<
  Pick<StreamRecord, 'streamName' | 'videoSourceType' | 'audioSourceType' | 'videoState' | 'audioState'>
>;

/** What a camera stream is when nothing else is said. */
const newStream = (streamUuid: string): StreamRecord => ({
  streamUuid,
  streamName: '',
  videoSourceType: 1,
  audioSourceType: 1,
  videoState: 1,
  audioState: 1,
  state: 1,
  updateTime: 0,
});

/** A stream after its change, and what that was: 1 it has begun, 2 it is another, 3 it has ended. */
export interface ChangedStream {
  owner: Member;
  stream: StreamRecord;
  action: 1 | 2 | 3;
}

/** Changes a stream, or starts one that isn't live. Fields that are absent keep their value. */
export function changeStream(
  room: Room,
  owner: Member,
  streamUuid: string,
  change: StreamChange,
): ChangedStream {
  const old = owner.streams.get(streamUuid);
  const isLive = old?.state === 1;
  const stream = { ...(isLive ? old : newStream(streamUuid)), ...change, updateTime: room.now() };
  owner.streams.set(streamUuid, stream);
  return { owner, stream, action: isLive ? 2 : 1 };
}

/** One by itself, several in one message: the cause goes with them once. */
export function announceStreams(room: Room, changed: ChangedStream[], by: Member, cause: Cause = {}): void {
  const records = changed.map(({ owner, stream, action }) => ({
    ...stream,
    action,
    fromUser: personOf(owner, room.type),
  }));
  const operated = room.operated(by, cause);
  if (records.length === 1) room.announce(RoomCommand.stream, { ...records[0]!, ...operated });
  else if (records.length) room.announce(RoomCommand.streams, { streams: records, ...operated });
}

export function putStream(
  room: Room,
  owner: Member,
  streamUuid: string,
  change: StreamChange,
  by: Member,
  cause?: Cause,
): void {
  announceStreams(room, [changeStream(room, owner, streamUuid, change)], by, cause);
}

/** Camera and microphone are on, unless the owner has brought its last on and off along. */
export function startMainStream(room: Room, owner: Member, by: Member, cause?: Cause): void {
  const { switches = { videoState: 1, audioState: 1 } } = owner;
  owner.switches = undefined;
  putStream(room, owner, owner.streamUuid, switches, by, cause);
}

/** Ends what is live; null when nothing was. */
export function endStream(room: Room, owner: Member, streamUuid: string): StreamRecord | null {
  const old = owner.streams.get(streamUuid);
  if (old?.state !== 1) return null;
  const stream: StreamRecord = { ...old, state: 0, updateTime: room.now() };
  owner.streams.set(streamUuid, stream);
  return stream;
}

export function announceEnded(
  room: Room,
  ended: Omit<ChangedStream, 'action'>[],
  by: Member,
  cause?: Cause,
): void {
  const changed = ended.map((one) => ({ ...one, action: 3 as const }));
  announceStreams(room, changed, by, cause);
}
