import { type ReactNode, useState } from 'react';
import { CloudDisk, DownloadList, FileActions, FileList, formatFileSize, UploadWindow } from '../..';
import { Item } from '../Item';

const FILES = (
  [
    ['ppt', 'Fractions in everyday life', 24_600_000],
    ['pdf', 'Homework sheet 7', 1_540_000],
    ['word', 'Reading list for the summer holidays, with notes for parents', 84_000],
    ['audio', 'Times table song', 4_200_000],
    ['video', 'Cutting a cake into eighths', 96_100_000],
    ['image', 'Number line', 312_000],
  ] as const
).map(([type, name, bytes], index) => ({
  id: name,
  taskUuid: name,
  type,
  name,
  size: formatFileSize(bytes),
  updateTime: Date.UTC(2021, 6, 9 - index, 9, 14, 20),
}));

const DOWNLOADS = [{ progress: 100 }, { progress: 42, download: true }, { progress: 0, hasFailed: true }].map(
  (state, index) => ({ ...FILES[index]!, ...state }),
);

const UPLOAD = {
  iconType: 'format-ppt',
  fileName: 'Fractions in everyday life',
  fileSize: '24.6 MB',
  uploadComplete: false,
  currentProgress: 42,
} as const;

const { log } = console;

function Disk({ tab, children }: { tab: string; children?: ReactNode }) {
  const [activeKey, setActiveKey] = useState(tab);
  const [ids, setIds] = useState<string[]>([FILES[0]!.id, FILES[1]!.id]);
  return (
    <CloudDisk
      activeKey={activeKey}
      onChange={setActiveKey}
      onClose={log}
      publicPane={<FileList files={[]} onOpen={log} />}
      personalPane={
        <>
          <FileActions canUpload={!children} canDelete={ids.length > 0} onFile={log} onDelete={log} />
          <FileList files={FILES} onOpen={log} selection={{ ids, onChange: setIds }} />
        </>
      }
      downloadPane={<DownloadList files={DOWNLOADS} onOpen={log} onDownload={log} onDelete={log} />}
    >
      {children}
    </CloudDisk>
  );
}

export default function Cloud() {
  return (
    <section className="gallery">
      <Item title="The cloud disk: own files">
        <Disk tab="2" />
      </Item>
      <Item title="No files">
        <Disk tab="1" />
      </Item>
      <Item title="Downloads: done, under way, failed">
        <Disk tab="3" />
      </Item>
      <Item title="An upload, and its failure">
        <UploadWindow item={UPLOAD} onCancel={log} onRetry={log} />
        <br />
        <UploadWindow item={UPLOAD} failure="The file is empty." onCancel={log} onRetry={log} />
      </Item>
    </section>
  );
}
