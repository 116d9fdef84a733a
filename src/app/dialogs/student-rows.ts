import { EduRoleTypeEnum, EduVideoSourceType, isHostRole } from '../../session-core/enums';
import type { EduStream, EduUser } from '../../session-core/room/records';
import type { RosterRow } from '../../ui-kit';

export interface StudentRow extends RosterRow {
  /** The viewer may not use the row's controls. */
  disabled: boolean;
}

export interface BigClass {
  userList: EduUser[];
  streamList: EduStream[];
  /** On the podium. */
  accepted: { userUuid: string }[];
  viewer: { userUuid: string; userName: string; userRole: number };
  localStream?: EduStream;
}

/** The students of a big class whose names hold the search text; a student finds the own row on top. */
export function studentRows(
  { userList, streamList, accepted, viewer, localStream }: BigClass,
  search = '',
): StudentRow[] {
  const cameras = new Map(
    streamList
      .filter(({ videoSourceType }) => videoSourceType === EduVideoSourceType.camera)
      .map((stream) => [stream.userInfo.userUuid, stream]),
  );
  const onPodium = new Set(accepted.map(({ userUuid }) => userUuid));
  const isHost = isHostRole(viewer.userRole);
  const isStudent = viewer.userRole === EduRoleTypeEnum.student;

  const rowOf = ({ userUuid, userName }: Pick<EduUser, 'userUuid' | 'userName'>, stream?: EduStream) => ({
    name: userName,
    uid: userUuid,
    micEnabled: Boolean(stream?.hasAudio),
    cameraEnabled: Boolean(stream?.hasVideo),
    onPodium: onPodium.has(userUuid),
    disabled: !isHost && !(isStudent && userUuid === viewer.userUuid && onPodium.has(userUuid)),
  });
  const others = userList
    .filter(({ role, userUuid }) => role === 'audience' && userUuid !== viewer.userUuid)
    .map((user) => rowOf(user, cameras.get(user.userUuid)));
  const rows = isStudent ? [rowOf(viewer, localStream), ...others] : others;
  return rows.filter(({ name }) => name.toLowerCase().includes(search.toLowerCase()));
}
