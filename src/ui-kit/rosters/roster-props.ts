import type { ComponentProps, ReactNode } from 'react';

/** One participant. The owner's rows may carry more. */
export interface RosterRow {
  uid: string;
  name: string;
  onPodium?: boolean;
  whiteboardGranted?: boolean;
  cameraEnabled?: boolean;
  micEnabled?: boolean;
  stars?: number;
}

export type RosterAction = 'podium' | 'whiteboard' | 'camera' | 'mic' | 'kickOut';

export interface RosterColumn {
  /** The field of the row that is shown; "kickOut" has none. */
  key: keyof RosterRow | 'kickOut';
  /** Key of the header's text. */
  name: string;
  /** What a click reports. A column without one can't be clicked. */
  action?: RosterAction;
  /** Roles of viewers who see the column; everybody when there is none. */
  visibleRoles?: string[];
  render?: (value: unknown, row: RosterRow, isOperable: boolean, userType?: string) => ReactNode;
}

export interface RosterProps extends Omit<
  ComponentProps<'div'>,
  'onClick' | 'onChange' | 'children' | 'role'
> {
  title?: string;
  teacherName?: string;
  assistantNames?: string[];
  /** The viewer. */
  localUserUuid?: string;
  dataSource?: RosterRow[];
  columns?: RosterColumn[];
  /** Role of the viewer: "teacher", "assistant", "student" or "invisible". */
  role?: string;
  isDraggable?: boolean;
  onClick?: (action: RosterAction, uid: string) => unknown;
  onClose?: () => unknown;
}
