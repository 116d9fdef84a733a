/*
 * Offers the buttons to upload and delete files; the upload button clicks a hidden file input,
 * whose choice goes to `onFile`.
 */
import { type ChangeEvent, useRef } from 'react';
import { Button } from '../base/Button';
import { transI18n } from '../i18n/translator';

/**
 * Narrows what the browser's chooser offers; `take` hands a file on without looking at its type.
 */
const ACCEPTED = '.bmp,.jpg,.png,.gif,.pdf,.jpeg,.pptx,.ppt,.doc,.docx,.mp3,.mp4';

export interface FileActionsProps {
  canUpload: boolean;
  canDelete: boolean;
  onFile: (file: File) => void;
  onDelete: () => void;
}

/** The buttons above the user's own files. */
export function FileActions({ canUpload, canDelete, onFile, onDelete }: FileActionsProps) {
  const chooser = useRef<HTMLInputElement>(null);
  const take = ({ target }: ChangeEvent<HTMLInputElement>) => {
    // Read before the value is cleared, which empties the list. Without a chosen file nothing is
    // reported.
    const file = target.files?.[0];
    // Or the same file couldn't be chosen again.
    target.value = '';
    if (file) onFile(file);
  };
  return (
    <div className="cloud-actions">
      <input ref={chooser} type="file" accept={ACCEPTED} hidden onChange={take} />
      <Button disabled={!canUpload} onClick={() => chooser.current?.click()}>
        {transI18n('cloud.upload')}
      </Button>
      <Button type="ghost" disabled={!canDelete} onClick={onDelete}>
        {transI18n('cloud.delete')}
      </Button>
    </div>
  );
}
