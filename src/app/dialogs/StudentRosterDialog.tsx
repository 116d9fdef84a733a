import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import {
  type DialogIdentity,
  useChatContext,
  useGlobalContext,
  useRoomContext,
  useStreamListContext,
  useUserListContext,
} from '../../stores';
import { type RosterAction, StudentRoster } from '../../ui-kit';
import { logFailure } from '../log-failure';
import { KickDialog } from './KickDialog';
import { studentRows } from './student-rows';
import { useDeviceSwitch } from './useDeviceSwitch';
import { usePanelClose } from './usePanelClose';

/** The students of a big class. */
export const StudentRosterDialog = observer(function StudentRosterDialog({ id }: DialogIdentity) {
  const [search, setSearch] = useState('');
  const { addDialog } = useGlobalContext();
  const { roomInfo } = useRoomContext();
  const { isHost } = useChatContext();
  const { localUserUuid, myRole, teacherName, assistantNames, userList, acceptedUserList } =
    useUserListContext();
  const { streamList, localStream } = useStreamListContext();
  const switchDevice = useDeviceSwitch();

  const rows = studentRows(
    { userList, streamList, localStream, accepted: acceptedUserList, viewer: roomInfo },
    search,
  );
  const act = async (action: RosterAction, userUuid: string) => {
    if (!rows.some(({ uid }) => uid === userUuid)) return;
    if (action === 'camera' || action === 'mic') await switchDevice(action, userUuid);
    if (action === 'kickOut' && isHost) addDialog(KickDialog, { userUuid, roomUuid: roomInfo.roomUuid });
  };
  return (
    <StudentRoster
      isDraggable
      {...{ localUserUuid, teacherName, assistantNames }}
      role={myRole}
      userType={isHost ? 'teacher' : 'student'}
      dataSource={rows}
      onChange={setSearch}
      onClick={(action, uid) => logFailure(act(action, uid))}
      onClose={usePanelClose(id)}
    />
  );
});
