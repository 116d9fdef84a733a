import { useEffect, useState } from 'react';
import { type ChosenFile, mapFileType, useBoardContext, useGlobalContext } from '../../../stores';
import { formatFileSize, Toast, transI18n, type UploadItem, UploadWindow, useMounted } from '../../../ui-kit';
import { failureText, mayPass } from './failure-text';

/** Ms for which the success stands over the list. */
const SUCCESS_MS = 1000;

const itemOf = ({ file, ext, resourceName, progress, isConverting }: ChosenFile): UploadItem => ({
  iconType: `format-${mapFileType(ext)}`,
  fileName: resourceName,
  fileSize: formatFileSize(file.size),
  uploadComplete: isConverting,
  currentProgress: progress,
});

/** Sends a file, and gives what the disk shows of it. Whoever has closed the disk meanwhile hears by a toast. */
export function useUploading() {
  const { upload } = useBoardContext();
  const { addToast } = useGlobalContext();
  const isOpen = useMounted();
  const [hasSucceeded, setSucceeded] = useState(false);
  useEffect(() => {
    const timer = hasSucceeded ? setTimeout(() => setSucceeded(false), SUCCESS_MS) : undefined;
    return () => clearTimeout(timer);
  }, [hasSucceeded]);

  const tell = (outcome: Awaited<ReturnType<typeof upload.send>>) => {
    const failure = upload.chosen?.failure;
    if (isOpen.current) setSucceeded(outcome === 'listed');
    else if (outcome === 'listed') addToast(transI18n('cloud.upload_success'), 'success');
    else if (failure)
      addToast(transI18n('cloud.upload_failed_for', { reason: failureText(failure) }), 'error');
  };
  const send = (file: File) => void upload.send(file).then(tell);

  const { chosen } = upload;
  const notice = chosen ? (
    <UploadWindow
      item={itemOf(chosen)}
      failure={chosen.failure && failureText(chosen.failure)}
      onCancel={() => upload.cancel()}
      onRetry={chosen.failure && mayPass(chosen.failure) ? () => send(chosen.file) : undefined}
    />
  ) : (
    hasSucceeded && <Toast>{transI18n('cloud.upload_success')}</Toast>
  );
  return { send, notice, isSending: chosen !== undefined && !chosen.failure };
}
