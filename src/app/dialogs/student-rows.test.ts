import { expect, test } from 'vitest';
import { EduRoleTypeEnum } from '../../session-core/enums';
import type { EduUser } from '../../session-core/room/records';
import { studentRows } from './student-rows';

const user = (userName: string, role: EduUser['role'] = 'audience'): EduUser => ({
  userUuid: `${userName}2`,
  userName,
  role,
  userProperties: {},
});

/** Names in their order, "-" before those whose controls can't be used, "+" behind those on the podium. */
const rowsFor = (userName: string, userRole: number, accepted: string[], search?: string) =>
  studentRows(
    {
      userList: [user('tom', 'host'), user('Amy'), user('ben'), user('Cat')],
      streamList: [],
      accepted: accepted.map((name) => ({ userUuid: `${name}2` })),
      viewer: { userUuid: `${userName}2`, userName, userRole },
    },
    search,
  ).map(({ name, disabled, onPodium }) => `${disabled ? '-' : ''}${name}${onPodium ? '+' : ''}`);

const { teacher, student, invisible } = EduRoleTypeEnum;

test.each([
  ['a teacher uses every row', rowsFor('tom', teacher, ['ben']), ['Amy', 'ben+', 'Cat']],
  ['a student heads the list', rowsFor('ben', student, []), ['-ben', '-Amy', '-Cat']],
  ['and uses the own row on the podium', rowsFor('ben', student, ['ben']), ['ben+', '-Amy', '-Cat']],
  ['an observer only looks', rowsFor('eve', invisible, []), ['-Amy', '-ben', '-Cat']],
  ['letter case means nothing to a search', rowsFor('tom', teacher, [], 'A'), ['Amy', 'Cat']],
])('%s', (_name, rows, expected) => expect(rows).toEqual(expected));
