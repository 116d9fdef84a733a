import { observer } from 'mobx-react-lite';
import { useScreenShareContext } from '../../stores';
import { CameraPlaceHolder, Icon, IconButton, transI18n } from '../../ui-kit';
import { logFailure } from '../log-failure';
import { RendererView } from './RendererView';

/** The teacher's screen, over the board. It plays unseen until its first picture is there. */
export const ScreenSharePlayer = observer(function ScreenSharePlayer() {
  const { screenShareStream, screenEduStream, isBoardCovered, startOrStopSharing } = useScreenShareContext();
  if (!screenShareStream) return null;
  const { renderer, streamUuid, holderState, placeHolderText } = screenShareStream;
  return (
    <div className={isBoardCovered ? 'shared-screen' : 'awaited-screen'}>
      {renderer && (
        <RendererView
          key={renderer.videoTrack?.getTrackId() ?? ''}
          className="shared-screen-picture"
          track={renderer}
          id={streamUuid}
          fitMode
        />
      )}
      {holderState === 'stopped' && (
        <CameraPlaceHolder state={holderState}>{transI18n(placeHolderText)}</CameraPlaceHolder>
      )}
      {screenEduStream && (
        <IconButton
          className="shared-screen-stop"
          icon={<Icon type="share-screen" size={18} />}
          buttonText={transI18n('scaffold.stop_screen_share')}
          onClick={() => logFailure(startOrStopSharing())}
        />
      )}
    </div>
  );
});
