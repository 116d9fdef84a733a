import { type ComponentProps, useId } from 'react';
import { Col, Row, Table, TableHeader } from '../base/table';
import { useAnswer } from '../hooks/useAnswer';
import { useMeantUser } from '../hooks/useMeantUser';
import { transI18n } from '../i18n/translator';
import { isOperable } from './is-operable';
import type { RosterColumn, RosterProps, RosterRow } from './roster-props';
import { sortRosterRows } from './sort-roster-rows';
import { usePinyin } from './pinyin';

type RosterTableProps = Pick<RosterProps, 'role' | 'localUserUuid' | 'onClick'> & {
  rows: RosterRow[];
  columns: RosterColumn[];
  userType?: string;
};

/** The last click counts, however long a device takes. */
const DEVICES: RosterColumn['action'][] = ['camera', 'mic'];

type CellProps = Omit<RosterTableProps, 'rows' | 'columns'> & {
  row: RosterRow;
  column: RosterColumn;
  /** Of the element with the user's name. */
  nameId: string;
};

const CellButton = ({ onClick, ...rest }: ComponentProps<'button'>) => (
  <button type="button" {...rest} {...useAnswer(onClick)} className="icon-btn" />
);

function Cell({ row, column, nameId, userType, onClick, ...viewer }: CellProps) {
  const { key, name, action, render } = column;
  const operable = isOperable(viewer, row, key);
  const value = key === 'kickOut' ? undefined : row[key];
  const content = render ? (
    render(value, row, operable, userType)
  ) : (
    <span title={String(value)}>{value}</span>
  );
  if (!action) return content;
  const answer = () => onClick?.(action, row.uid);
  return (
    <CellButton
      title={transI18n(name)}
      aria-label={transI18n(name)}
      // All rows have the same buttons.
      aria-describedby={nameId}
      aria-pressed={key === 'kickOut' ? undefined : Boolean(value)}
      disabled={!operable}
      onClick={DEVICES.includes(action) ? () => void answer() : answer}
    >
      {content}
    </CellButton>
  );
}

export function RosterTable({ rows, columns, role = '', ...rest }: RosterTableProps) {
  const id = useId();
  const holdBack = useMeantUser();
  usePinyin(rows.map(({ name }) => name));
  const visible = columns.filter(
    ({ visibleRoles = [] }) => !visibleRoles.length || visibleRoles.includes(role),
  );
  const align = (index: number) => (index ? 'center' : 'start');
  return (
    <Table className="roster-table">
      <TableHeader>
        {visible.map(({ key, name }, index) => (
          <Col key={key} role="columnheader" align={align(index)} title={transI18n(name)}>
            {transI18n(name)}
          </Col>
        ))}
      </TableHeader>
      {sortRosterRows(rows).map((row, index) => {
        const nameId = `${id}${index}`;
        return (
          <Row key={row.uid} border={1} onClickCapture={(event) => holdBack(event, row.uid)}>
            {visible.map((column, place) => (
              <Col key={column.key} id={column.key === 'name' ? nameId : undefined} align={align(place)}>
                <Cell {...{ row, column, nameId, role }} {...rest} />
              </Col>
            ))}
          </Row>
        );
      })}
    </Table>
  );
}
