import { observer } from 'mobx-react-lite';
import { useBoardContext, useGlobalContext, useScreenShareContext } from '../../../stores';
import { type Tool, Toolbar, useRoomForm } from '../../../ui-kit';
import { CloudDiskDialog } from '../../dialogs/cloud/CloudDiskDialog';
import { RosterDialog } from '../../dialogs/RosterDialog';
import { StudentRosterDialog } from '../../dialogs/StudentRosterDialog';

/** The others change the board, which nobody sees while a screen is shared. */
const BESIDE_SCREEN = ['tools', 'register', 'student_list'];

export const BoardToolbar = observer(function BoardToolbar() {
  const { tools, currentSelector, activeMap, setTool } = useBoardContext();
  const { addDialog } = useGlobalContext();
  const { isBoardCovered } = useScreenShareContext();
  const isUpright = useRoomForm() === 'upright';
  // They are those of the table that was installed.
  const all = tools as Tool[];
  const offered = isBoardCovered ? all.filter(({ value }) => BESIDE_SCREEN.includes(value)) : all;
  // On a phone held upright the chat's button stands on the bar, which stays without tools too.
  if (!offered.length && !isUpright) return null;
  const choose = (tool: string) => {
    console.log('handleToolClick tool click', tool);
    setTool(tool);
    if (tool === 'cloud') addDialog(CloudDiskDialog);
    if (tool === 'register') addDialog(RosterDialog);
    if (tool === 'student_list') addDialog(StudentRosterDialog);
  };
  return <Toolbar tools={offered} active={currentSelector} activeMap={activeMap} onClick={choose} />;
});
