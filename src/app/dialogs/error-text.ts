import {
  type Failure,
  ErrorTextMapper,
  NO_ANSWER,
  ROOM_LOST,
  TOKEN_EXPIRED,
} from '../../services/error-texts';
import { transI18n } from '../../ui-kit';

/** What no service's code stands for. */
const OWN_TEXTS = new Map<string | undefined, { title: string; text: string }>([
  [ROOM_LOST, { title: 'error.interrupted', text: 'error.room_lost' }],
  [NO_ANSWER, { title: 'course.join_failed', text: 'error.no_answer' }],
  [TOKEN_EXPIRED, { title: 'error.access_ended', text: 'error.token_expired' }],
]);

export const getErrorTitle = (error: Failure): string =>
  transI18n(OWN_TEXTS.get(error.errCode)?.title ?? ErrorTextMapper.getErrorTitle(error));

export const getErrorText = ({ errCode, message }: Failure): string =>
  transI18n(OWN_TEXTS.get(errCode)?.text ?? ErrorTextMapper.getReadableText(errCode), { errCode, message });
