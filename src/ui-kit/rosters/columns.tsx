import { Icon, type IconType } from '../icon/Icon';
import { HOSTS } from './is-operable';
import type { RosterColumn } from './roster-props';

type Render = NonNullable<RosterColumn['render']>;

/** Its colour says on or off; what can't be changed is grey, whatever its state. */
const device =
  (on: IconType, off: IconType): Render =>
  (isOn, _row, isOperable) => (
    <Icon
      type={isOn ? on : off}
      color={isOperable ? (isOn ? 'var(--accent)' : 'var(--danger)') : 'var(--icon-muted)'}
    />
  );

const camera = device('camera', 'camera-off');
const microphone = device('microphone-on-outline', 'microphone-off-outline');
const podium: Render = (isOn, _row, isOperable) => (
  <Icon type={isOn ? 'on-podium' : 'invite-to-podium'} color={isOperable ? undefined : 'var(--icon-muted)'} />
);
const board: Render = (isGranted, _row, isOperable) => (
  <Icon type={`${isGranted ? '' : 'un-'}authorized-${isOperable ? '' : 'un-'}operate`} />
);
const stars: Render = (count) => (
  <>
    <Icon type="star-outline" size={17} />
    <span>&nbsp;x{Number(count) || 0}</span>
  </>
);
const kick: Render = () => <Icon type="exit" />;

export const ROSTER_COLUMNS: RosterColumn[] = [
  { key: 'name', name: 'roster.student_name' },
  { key: 'onPodium', name: 'roster.student_co_video', action: 'podium', render: podium },
  { key: 'whiteboardGranted', name: 'roster.granted', action: 'whiteboard', render: board },
  { key: 'cameraEnabled', name: 'roster.camera_state', action: 'camera', render: camera },
  { key: 'micEnabled', name: 'roster.microphone_state', action: 'mic', render: microphone },
  { key: 'stars', name: 'roster.reward', render: stars },
  { key: 'kickOut', name: 'roster.kick', action: 'kickOut', visibleRoles: HOSTS, render: kick },
];

const studentName: Render = (name, { onPodium }) => (
  <>
    <span title={String(name)}>{String(name)}</span>
    {onPodium && <Icon type="on-podium" size={16} fillsBox />}
  </>
);

export const STUDENT_COLUMNS: RosterColumn[] = [
  { key: 'name', name: 'student.student_name', render: studentName },
  { key: 'cameraEnabled', name: 'student.camera', action: 'camera', render: camera },
  { key: 'micEnabled', name: 'student.microphone', action: 'mic', render: microphone },
  { key: 'kickOut', name: 'student.operation', action: 'kickOut', visibleRoles: HOSTS, render: kick },
];
