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

/** Changes a stream, or starts one that isn't live. Fields that are absent keep their value. */
export function putStream(
  room: Room,
  owner: Member,
  streamUuid: string,
  change: StreamChange,
  by: Member,
  cause: Cause = {},
): void {
  const old = owner.streams.get(streamUuid);
  const isLive = old?.state === 1;
  const stream = { ...(isLive ? old : newStream(streamUuid)), ...change, updateTime: room.now() };
  owner.streams.set(streamUuid, stream);
  room.announce(RoomCommand.stream, {
    ...stream,
    action: isLive ? 2 : 1,
    fromUser: personOf(owner, room.type),
    ...room.operated(by, cause),
  });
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

/** Tells that streams have ended: one by itself, several in one message. */
export function announceEnded(
  room: Room,
  ended: { owner: Member; stream: StreamRecord }[],
  by: Member,
  cause: Cause = {},
): void {
  const records = ended.map(({ owner, stream }) => ({
    ...stream,
    action: 3 as const,
    fromUser: personOf(owner, room.type),
  }));
  const operated = room.operated(by, cause);
  if (records.length === 1) room.announce(RoomCommand.stream, { ...records[0]!, ...operated });
  else if (records.length) room.announce(RoomCommand.streams, { streams: records, ...operated });
}
