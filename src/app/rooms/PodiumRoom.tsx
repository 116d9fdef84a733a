import { observer } from 'mobx-react-lite';
import { useChatContext, useGlobalContext } from '../../stores';
import { LayoutContent } from '../../ui-kit';
import { WhiteboardArea } from '../containers/board/WhiteboardArea';
import { HandsUpSlot } from '../containers/HandsUpSlot';
import { ScreenSharePlayer } from '../containers/ScreenSharePlayer';
import { StudentVideoRow } from '../containers/tiles/StudentVideoRow';
import { TeacherVideo } from '../containers/tiles/TeacherVideo';
import { RoomFrame } from './RoomFrame';

/** Holds the hand beside the chat, wherever that floats. */
const HandsUpPin = observer(function HandsUpPin() {
  const { isFullScreen } = useGlobalContext();
  const { chatCollapse } = useChatContext();
  const place = !isFullScreen ? 'corner' : chatCollapse ? 'beside-button' : 'beside-chat';
  return (
    <div className={`hands-up-pin hands-up-${place}`} data-covers-board>
      <HandsUpSlot />
    </div>
  );
});

/** A room whose students come on a podium. Small and big classes differ in what the containers offer. */
const PodiumRoom = ({ kind }: { kind: 'mid' | 'big' }) => (
  <RoomFrame
    kind={kind}
    tiles={
      <div className="room-tile">
        <TeacherVideo />
      </div>
    }
  >
    <LayoutContent className="room-content">
      <StudentVideoRow />
      <div className="room-board">
        <ScreenSharePlayer />
        <WhiteboardArea />
      </div>
      <HandsUpPin />
    </LayoutContent>
  </RoomFrame>
);

export const MidClassRoomPage = () => <PodiumRoom kind="mid" />;
export const BigClassRoomPage = () => <PodiumRoom kind="big" />;
