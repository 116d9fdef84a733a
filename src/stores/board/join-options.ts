import type { Color, JoinRoomOptions } from '../../whiteboard/types';

/** What the check-in says of the room's board. */
export interface BoardAccess {
  boardId: string;
  boardToken: string;
  boardRegion: string;
}

/** Everybody joins able to write; those without permission give it back when the join is complete. */
export const JOINING = {
  isWritable: true,
  disableDeviceInputs: true,
  disableCameraTransform: true,
  disableAutoResize: false,
  // One touch would take a picture or a film from the whole class. They go with the selector.
  disableEraseImage: true,
} as const;

/** What everybody begins with: the red pen, laid aside. */
export const FIRST_COLOR: Color = [252, 58, 63];

/** For the log. */
export const withoutToken = ({ roomToken: _roomToken, ...shown }: JoinRoomOptions) => shown;

/** Whoever asked for the join learns that it has ended on purpose. */
export const leftWhileJoining = () => new Error('the board was left while it was being joined');
