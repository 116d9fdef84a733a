import type { RosterColumn, RosterRow } from './roster-props';

interface Viewer {
  role?: string;
  localUserUuid?: string;
}

/** Roles that manage the class. */
export const HOSTS = ['teacher', 'assistant'];

/** Whether the viewer may change what a cell shows. */
export function isOperable({ role = '', localUserUuid }: Viewer, row: RosterRow, key: RosterColumn['key']) {
  const isDevice = key === 'micEnabled' || key === 'cameraEnabled';
  const isHost = HOSTS.includes(role);
  if (isDevice) return Boolean(row.onPodium) && (isHost || (role === 'student' && row.uid === localUserUuid));
  return isHost && (key === 'onPodium' || key === 'whiteboardGranted' || key === 'kickOut');
}
