import type { LocalUserRenderer, RemoteUserRenderer } from '../../session-core/media/renderers';

/** "none": the video shows. "stopped": the last picture does, under a word that it isn't live. */
type HolderState = 'loading' | 'muted' | 'broken' | 'none' | 'noEnter' | 'stopped';

export interface PlaceHolderProps {
  holderState: HolderState;
  /** Key of the text. */
  text: string;
}

/** One video tile. */
export interface StreamInfo {
  local: boolean;
  /** The name shown. */
  account: string;
  /** Empty in a placeholder, like `streamUuid`. */
  userUuid: string;
  streamUuid: string;
  video: boolean;
  audio: boolean;
  renderer?: LocalUserRenderer | RemoteUserRenderer;
  hideControl: boolean;
  holderState: HolderState;
  placeHolderText: string;
  micVolume: number;
  stars: number;
  whiteboardGranted: boolean;
  /** Marks the placeholder of an empty student list. */
  defaultStream?: true;
}

/** What the tiles of a kind of room offer. */
export interface SceneVideoConfig {
  hideOffPodium: boolean;
  hideOffAllPodium: boolean;
  isHost: boolean;
  hideBoardGranted: boolean;
}
