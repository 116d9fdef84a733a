import { observer } from 'mobx-react-lite';
import { useScreenShareContext } from '../../stores';
import { Icon, IconButton, transI18n } from '../../ui-kit';
import { logFailure } from '../log-failure';
import { RendererView } from './RendererView';

/** The teacher's screen, over the board. */
export const ScreenSharePlayer = observer(function ScreenSharePlayer() {
  const { screenShareStream, screenEduStream, startOrStopSharing } = useScreenShareContext();
  if (!screenShareStream) return null;
  const { renderer, streamUuid } = screenShareStream;
  return (
    <div className="shared-screen">
      {renderer && (
        <RendererView
          key={renderer.videoTrack?.getTrackId() ?? ''}
          className="shared-screen-picture"
          track={renderer}
          id={streamUuid}
          fitMode
        />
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
