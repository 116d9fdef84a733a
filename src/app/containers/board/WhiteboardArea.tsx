import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { EduRoleTypeEnum, EduRoomTypeEnum, isHostRole } from '../../../session-core/enums';
import { useBoardContext, useRoomContext } from '../../../stores';
import { BoardToolbar } from './BoardToolbar';
import { BoardZoom } from './BoardZoom';
import { CoursewareTabs } from './CoursewareTabs';
import { boardToolTable } from './tool-table';

const ROOMS_WITH_TOOLS: number[] = [
  EduRoomTypeEnum.Room1v1Class,
  EduRoomTypeEnum.RoomSmallClass,
  EduRoomTypeEnum.RoomBigClass,
];

/** Who gets the bar and the pill. What stands in the bar is another question. */
function controlsFor(userRole: number, roomType: number, hasPermission: boolean) {
  const isHost = isHostRole(userRole);
  const isStudent = userRole === EduRoleTypeEnum.student && ROOMS_WITH_TOOLS.includes(Number(roomType));
  return { hasToolbar: isHost || isStudent, hasZoom: isHost || (isStudent && hasPermission) };
}

/** The whiteboard with everything that lies on it. */
export const WhiteboardArea = observer(function WhiteboardArea() {
  const { ready, mountToDOM, hasPermission, isSlideShown, installTools } = useBoardContext();
  const { userRole, roomType } = useRoomContext().roomInfo;
  useEffect(() => installTools(boardToolTable), [installTools]);
  const { hasToolbar, hasZoom } = controlsFor(userRole, roomType, hasPermission);
  return (
    <div className={isSlideShown ? 'board board-with-slide' : 'board'}>
      <div className="board-place">
        {ready && <div id="pennet" className="board-view" ref={mountToDOM} />}
      </div>
      {userRole !== EduRoleTypeEnum.student && <CoursewareTabs />}
      {hasToolbar && <BoardToolbar />}
      {hasZoom && <BoardZoom />}
    </div>
  );
});
