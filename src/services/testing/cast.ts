import type { RoomProperties } from '../../wire/room';
import type { RestClient } from './rest-client';

/** Tom teaches, Amy and Ben learn. Eve has a token, but isn't in the room; Mal's token is made up. */
export type Name = 'tom' | 'amy' | 'ben' | 'eve' | 'mal';
export type Cast = Record<Name, RestClient> & { roomUuid: string };

/* eslint-disable typescript/no-explicit-any -- every operation has a result of its own */
export interface Operation {
  by: Name;
  /** Who is refused; null for what is no secret. */
  not: Name | null;
  /** What must be so before. */
  first?(cast: Cast): Promise<any>;
  send(client: RestClient, cast: Cast, given: any): Promise<unknown>;
  /** What somebody else has noticed of it; for a question, its answer. */
  see(cast: Cast, result: any): unknown;
  is: unknown;
}
/* eslint-enable typescript/no-explicit-any */

export const byTeacher = { by: 'tom', not: 'amy' } as const;
export const byMember = { by: 'amy', not: 'eve' } as const;
export const byAmyAlone = { by: 'amy', not: 'ben' } as const;
export const byAnybody = { by: 'eve', not: 'mal' } as const;

/** Uuids are a name and the number of the case. */
export const nameOf = ({ userUuid }: { userUuid: string }): string => userUuid.slice(0, 3);

export const result = (_cast: Cast, answer: unknown) => answer;
export const people = ({ ben }: Cast) => ben.room.getFullUserList().map(nameOf);
const status = ({ ben }: Cast) => ben.room.getClassroomInfo().roomStatus;
export const phase = (cast: Cast) => status(cast).courseState;
export const mayChat = (cast: Cast) => status(cast).isStudentChatAllowed;
export const properties = ({ ben }: Cast) => ben.properties as unknown as RoomProperties & { quiz?: unknown };
export const heard = ({ ben }: Cast) => ben.room && ben.heard;
export const amyAtBen = ({ ben, amy }: Cast) =>
  ben.room.getFullUserList().find((u) => u.userUuid === amy.userUuid);
export const recording = (cast: Cast) => properties(cast).record.state;

export function hands(cast: Cast) {
  const { progress, accepted } = properties(cast).processes.handsUp;
  return { up: progress.map(nameOf), podium: accepted.map(nameOf) };
}

/** The others' streams as Ben sees them, like "amy camera video audio". */
export const streams = ({ ben }: Cast) =>
  ben.room
    .getFullStreamList()
    .filter(({ userInfo }) => userInfo.userUuid !== ben.userUuid)
    .map(({ userInfo, videoSourceType, hasVideo, hasAudio }) =>
      [
        nameOf(userInfo),
        videoSourceType === 2 ? 'screen' : 'camera',
        hasVideo && 'video',
        hasAudio && 'audio',
      ]
        .filter(Boolean)
        .join(' '),
    );

export const NO_HANDS = { up: [], podium: [] };
export const CAMERA = {
  streamName: '',
  videoSourceType: 1,
  audioSourceType: 1,
  videoState: true,
  audioState: 0,
} as const;

export const toAmy = ({ roomUuid, amy }: Cast) => ({ roomUuid, toUserUuid: amy.userUuid });
export const ofAmy = ({ roomUuid, amy }: Cast) => ({ roomUuid, userUuid: amy.userUuid });
export const handIsUp = (k: Cast) =>
  k.amy.edu.startHandsUp({ roomUuid: k.roomUuid, toUserUuid: k.tom.userUuid });
export const onPodium = (k: Cast) => k.tom.edu.acceptHandsUp(toAmy(k));
export const tomIsSeen = ({ tom }: Cast) => tom.scene.upsertBizStream({ ...tom.address, ...CAMERA });
export const bothAreSeen = async (k: Cast) => [await tomIsSeen(k), await onPodium(k)];
export const hasCamera = (k: Cast) => k.amy.edu.reportCameraState({ ...ofAmy(k), state: 1 });
export const isRecorded = (k: Cast) => k.tom.records.startRecording(k.roomUuid);
export const hasQuiz = ({ tom, roomUuid }: Cast) =>
  tom.scene.updateRoomProperties({ roomUuid, key: 'quiz', value: { question: 'why' } });
export const amyIsDark = async (k: Cast) => [
  await onPodium(k),
  await k.tom.scene.updateBizStream({ ...k.amy.address, videoState: 0, audioState: 0, generateToken: false }),
];
export const amyHasLeft = async (k: Cast) => [await bothAreSeen(k), await k.amy.scene.exitRoom(k.roomUuid)];
export const eveEnters = ({ eve: { userUuid }, roomUuid }: Cast) => ({
  roomUuid,
  userUuid,
  userName: 'eve',
  streamUuid: '0',
});
