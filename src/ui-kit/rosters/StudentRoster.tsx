import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import { SearchInput } from '../inputs/SearchInput';
import { STUDENT_COLUMNS } from './columns';
import type { RosterProps } from './roster-props';
import { RosterPanel } from './RosterPanel';

export interface StudentRosterProps extends RosterProps {
  /** A teacher gets the search field. */
  userType?: 'teacher' | 'student';
  /** The search text changed: the owner filters. */
  onChange?: (text: string) => unknown;
}

/** The students of the big class. */
export function StudentRoster({
  columns = STUDENT_COLUMNS,
  userType,
  onChange,
  className,
  ...rest
}: StudentRosterProps) {
  const search = (
    <SearchInput
      prefix={<Icon type="search" size={18} />}
      inputPrefixWidth={32}
      placeholder={transI18n('scaffold.search')}
      aria-label={transI18n('scaffold.search')}
      onSearch={(text) => onChange?.(text)}
    />
  );
  return (
    <RosterPanel
      {...rest}
      {...{ columns, userType }}
      className={classNames('student-roster', className)}
      undraggable=".roster-header"
      headerEnd={userType === 'teacher' && search}
    />
  );
}
