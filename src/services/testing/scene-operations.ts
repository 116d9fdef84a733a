import { expect } from 'vitest';
import { MessageSerializer } from '../../session-core/room/message-reader';
import type { EduStreamData, EduUserData } from '../../session-core/room/records';
import {
  amyAtBen,
  amyHasLeft,
  bothAreSeen,
  byAmyAlone,
  byAnybody,
  byMember,
  byTeacher,
  eveEnters,
  hasCamera,
  hasQuiz,
  heard,
  mayChat,
  nameOf,
  ofAmy,
  people,
  phase,
  properties,
  result,
  tomIsSeen,
  type Operation,
} from './cast';

const usersIn = (list: EduUserData[]) => list.map(({ user, state }) => `${nameOf(user)} ${state}`);
const streamsIn = (list: EduStreamData[]) =>
  list.map(({ stream, state }) => `${nameOf(stream.userInfo)} ${state}`);

export const SCENE: Record<string, Operation> = {
  login: {
    ...byAmyAlone,
    send: (c, k) => c.scene.login(k.amy.userUuid),
    see: result,
    is: { rtmToken: expect.any(String) },
  },
  entryRoom: {
    by: 'eve',
    not: 'amy',
    send: (c, k) => c.scene.entryRoom({ ...eveEnters(k), role: 'audience' }),
    see: people,
    is: ['tom', 'amy', 'ben', 'eve'],
  },
  joinRoom: {
    by: 'eve',
    not: 'amy',
    send: (c, k) => c.scene.joinRoom({ ...eveEnters(k), userRole: 'audience' }),
    see: people,
    is: ['tom', 'amy', 'ben', 'eve'],
  },
  exitRoom: { ...byMember, send: (c, k) => c.scene.exitRoom(k.roomUuid), see: people, is: ['tom', 'ben'] },
  kickUser: {
    by: 'tom',
    not: 'ben',
    send: (c, k) => c.scene.kickUser(ofAmy(k)),
    see: people,
    is: ['tom', 'ben'],
  },
  getRoomConfig: {
    ...byAnybody,
    send: (c, k) => c.scene.getRoomConfig(k.roomUuid),
    see: (k, reply) => reply?.data.roomUuid === k.roomUuid,
    is: true,
  },
  updateClassroomState: {
    ...byTeacher,
    send: (c, k) => c.scene.updateClassroomState(k.roomUuid, { state: 2, muteChat: { audience: 1 } }),
    see: (k) => [phase(k), mayChat(k)],
    is: [2, false],
  },
  updateCourseState: {
    ...byTeacher,
    send: (c, { roomUuid }) => c.scene.updateCourseState({ roomUuid, courseState: 2 }),
    see: phase,
    is: 2,
  },

  updateRoomProperties: {
    ...byTeacher,
    send: (c, { roomUuid }) => c.scene.updateRoomProperties({ roomUuid, key: 'a.b', value: 1 }),
    see: ({ ben }) => ben.properties['a.b'],
    is: 1,
  },
  updateRoomBatchProperties: {
    ...byTeacher,
    first: hasQuiz,
    send: (c, { roomUuid }) =>
      c.scene.updateRoomBatchProperties({ roomUuid, properties: { 'quiz.answer': 4 } }),
    see: (k) => [properties(k).quiz, k.ben.commands.at(-1)],
    is: [{ question: 'why', answer: 4 }, 5],
  },
  batchUpdateRoomAttributes: {
    ...byTeacher,
    send: (c, k) => c.scene.batchUpdateRoomAttributes(k.roomUuid, { 'quiz.open': true }, { cmd: 9 }),
    see: (k) => properties(k).quiz,
    is: { open: true },
  },
  batchRemoveRoomAttributes: {
    ...byTeacher,
    first: hasQuiz,
    send: (c, k) => c.scene.batchRemoveRoomAttributes(k.roomUuid),
    see: (k) => [properties(k).quiz, properties(k).record],
    is: [null, { state: 0 }],
  },
  batchRemoveUserAttributes: {
    ...byAmyAlone,
    first: hasCamera,
    send: (c, k) => c.scene.batchRemoveUserAttributes(k.roomUuid, k.amy.userUuid),
    see: (k) => [amyAtBen(k)?.userProperties, k.ben.commands.includes(23)],
    is: [{}, true],
  },

  sendRoomChatMessage: {
    ...byMember,
    send: (c, { roomUuid }) => c.scene.sendRoomChatMessage({ roomUuid, message: 'hi' }),
    see: heard,
    is: ['room-chat-message hi'],
  },
  sendUserChatMessage: {
    ...byMember,
    send: (c, { roomUuid, ben }) => c.scene.sendUserChatMessage({ roomUuid, remoteUser: ben, message: 'hi' }),
    see: heard,
    is: ['user-chat-message hi'],
  },
  sendChannelMessage: {
    ...byMember,
    send: (c, { roomUuid }) => c.scene.sendChannelMessage({ roomUuid, msg: { page: 2 } }),
    see: heard,
    is: ['room-message {"page":2}'],
  },
  sendPeerMessage: {
    ...byMember,
    send: (c, { roomUuid, ben }) => c.scene.sendPeerMessage({ roomUuid, userId: ben.userUuid, msg: 'hi' }),
    see: heard,
    is: ['user-message hi'],
  },
  allowStudentChatByRole: {
    ...byTeacher,
    send: (c, { roomUuid }) =>
      c.scene.allowStudentChatByRole({ roomUuid, enable: true, roles: ['audience'] }),
    see: mayChat,
    is: false,
  },
  allowRemoteStudentChat: {
    ...byTeacher,
    send: (c, k) => c.scene.allowRemoteStudentChat({ ...ofAmy(k), muteChat: true }),
    see: (k) => [amyAtBen(k)?.isChatAllowed, k.ben.commands.includes(21)],
    is: [1, true],
  },

  getUserList: {
    ...byMember,
    send: (c, k) => c.scene.getUserList(k.roomUuid, { count: 2 }),
    see: (_k, page) => [page?.list.map(nameOf), page?.total],
    is: [['tom', 'amy'], 3],
  },
  getStreamList: {
    ...byMember,
    first: bothAreSeen,
    send: (c, k) => c.scene.getStreamList(k.roomUuid, { count: 1 }),
    see: (_k, page) => [page && nameOf(page.list[0].userInfo), page?.total],
    is: ['tom', 2],
  },
  fetchUsersStreams: {
    ...byMember,
    first: tomIsSeen,
    send: (c) => c.scene.fetchUsersStreams('', 1),
    see: (_k, page) => page?.list[0].streams,
    is: [expect.objectContaining({ videoState: 1, audioState: 0 })],
  },
  syncUserList: {
    by: 'tom',
    not: 'eve',
    first: amyHasLeft,
    send: (c, k) => c.scene.syncUserList(k.roomUuid),
    see: (_k, list = []) => usersIn(list),
    is: ['tom 1', 'amy 0', 'ben 1'],
  },
  syncStreamList: {
    by: 'tom',
    not: 'eve',
    first: amyHasLeft,
    send: (c, k) => c.scene.syncStreamList(k.roomUuid),
    see: (_k, list = []) => streamsIn(list),
    is: ['tom 1', 'amy 0'],
  },
  fetchAllOfflineUsersStream: {
    by: 'tom',
    not: 'eve',
    first: amyHasLeft,
    send: (c) => c.scene.fetchAllOfflineUsersStream(),
    see: (_k, all) => [all?.users.map(nameOf), all?.streams.length],
    is: [['tom', 'amy', 'ben'], 2],
  },
  fetchAllOnlineUserStream: {
    by: 'tom',
    not: 'eve',
    first: amyHasLeft,
    send: (c) => c.scene.fetchAllOnlineUserStream(),
    see: (_k, all) => all && [usersIn(all.users), streamsIn(all.streams)],
    is: [['tom 1', 'ben 1'], ['tom 1']],
  },
  syncSnapShot: {
    ...byMember,
    first: hasQuiz,
    send: (c, k) => c.scene.syncSnapShot(k.roomUuid),
    see: (_k, snapshot) => snapshot?.roomProperties.quiz,
    is: { question: 'why' },
  },
  syncSequence: {
    ...byMember,
    first: tomIsSeen,
    send: (c, k) => c.scene.syncSequence(k.roomUuid, 1),
    see: (_k, page) => page?.list.at(-1).cmd,
    is: 40,
  },
  subRoomData: {
    ...byMember,
    async send({ scene }, { roomUuid }) {
      for (const step of [1, 2])
        await scene.subRoomData({ step, roomUuid, requestId: 'r', nextId: '', nextTs: 0 });
    },
    see({ amy: { envelopes }, roomUuid }) {
      const [room, users] = envelopes;
      if (!room || !users) return undefined;
      const { list, isFinished } = MessageSerializer.getUserStream(users.data);
      return [
        room.cmd,
        MessageSerializer.getRoomInfo(room.data).roomInfo?.roomUuid === roomUuid,
        users.cmd,
        list.map(nameOf),
        isFinished,
      ];
    },
    is: [2, true, 3, ['tom', 'amy', 'ben'], 1],
  },
};
