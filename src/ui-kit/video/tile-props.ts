import type { Placement } from '../popover/placement';

export type TileUser = string | number;

/** What the tools of a tile report, each with the tile's user. */
export interface TileEvents {
  onMicClick?(uid: TileUser): unknown;
  onCameraClick?(uid: TileUser): unknown;
  onOffPodiumClick?(uid: TileUser): unknown;
  onWhiteboardClick?(uid: TileUser): unknown;
  onSendStar?(uid: TileUser): unknown;
  onPrivateChat?(uid: TileUser): unknown;
}

export interface TileToolsProps extends TileEvents {
  uid?: TileUser;
  micEnabled?: boolean;
  cameraEnabled?: boolean;
  whiteboardGranted?: boolean;
  /** The viewer manages the class. */
  isHost?: boolean;
  hideOffAllPodium?: boolean;
  hideOffPodium?: boolean;
  hideStars?: boolean;
  hideBoardGranted?: boolean;
  hidePrivateChat?: boolean;
  privateCallEnabled?: boolean;
  isOnPodium?: boolean;
  canHoverHideOffAllPodium?: boolean;
  /** Side of a tool on which its tooltip opens. */
  placement?: Placement;
  onOffAllPodiumClick?(): unknown;
}
