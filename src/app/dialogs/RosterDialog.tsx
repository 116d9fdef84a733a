import { observer } from 'mobx-react-lite';
import {
  type DialogIdentity,
  useBoardContext,
  useChatContext,
  useGlobalContext,
  useRoomContext,
  useUserListContext,
} from '../../stores';
import { Roster, type RosterAction } from '../../ui-kit';
import { logFailure } from '../log-failure';
import { KickDialog } from './KickDialog';
import { useDeviceSwitch } from './useDeviceSwitch';
import { usePanelClose } from './usePanelClose';

/** What a click in a row of the small class's list does. Podium, board and removal are the hosts' business. */
function useRosterActions() {
  const { addDialog } = useGlobalContext();
  const { roomUuid } = useRoomContext().roomInfo;
  const { isHost } = useChatContext();
  const { rosterUserList, revokeCoVideo, teacherAcceptHandsUp } = useUserListContext();
  const { grantBoardPermission, revokeBoardPermission } = useBoardContext();
  const switchDevice = useDeviceSwitch();
  return async (action: RosterAction, userUuid: string): Promise<void> => {
    const row = rosterUserList.find(({ uid }) => uid === userUuid);
    if (!row) return;
    if (action === 'camera' || action === 'mic') return switchDevice(action, userUuid);
    if (!isHost) return;
    if (action === 'podium') await (row.onPodium ? revokeCoVideo : teacherAcceptHandsUp)(userUuid);
    if (action === 'whiteboard')
      await (row.whiteboardGranted ? revokeBoardPermission : grantBoardPermission)(userUuid);
    if (action === 'kickOut') addDialog(KickDialog, { userUuid, roomUuid });
  };
}

/** The people of a small class. */
export const RosterDialog = observer(function RosterDialog({ id }: DialogIdentity) {
  const { localUserUuid, myRole, teacherName, assistantNames, rosterUserList } = useUserListContext();
  const act = useRosterActions();
  return (
    <Roster
      isDraggable
      {...{ localUserUuid, teacherName, assistantNames }}
      role={myRole}
      dataSource={rosterUserList}
      onClick={(action, uid) => logFailure(act(action, uid))}
      onClose={usePanelClose(id)}
    />
  );
});
