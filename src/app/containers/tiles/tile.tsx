import type { SceneVideoConfig, StreamInfo } from '../../../stores';
import {
  CameraPlaceHolder,
  type TileUser,
  transI18n,
  useRoomForm,
  type VideoPlayerProps,
} from '../../../ui-kit';
import { logFailure } from '../../log-failure';
import { RendererView } from '../RendererView';

type UserAction = (userUuid: string) => Promise<void>;

/** The same handler whenever an action is asked for again: a tile that gets a new one is drawn anew. */
const handlers = new WeakMap<UserAction, (user?: TileUser) => unknown>();

export function onTile(action: UserAction): (user?: TileUser) => unknown {
  const handler = handlers.get(action) ?? ((user: TileUser = '') => logFailure(action(String(user))));
  handlers.set(action, handler);
  return handler;
}

/**
 * Where a tile's tools and their tips open. On a phone the board's controls are there: the tools lie on the tile
 * itself, and its name stays in sight.
 */
export function useToolPlaces(
  side: 'left' | 'bottom',
): Pick<VideoPlayerProps, 'controlPlacement' | 'placement'> {
  const isWide = useRoomForm() === 'wide';
  return isWide
    ? { controlPlacement: side, placement: side }
    : { controlPlacement: 'within', placement: 'top' };
}

/** States that a picture alone doesn't explain. */
const WORDED: StreamInfo['holderState'][] = ['noEnter', 'broken', 'stopped'];

/** What every tile shows of its user. */
export function tileOf(stream: StreamInfo, { isHost }: SceneVideoConfig): VideoPlayerProps {
  const { account, userUuid, streamUuid, audio, video, renderer, holderState } = stream;
  const { stars, whiteboardGranted, micVolume, hideControl } = stream;
  return {
    // The tile of somebody who isn't there has a role in place of a name.
    username: userUuid ? account : transI18n(`role.${account}`),
    uid: userUuid,
    micEnabled: audio,
    cameraEnabled: video,
    stars,
    whiteboardGranted,
    micVolume,
    hideControl,
    isHost,
    children: [
      renderer && video && (
        <RendererView key={renderer.videoTrack?.getTrackId() ?? ''} track={renderer} id={streamUuid} />
      ),
      <CameraPlaceHolder key="placeholder" state={holderState}>
        {WORDED.includes(holderState) && transI18n(stream.placeHolderText)}
      </CameraPlaceHolder>,
    ],
  };
}
