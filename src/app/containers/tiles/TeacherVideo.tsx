import { observer } from 'mobx-react-lite';
import type { CSSProperties } from 'react';
import { useVideoControlContext } from '../../../stores';
import { VideoPlayer } from '../../../ui-kit';
import { onTile, tileOf, useToolPlaces } from './tile';

interface TeacherVideoProps {
  className?: string;
  style?: CSSProperties;
}

export const TeacherVideo = observer(function TeacherVideo({ className, style }: TeacherVideoProps) {
  const { teacherStream, sceneVideoConfig, canHoverHideOffAllPodium, ...actions } = useVideoControlContext();
  const places = useToolPlaces('left');
  return (
    <VideoPlayer
      {...tileOf(teacherStream, sceneVideoConfig)}
      {...{ className, style, canHoverHideOffAllPodium }}
      userType="teacher"
      {...places}
      hideOffPodium
      hideOffAllPodium={sceneVideoConfig.hideOffAllPodium}
      hideBoardGranted
      hideStars
      onCameraClick={onTile(actions.onCameraClick)}
      onMicClick={onTile(actions.onMicClick)}
      onWhiteboardClick={onTile(actions.onWhiteboardClick)}
      onSendStar={onTile(actions.onSendStar)}
      onOffPodiumClick={onTile(actions.onOffPodiumClick)}
      onOffAllPodiumClick={onTile(actions.onOffAllPodiumClick)}
    />
  );
});
