/*
 * Shows converted files in a table with their size, their progress and two buttons to fetch or
 * delete the local copy. The state of a row comes wholly from the caller, who gets the wanted
 * action back through callbacks.
 */
import { Button } from '../base/Button';
import { Progress } from '../base/Progress';
import { Col, Row, Table, TableHeader } from '../base/table';
import { transI18n } from '../i18n/translator';
import { type FileRow, HeadCell, NameCell, NoFiles } from './file-cells';

interface DownloadRow extends FileRow {
  /**
   * Downloading and deleting go by this one, while opening and the row's key go by `id`.
   */
  taskUuid: string;
  /** Per cent. */
  progress: number;
  /** It is under way. */
  download?: boolean;
  hasFailed?: boolean;
}

export interface DownloadListProps {
  files: readonly DownloadRow[];
  onOpen: (id: string) => unknown;
  onDownload: (taskUuid: string) => void;
  onDelete: (taskUuid: string) => void;
}

function ProgressCell({ progress, hasFailed }: DownloadRow) {
  // A failure hides the progress, whatever its number; the download button doesn't look at it and
  // stays usable below 100.
  if (hasFailed)
    return <Col className="cloud-progress cloud-failed">{transI18n('cloud.download_failed')}</Col>;
  return (
    <Col className="cloud-progress">
      <Progress width={60} type="download" progress={progress} />
      {progress}%
    </Col>
  );
}

/** Converted files, and how much of each is kept in this browser. */
export function DownloadList({ files, onOpen, onDownload, onDelete }: DownloadListProps) {
  // At 40 with `download` set, the first button reads as downloading and its click does nothing;
  // without it, the click starts the download. At exactly 100 that button is off and deleting is
  // on.
  return (
    <>
      <Table className="cloud-table">
        <TableHeader>
          <HeadCell column="fileName" />
          <HeadCell column="size" />
          <HeadCell column="progress" />
          <HeadCell column="operation" />
        </TableHeader>
        {files.map((file) => (
          <Row key={file.id} border={1} height={10}>
            <NameCell file={file} onOpen={onOpen} />
            <Col className="cloud-size">{file.size}</Col>
            <ProgressCell {...file} />
            <Col className="cloud-operation">
              <Button
                type="secondary"
                disabled={file.progress === 100}
                onClick={() => file.download || onDownload(file.taskUuid)}
              >
                {transI18n(file.download ? 'cloud.downloading' : 'cloud.download')}
              </Button>
              <Button type="ghost" disabled={file.progress !== 100} onClick={() => onDelete(file.taskUuid)}>
                {transI18n('cloud.delete')}
              </Button>
            </Col>
          </Row>
        ))}
      </Table>
      {files.length === 0 && <NoFiles />}
    </>
  );
}
