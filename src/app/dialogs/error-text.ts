import { type Failure, ErrorTextMapper, ROOM_LOST } from '../../services/error-texts';
import { transI18n } from '../../ui-kit';

export const getErrorTitle = (error: Failure): string =>
  transI18n(error.errCode === ROOM_LOST ? 'error.interrupted' : ErrorTextMapper.getErrorTitle(error));

export const getErrorText = ({ errCode, message }: Failure): string =>
  errCode === ROOM_LOST
    ? transI18n('error.room_lost')
    : transI18n(ErrorTextMapper.getReadableText(errCode), { errCode, message });
