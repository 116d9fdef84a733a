import { LayoutContent } from '../../ui-kit';
import { WhiteboardArea } from '../containers/board/WhiteboardArea';
import { ScreenSharePlayer } from '../containers/ScreenSharePlayer';
import { OneToOneVideos } from '../containers/tiles/OneToOneVideos';
import { RoomFrame } from './RoomFrame';

export const OneToOneRoomPage = () => (
  <RoomFrame kind="1v1" tiles={<OneToOneVideos />}>
    <LayoutContent className="room-board">
      <ScreenSharePlayer />
      <WhiteboardArea />
    </LayoutContent>
  </RoomFrame>
);
