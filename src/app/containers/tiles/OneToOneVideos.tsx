import { observer } from 'mobx-react-lite';
import { useVideoControlContext } from '../../../stores';
import { VideoPlayer } from '../../../ui-kit';
import { TeacherVideo } from './TeacherVideo';
import { onTile, tileOf, useToolPlaces } from './tile';

const OneToOneStudentVideo = observer(function OneToOneStudentVideo() {
  const { firstStudent, sceneVideoConfig, ...actions } = useVideoControlContext();
  const places = useToolPlaces('left');
  if (!firstStudent) return null;
  return (
    <VideoPlayer
      {...tileOf(firstStudent, sceneVideoConfig)}
      {...places}
      hideOffPodium
      hideStars
      onCameraClick={onTile(actions.onCameraClick)}
      onMicClick={onTile(actions.onMicClick)}
      onWhiteboardClick={onTile(actions.onWhiteboardClick)}
      onSendStar={onTile(actions.onSendStar)}
      onOffPodiumClick={onTile(actions.onOffPodiumClick)}
    />
  );
});

/** Teacher and student, one under the other. */
export const OneToOneVideos = () => (
  <>
    <div className="room-tile">
      <TeacherVideo />
    </div>
    <div className="room-tile">
      <OneToOneStudentVideo />
    </div>
  </>
);
