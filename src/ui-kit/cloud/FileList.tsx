/*
 * Lists files with size and time of change, and with check boxes if the caller passes a selection.
 * The caller owns the selected ids: a click works out the new list from the current props and
 * hands it to `selection.onChange`.
 */
import dayjs from 'dayjs';
import { CheckBox, type CheckBoxProps } from '../base/CheckBox';
import { Col, Row, Table, TableHeader } from '../base/table';
import { transI18n } from '../i18n/translator';
import { type FileRow, HeadCell, NameCell, NoFiles } from './file-cells';

export interface FileListProps {
  files: readonly (FileRow & { updateTime: number })[];
  onOpen: (id: string) => unknown;
  /** With it, the rows have check boxes. */
  selection?: { ids: readonly string[]; onChange: (ids: string[]) => void };
}

/**
 * A time of 0 stands for none and gives an empty text instead of a date in 1970.
 */
const timeText = (time: number): string => (time ? dayjs(time).format('YYYY-MM-DD HH:mm:ss') : '');

const CheckCell = (props: CheckBoxProps) => (
  <Col className="cloud-check">
    <label>
      <CheckBox {...props} />
    </label>
  </Col>
);

export function FileList({ files, onOpen, selection }: FileListProps) {
  const all = files.map(({ id }) => id);
  // Ids that aren't among the files drop out here, so the next change no longer reports them. With
  // files a, b and selected b, x this is b.
  const checked = all.filter((id) => selection?.ids.includes(id));
  // An empty list doesn't count as checked, though the two lengths are equal.
  const isAllChecked = all.length > 0 && checked.length === all.length;
  // A newly checked id goes to the end: with c checked, checking a gives c, a. Without a selection
  // nothing happens.
  const check = (id: string, isChecked: boolean) =>
    selection?.onChange(isChecked ? [...checked, id] : checked.filter((other) => other !== id));
  return (
    <>
      <Table className="cloud-table">
        <TableHeader>
          {selection && (
            <CheckCell
              aria-label={transI18n('cloud.check_all')}
              checked={isAllChecked}
              indeterminate={checked.length > 0 && !isAllChecked}
              onChange={() => selection.onChange(isAllChecked ? [] : all)}
            />
          )}
          <HeadCell column="fileName" />
          <HeadCell column="size" />
          <HeadCell column="updated_at" />
        </TableHeader>
        {files.map((file) => (
          <Row key={file.id} border={1} height={10}>
            {selection && (
              <CheckCell
                aria-label={file.name}
                checked={checked.includes(file.id)}
                onChange={({ target }) => check(file.id, target.checked)}
              />
            )}
            <NameCell file={file} onOpen={onOpen} />
            <Col className="cloud-size">{file.size}</Col>
            <Col className="cloud-updated_at">{timeText(file.updateTime)}</Col>
          </Row>
        ))}
      </Table>
      {files.length === 0 && <NoFiles />}
    </>
  );
}
