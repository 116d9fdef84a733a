import { observer } from 'mobx-react-lite';
import { EduRoomTypeEnum } from '../../../session-core/enums';
import { usePrivateChatContext, useRoomContext, useSmallClassVideoControlContext } from '../../../stores';
import { VideoMarqueeList } from '../../../ui-kit';
import { onTile, tileOf, useToolPlaces } from './tile';

/** The podium: the students that everybody sees. */
export const StudentVideoRow = observer(function StudentVideoRow() {
  const { studentStreams, sceneVideoConfig, ...actions } = useSmallClassVideoControlContext();
  const { inPrivateConversation, onStartPrivateChat, onStopPrivateChat } = usePrivateChatContext();
  const { sceneType } = useRoomContext();
  const places = useToolPlaces('bottom');
  if (!studentStreams.length) return null;
  const { hideOffPodium, hideBoardGranted } = sceneVideoConfig;
  const tiles = studentStreams.map((stream) => ({
    ...tileOf(stream, sceneVideoConfig),
    hideOffPodium,
    hideBoardGranted,
    canHoverHideOffAllPodium: true,
    ...places,
  }));
  return (
    <div className="room-podium">
      <VideoMarqueeList
        videoStreamList={tiles}
        hideStars={sceneType === EduRoomTypeEnum.RoomBigClass}
        onCameraClick={onTile(actions.onCameraClick)}
        onMicClick={onTile(actions.onMicClick)}
        onSendStar={onTile(actions.onSendStar)}
        onWhiteboardClick={onTile(actions.onWhiteboardClick)}
        onOffPodiumClick={onTile(actions.onOffPodiumClick)}
        onPrivateChat={onTile(inPrivateConversation ? onStopPrivateChat : onStartPrivateChat)}
      />
    </div>
  );
});
