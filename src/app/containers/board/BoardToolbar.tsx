import { observer } from 'mobx-react-lite';
import { useBoardContext, useGlobalContext } from '../../../stores';
import { type Tool, Toolbar } from '../../../ui-kit';
import { CloudDiskDialog } from '../../dialogs/cloud/CloudDiskDialog';
import { RosterDialog } from '../../dialogs/RosterDialog';
import { StudentRosterDialog } from '../../dialogs/StudentRosterDialog';

export const BoardToolbar = observer(function BoardToolbar() {
  const { tools, currentSelector, activeMap, setTool } = useBoardContext();
  const { addDialog } = useGlobalContext();
  const choose = (tool: string) => {
    console.log('handleToolClick tool click', tool);
    setTool(tool);
    if (tool === 'cloud') addDialog(CloudDiskDialog);
    if (tool === 'register') addDialog(RosterDialog);
    if (tool === 'student_list') addDialog(StudentRosterDialog);
  };
  return (
    // They are those of the table that was installed.
    <Toolbar tools={tools as Tool[]} active={currentSelector} activeMap={activeMap} onClick={choose} />
  );
});
