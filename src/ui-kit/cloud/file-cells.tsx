import type { MouseEvent } from 'react';
import { Placeholder } from '../base/Placeholder';
import { Col } from '../base/table';
import { useAnswer } from '../hooks/useAnswer';
import { transI18n } from '../i18n/translator';
import { IconBox } from '../icon/IconBox';

export interface FileRow {
  id: string;
  name: string;
  /** With its unit. */
  size: string;
  /** As `IconBox` takes it. */
  type: string;
}

export function NameCell({ file, onOpen }: { file: FileRow; onOpen: (id: string) => unknown }) {
  // Files are opened by a double click elsewhere; here that would put a film on the board twice.
  const open = useAnswer(({ detail }: MouseEvent) => (detail <= 1 ? onOpen(file.id) : undefined));
  return (
    <Col>
      <button type="button" className="cloud-name" title={file.name} {...open}>
        <IconBox iconType={file.type} />
        <span>{file.name}</span>
      </button>
    </Col>
  );
}

/** `column` is the end of the key of its text, and of its class. */
export const HeadCell = ({ column }: { column: string }) => (
  <Col role="columnheader" className={`cloud-${column}`}>
    {transI18n(`cloud.${column}`)}
  </Col>
);

export const NoFiles = () => (
  <Placeholder placeholderType="noFile" placeholderDesc={transI18n('cloud.no_files')} />
);
