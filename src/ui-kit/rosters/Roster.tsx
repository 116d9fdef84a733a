import { ROSTER_COLUMNS } from './columns';
import type { RosterProps } from './roster-props';
import { RosterPanel } from './RosterPanel';

/** The participants of the small class, with what a host can do for each. */
export function Roster({ columns = ROSTER_COLUMNS, ...rest }: RosterProps) {
  return <RosterPanel {...rest} columns={columns} />;
}
