import { GenericErrorWrapper } from '../session-core';
import { SceneRefusal } from '../session-core/room/scene-transport';
import { ReplyCode } from '../wire/rest';

/** Refusals of the education service that have a text of their own. */
const errorCodeTable = {
  [ReplyCode.classEnded]: 'error.class_end',
  [ReplyCode.roomFull]: 'error.room_is_full',
  [ReplyCode.podiumFullForStudent]: 'error.apply_co_video_limit',
  [ReplyCode.podiumFullForTeacher]: 'error.send_co_video_limit',
  [ReplyCode.banned]: 'error.cannot_join',
} as const;

type KnownKey = (typeof errorCodeTable)[keyof typeof errorCodeTable];
const keys = new Map<string, KnownKey>(Object.entries(errorCodeTable));

/**
 * Further refusals of what somebody asks in the class. At its door they mean other things, and the service's own
 * words say more.
 */
const inClassTable = {
  ...errorCodeTable,
  // Nothing else that can be clicked is refused with this one.
  [ReplyCode.notOfferedHere]: 'error.recording_unavailable',
  [ReplyCode.badToken]: 'error.pass_expired',
  [ReplyCode.notAllowed]: 'error.not_allowed',
  [ReplyCode.notFound]: 'error.person_gone',
  [ReplyCode.tooManyRequests]: 'error.too_many_requests',
  [ReplyCode.failed]: 'error.service_failed',
  [ReplyCode.diskFull]: 'error.disk_full',
} as const;

type InClassKey = (typeof inClassTable)[keyof typeof inClassTable];
const inClassKeys = new Map<string, InClassKey>(Object.entries(inClassTable));

/** Nobody said anything: the line is away, or the service. */
const SILENCE = 'error.no_answer_now';

export type RefusalKey = InClassKey | typeof SILENCE;
/** The key of each text that says why something wasn't done. */
export const refusalKeys: readonly RefusalKey[] = [...inClassKeys.values(), SILENCE];

// In place of a reply code:
/** The class was under way when the service ceased to know it. */
export const ROOM_LOST = 'ROOM_LOST';
/** Nobody answered, however often we asked. */
export const NO_ANSWER = 'NO_ANSWER';
/** The service takes the user's token no longer. */
export const TOKEN_EXPIRED = 'TOKEN_EXPIRED';

export interface Failure {
  /** The service's reply code as text. */
  errCode?: string;
  message: string;
}

type Text<K> = { result: K; reason: '' } | { result: 'error.unknown'; reason: Failure };

export type ErrorText = Text<KnownKey>;

const explained = <K>(result: K | undefined, reason: Failure): Text<K> =>
  result ? { result, reason: '' } : { result: 'error.unknown', reason };

/** Finds the key of the text that explains a failure. */
export const ErrorTextMapper = {
  getReadableText: (code?: string | number): KnownKey | 'error.unknown' =>
    keys.get(String(code)) ?? 'error.unknown',

  getErrorText: ({ errCode, message }: Failure): ErrorText =>
    explained(keys.get(String(errCode)), { errCode, message }),

  getErrorTitle: ({ errCode }: Pick<Failure, 'errCode'>): 'error.banned' | 'course.join_failed' =>
    errCode === String(ReplyCode.banned) ? 'error.banned' : 'course.join_failed',
};

/** Why the service didn't do what somebody in the class has asked for. */
export function explainRefusal(cause: unknown): Text<RefusalKey> {
  const error = GenericErrorWrapper(cause);
  const errCode = error instanceof SceneRefusal ? String(error.replyCode) : error.errCode;
  // Only the service gives codes.
  return explained(errCode ? inClassKeys.get(errCode) : SILENCE, {
    errCode,
    message: error.message,
  });
}
