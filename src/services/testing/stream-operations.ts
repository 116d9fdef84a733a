import {
  amyIsDark,
  bothAreSeen,
  byTeacher,
  CAMERA,
  onPodium,
  streams,
  tomIsSeen,
  type Operation,
} from './cast';

const switched = (
  name:
    | 'remoteStartStudentCamera'
    | 'remoteStopStudentCamera'
    | 'remoteStartStudentMicrophone'
    | 'remoteStopStudentMicrophone'
    | 'remoteCloseStudentStream'
    | 'inviteUserPublishStream',
  first: Operation['first'],
  is: string[],
) => ({
  [name]: {
    by: 'tom',
    not: 'ben',
    first,
    send: (c, k) => c.scene[name](k.amy.address),
    see: streams,
    is,
  } satisfies Operation,
});

export const STREAMS: Record<string, Operation> = {
  upsertBizStream: {
    ...byTeacher,
    send: (c, k) => c.scene.upsertBizStream({ ...k.tom.address, ...CAMERA }),
    see: streams,
    is: ['tom camera video'],
  },
  createBizStream: {
    ...byTeacher,
    send: (c) => c.scene.createBizStream({ ...c.address, ...CAMERA }),
    see: streams,
    is: ['tom camera video'],
  },
  updateBizStream: {
    ...byTeacher,
    first: tomIsSeen,
    send: (c, k) => c.scene.updateBizStream({ ...k.tom.address, audioState: 1, generateToken: false }),
    see: streams,
    is: ['tom camera video audio'],
  },
  deleteBizStream: {
    ...byTeacher,
    first: tomIsSeen,
    send: (c, k) => c.scene.deleteBizStream(k.tom.address),
    see: streams,
    is: [],
  },
  stopShareScreen: {
    ...byTeacher,
    first: ({ tom }) =>
      tom.scene.upsertBizStream({ ...tom.address, ...CAMERA, streamUuid: '0', videoSourceType: 2 }),
    send: (c, k, { streamUuid }) => c.scene.stopShareScreen(k.roomUuid, streamUuid, k.tom.userUuid),
    see: streams,
    is: [],
  },
  ...switched('inviteUserPublishStream', amyIsDark, ['amy camera video audio']),
  ...switched('remoteStartStudentCamera', amyIsDark, ['amy camera video']),
  ...switched('remoteStartStudentMicrophone', amyIsDark, ['amy camera audio']),
  ...switched('remoteStopStudentCamera', onPodium, ['amy camera audio']),
  ...switched('remoteStopStudentMicrophone', onPodium, ['amy camera video']),
  ...switched('remoteCloseStudentStream', onPodium, []),

  // Amy may change the first stream of these batches, and still nothing happens.
  batchUpsertStream: {
    ...byTeacher,
    first: bothAreSeen,
    send: (c, { roomUuid, amy, tom }) =>
      c.scene.batchUpsertStream({
        roomUuid,
        streams: [amy, tom].map(({ address }) => ({ ...address, videoState: 0 })),
      }),
    see: streams,
    is: ['tom camera', 'amy camera audio'],
  },
  batchDeleteStream: {
    ...byTeacher,
    first: bothAreSeen,
    send: (c, { roomUuid, amy, tom }) =>
      c.scene.batchDeleteStream({ roomUuid, streams: [amy.address, tom.address] }),
    see: streams,
    is: [],
  },
  batchUpdateStreamAttributes: {
    ...byTeacher,
    first: tomIsSeen,
    send: (c, k, { streamUuid }) =>
      c.scene.batchUpdateStreamAttributes([{ streamUuid, videoState: 0 }], { cmd: 9 }),
    see: streams,
    is: ['tom camera'],
  },
  batchRemoveStreamAttributes: {
    ...byTeacher,
    first: tomIsSeen,
    send: (c, k, { streamUuid }) => c.scene.batchRemoveStreamAttributes([{ streamUuid }]),
    see: streams,
    is: [],
  },
  createStream: {
    ...byTeacher,
    send: (c, k) => c.scene.createStream(k.roomUuid, { streamUuid: '0', ...CAMERA }),
    see: streams,
    is: ['tom camera video'],
  },
  updatePublishStream: {
    ...byTeacher,
    first: tomIsSeen,
    send: (c, k, { streamUuid }) => c.scene.updatePublishStream(k.roomUuid, streamUuid, { videoState: 0 }),
    see: streams,
    is: ['tom camera'],
  },
  removePublishStream: {
    ...byTeacher,
    first: tomIsSeen,
    send: (c, k, { streamUuid }) => c.scene.removePublishStream(k.roomUuid, streamUuid),
    see: streams,
    is: [],
  },
};
