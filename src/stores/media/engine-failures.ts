import { LocalVideoStreamState } from '../../services/enums';
import { fireMediaToast } from '../ui/error-toast';
import type { MediaStore } from './index';

/** The engine's number for a channel that can't be joined. */
const CONNECTION_FAILED = 5;

const { LOCAL_VIDEO_STREAM_STATE_FAILED: FAILED, LOCAL_VIDEO_STREAM_STATE_STOPPED: STOPPED } =
  LocalVideoStreamState;

/**
 * The desktop engine says yes at once, and finds out later that a device doesn't open or the channel
 * refuses. Nobody waits for an answer by then, so the user is told from here.
 */
export function followEngineFailures({ mediaService, appStore }: MediaStore): void {
  const { uiStore, pretestStore, sceneStore } = appStore;
  mediaService.sdkWrapper.on('user-info-updated', ({ type, state, msg }) => {
    if (state === STOPPED) return;
    const isGone = state === FAILED;
    // The device that was chosen doesn't open, and the one from before goes on.
    const isKept = !isGone && Boolean(msg);
    if (isKept && type === 'video') pretestStore.updateCameraLabel(mediaService.getCameraLabel());
    if (isKept && type === 'audio') pretestStore.updateMicrophoneLabel(mediaService.getMicrophoneLabel());
    pretestStore.error$?.next({ type, error: isGone || isKept });
    if (type === 'audio') sceneStore.missMicrophone(isGone);
    if ((isGone || isKept) && sceneStore.joiningRTC) fireMediaToast(uiStore, msg);
  });
  mediaService.sdkWrapper.on('connection-state-change', ({ curState, reason }) => {
    if (curState === CONNECTION_FAILED) fireMediaToast(uiStore, reason);
  });
}
