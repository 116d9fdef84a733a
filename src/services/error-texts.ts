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

export type ErrorText =
  | { result: KnownKey; reason: '' }
  | { result: 'error.unknown'; reason: { errCode?: string; message: string } };

/** Finds the key of the text that explains a failure. */
export const ErrorTextMapper = {
  getReadableText: (code?: string | number): KnownKey | 'error.unknown' =>
    keys.get(String(code)) ?? 'error.unknown',

  getErrorText({ errCode, message }: Failure): ErrorText {
    const result = ErrorTextMapper.getReadableText(errCode);
    return result === 'error.unknown' ? { result, reason: { errCode, message } } : { result, reason: '' };
  },

  getErrorTitle: ({ errCode }: Pick<Failure, 'errCode'>): 'error.banned' | 'course.join_failed' =>
    errCode === String(ReplyCode.banned) ? 'error.banned' : 'course.join_failed',
};
