import { expect } from 'vitest';
import {
  byAnybody,
  byMember,
  byTeacher,
  CAMERA,
  isRecorded,
  nameOf,
  properties,
  recording,
  result,
  streams,
  type Cast,
  type Operation,
} from './cast';

const boardState = async ({ ben }: Cast) => {
  const { follow, grantUsers } = (await ben.board.getCurrentBoardInfo()).state;
  return [follow, grantUsers.map((userUuid) => nameOf({ userUuid }))];
};

export const BOARD: Record<string, Operation> = {
  getBoardRoomInfo: {
    ...byMember,
    send: (c, k) => c.board.getBoardRoomInfo(k.roomUuid),
    see: (_k, data) => data?.info,
    is: { boardId: expect.stringMatching(/^[0-9a-f]{32}$/), boardToken: expect.any(String) },
  },
  getBoardInfo: {
    ...byMember,
    send: (c, k) => c.board.getBoardInfo(k.roomUuid),
    see: (_k, data) => data?.state,
    is: { follow: 0, grantUsers: [] },
  },
  getCurrentBoardInfo: {
    ...byMember,
    first: (k) => k.tom.board.updateCurrentBoardState(1),
    send: (c) => c.board.getCurrentBoardInfo(),
    see: (_k, data) => data?.state.follow,
    is: 1,
  },
  updateBoardUserState: {
    ...byTeacher,
    send: (c, k) => c.board.updateBoardUserState(k.roomUuid, k.amy.userUuid, 1),
    see: boardState,
    is: [0, ['amy']],
  },
  updateCurrentBoardUserState: {
    ...byTeacher,
    first: (k) => k.tom.board.updateCurrentBoardUserState(k.amy.userUuid, true),
    send: (c, k) => c.board.updateCurrentBoardUserState(k.amy.userUuid, false),
    see: boardState,
    is: [0, []],
  },
  updateBoardRoomState: {
    ...byTeacher,
    send: (c, k) => c.board.updateBoardRoomState(k.roomUuid, 1),
    see: boardState,
    is: [1, []],
  },
  updateCurrentBoardState: {
    ...byTeacher,
    send: (c) => c.board.updateCurrentBoardState(true),
    see: ({ ben }) => ben.commands.at(-1),
    is: 60,
  },
};

export const RECORDS: Record<string, Operation> = {
  startRecording: {
    ...byTeacher,
    send: (c, k) => c.records.startRecording(k.roomUuid),
    see: recording,
    is: 1,
  },
  stopRecording: {
    ...byTeacher,
    first: isRecorded,
    send: (c, k, { recordId }) => c.records.stopRecording(k.roomUuid, recordId),
    see: recording,
    is: 0,
  },
  queryRoomRecordBy: {
    ...byMember,
    first: isRecorded,
    send: (c, k) => c.records.queryRoomRecordBy(k.roomUuid),
    see: result,
    is: { list: [{ recordId: expect.any(String), startTime: expect.any(Number) }] },
  },
};

const nextDoor = (k: Cast) => `${k.roomUuid}-2`;
const limitsNextDoor = (k: Cast) =>
  k.eve.rooms.queryRoom(nextDoor(k)).then(
    ({ roleConfig }) => roleConfig,
    () => 'no room',
  );
const groups = (k: Cast) =>
  properties(k).groups?.map(({ members }) => members.map((userUuid) => nameOf({ userUuid })));
const benHasGroup =
  (size: number) =>
  ({ ben, roomUuid }: Cast) =>
    ben.rooms.createGroup(roomUuid, size, ben.userToken);

export const ROOMS: Record<string, Operation> = {
  createRoom: {
    ...byAnybody,
    send: (c, k) =>
      c.rooms.createRoom({ roomUuid: nextDoor(k), roomName: 'art', roleConfig: { audience: { limit: 2 } } }),
    see: limitsNextDoor,
    is: { audience: { limit: 2 } },
  },
  fetchRoom: {
    ...byAnybody,
    send: (c, k) => c.rooms.fetchRoom({ roomUuid: nextDoor(k), roomName: 'art', roomType: 2 }),
    see: limitsNextDoor,
    is: { host: { limit: 1 }, broadcaster: { limit: 1 }, audience: { limit: -1 } },
  },
  queryRoom: {
    ...byAnybody,
    send: (c, k) => c.rooms.queryRoom(k.roomUuid),
    see: (k, config) => config?.roomUuid === k.roomUuid,
    is: true,
  },
  queryScreenShare: {
    by: 'tom',
    not: 'eve',
    async send(client, { roomUuid, tom }) {
      const { uid } = await client.rooms.queryScreenShare(roomUuid);
      await tom.scene.upsertBizStream({
        ...tom.address,
        ...CAMERA,
        videoSourceType: 2,
        streamUuid: String(uid),
      });
    },
    see: streams,
    is: ['tom screen video'],
  },
  createGroup: {
    ...byMember,
    first: benHasGroup(1),
    send: (c, k) => c.rooms.createGroup(k.roomUuid, 1, c.userToken),
    see: groups,
    is: [['ben'], ['amy']],
  },
  acquireRoomGroupBy: {
    ...byMember,
    first: benHasGroup(4),
    // It tells a refusal by giving nothing.
    send: async (c, k) =>
      (await c.rooms.acquireRoomGroupBy(k.roomUuid, c.userToken)) ??
      Promise.reject(new Error('not in this room')),
    see: groups,
    is: [['ben', 'amy']],
  },
};
