import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { useBoardContext, useGlobalContext } from '../../../stores';
import { DownloadList, FileList } from '../../../ui-kit';
import { logFailure } from '../../log-failure';
import { useOpening } from './useDiskAction';

export const PublicResourceList = observer(function PublicResourceList() {
  return <FileList files={useBoardContext().publicResources} onOpen={useOpening()} />;
});

interface PersonalResourceListProps {
  /** Those to begin with: the list goes while another tab is shown. */
  checkedIds: string[];
  handleUpdateCheckedItems: (ids: string[]) => void;
}

export const PersonalResourceList = observer(function PersonalResourceList({
  checkedIds,
  handleUpdateCheckedItems,
}: PersonalResourceListProps) {
  const { personalResources } = useBoardContext();
  const { updateChecked } = useGlobalContext();
  const [ids, setIds] = useState(checkedIds);
  // A file that was deleted, by whomever, is not checked when it is uploaded again.
  const listed = ids.filter((id) => personalResources.some((resource) => resource.id === id));
  if (listed.length < ids.length) setIds(listed);
  useEffect(() => {
    handleUpdateCheckedItems(ids);
    updateChecked(ids.length > 0);
    return () => updateChecked(false);
  }, [ids, handleUpdateCheckedItems, updateChecked]);
  return <FileList files={personalResources} onOpen={useOpening()} selection={{ ids, onChange: setIds }} />;
});

export const DownloadResourceList = observer(function DownloadResourceList() {
  const { downloadList, startDownload, deleteSingle } = useBoardContext();
  return (
    <DownloadList
      files={downloadList}
      onOpen={useOpening()}
      onDownload={(taskUuid) => logFailure(startDownload(taskUuid))}
      onDelete={(taskUuid) => logFailure(deleteSingle(taskUuid))}
    />
  );
});
