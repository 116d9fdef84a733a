import type { HomeLogin } from '../../../services/home-api';
import { EduRoleTypeEnum, EduRoomTypeEnum } from '../../../session-core/enums';
import type { MediaEncryptionMode } from '../../../session-core';
import type { Language, MediaOptions } from '../../../stores';
import type { HomeRole, Scenario } from '../../../ui-kit';
import type { CoursewareRecord } from '../../../wire/resources';
import { parseQueryParams } from '../../query-params';
import type { StoredLaunch } from './home-store';

/** What the form holds. */
export interface HomeForm {
  roomName: string;
  userName: string;
  role?: HomeRole;
  scenario?: Scenario;
  language: Language;
  region: string;
  /** In minutes. */
  duration: number;
}

const ROLE_TYPES: Record<HomeRole, StoredLaunch['roleType']> = {
  teacher: EduRoleTypeEnum.teacher,
  assistant: EduRoleTypeEnum.assistant,
  student: EduRoleTypeEnum.student,
  incognito: EduRoleTypeEnum.invisible,
};

const ROOM_TYPES: Record<Scenario, EduRoomTypeEnum> = {
  '1v1': EduRoomTypeEnum.Room1v1Class,
  'mid-class': EduRoomTypeEnum.RoomSmallClass,
  'big-class': EduRoomTypeEnum.RoomBigClass,
};

/** One name may be a teacher here and a student there, so the number of the choice belongs to the id. */
export const userUuidOf = ({ userName, role }: HomeForm) => (role ? `${userName}${ROLE_TYPES[role]}` : '');
export const roomUuidOf = ({ roomName, scenario }: HomeForm) =>
  scenario ? `${roomName}${ROOM_TYPES[scenario]}` : '';

type CompleteForm = HomeForm & Required<Pick<HomeForm, 'role' | 'scenario'>>;

/** Encryption is tried out through the address of the page. */
function encryption(): { mediaOptions?: MediaOptions } {
  const key = parseQueryParams('encryptionKey');
  const mode = parseQueryParams('encryptionMode');
  if (!key || !mode) return {};
  // What is no mode is refused when the class is joined.
  return {
    mediaOptions: { encryptionConfig: { key, mode: Number.parseInt(mode, 10) as MediaEncryptionMode } },
  };
}

/** The first courseware saved is the room's, the others are the user's own. */
export function launchOption(
  form: CompleteForm,
  { appId, rtmToken }: HomeLogin,
  courseware: CoursewareRecord[],
): StoredLaunch {
  const { roomName, userName, role, scenario, language, region, duration } = form;
  return {
    appId,
    rtmToken,
    pretest: true,
    courseWareList: courseware.slice(0, 1),
    personalCourseWareList: courseware.slice(1),
    language,
    region,
    userUuid: userUuidOf(form),
    userName,
    roleType: ROLE_TYPES[role],
    roomUuid: roomUuidOf(form),
    roomName,
    roomType: ROOM_TYPES[scenario],
    startTime: Date.now(),
    duration: duration * 60,
    ...encryption(),
  };
}
