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
    pretestStore.error$?.next({ type, error: state === FAILED });
    if (type === 'audio') sceneStore.missMicrophone(state === FAILED);
    if (state === FAILED && sceneStore.joiningRTC) fireMediaToast(uiStore, msg);
  });
  mediaService.sdkWrapper.on('connection-state-change', ({ curState, reason }) => {
    if (curState === CONNECTION_FAILED) fireMediaToast(uiStore, reason);
  });
}
