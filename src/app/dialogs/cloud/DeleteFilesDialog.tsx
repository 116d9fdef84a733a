import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { type DialogIdentity, useBoardContext } from '../../../stores';
import { transI18n } from '../../../ui-kit';
import { Question } from '../Question';
import { useDiskAction } from './useDiskAction';

interface DeleteFilesDialogProps extends DialogIdentity {
  ids: string[];
}

export const DeleteFilesDialog = observer(function DeleteFilesDialog({ id, ids }: DeleteFilesDialogProps) {
  const { personalResources, openTabsOf, cancelUpload, removeMaterialList } = useBoardContext();
  const run = useDiskAction();
  const remove = async () => {
    await cancelUpload();
    await removeMaterialList(ids);
  };
  // As they were asked for: somebody else may delete them meanwhile.
  const [files] = useState(() => personalResources.filter((resource) => ids.includes(resource.id)));
  const open = openTabsOf(ids);
  const namesOf = (items: { name: string }[]) => items.map(({ name }) => name).join(', ');
  return (
    <Question id={id} title={transI18n('cloud.delete')} onOk={() => run('cloud.delete_failed', remove())}>
      <p>{transI18n('cloud.sure_delete', { names: namesOf(files) })}</p>
      {open.length > 0 && (
        <p>{transI18n('cloud.sure_delete_open', { names: namesOf(open.map(({ file }) => file)) })}</p>
      )}
      {files.some(({ taskUuid }) => !taskUuid) && <p>{transI18n('cloud.sure_delete_placed')}</p>}
    </Question>
  );
});
