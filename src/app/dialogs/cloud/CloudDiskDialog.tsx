import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { type DialogIdentity, useBoardContext, useGlobalContext } from '../../../stores';
import { CloudDisk, FileActions } from '../../../ui-kit';
import { logFailure } from '../../log-failure';
import { usePanelClose } from '../usePanelClose';
import { DeleteFilesDialog } from './DeleteFilesDialog';
import { DownloadResourceList, PersonalResourceList, PublicResourceList } from './lists';
import { useUploading } from './useUploading';

const PUBLIC_TAB = '1';

/** The teacher's files: those of the launch options, the uploaded ones, and those kept in this browser. */
export const CloudDiskDialog = observer(function CloudDiskDialog({ id }: DialogIdentity) {
  const { personalResources, refreshCloudResources } = useBoardContext();
  const { checked, addDialog } = useGlobalContext();
  const { send, notice, isSending } = useUploading();
  const [tab, setTab] = useState(PUBLIC_TAB);
  const [checkedIds, setCheckedIds] = useState<string[]>([]);
  useEffect(() => {
    if (tab !== PUBLIC_TAB) logFailure(refreshCloudResources());
  }, [tab, personalResources.length, refreshCloudResources]);
  return (
    <CloudDisk
      activeKey={tab}
      onChange={setTab}
      onClose={usePanelClose(id)}
      publicPane={<PublicResourceList />}
      personalPane={
        <>
          <FileActions
            canUpload={!isSending}
            canDelete={checked}
            onFile={send}
            onDelete={() => addDialog(DeleteFilesDialog, { ids: checkedIds })}
          />
          <PersonalResourceList checkedIds={checkedIds} handleUpdateCheckedItems={setCheckedIds} />
        </>
      }
      downloadPane={<DownloadResourceList />}
    >
      {notice}
    </CloudDisk>
  );
});
