import { type Failure, ErrorTextMapper } from '../../services/error-texts';
import { transI18n } from '../../ui-kit';

export const getErrorTitle = (error: Failure): string => transI18n(ErrorTextMapper.getErrorTitle(error));

export const getErrorText = ({ errCode, message }: Failure): string =>
  transI18n(ErrorTextMapper.getReadableText(errCode), { errCode, message });
