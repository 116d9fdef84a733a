import { runInAction } from 'mobx';
import { expect, test } from 'vitest';
import type { EduUser } from '../../session-core/room/records';
import { Role } from '../../wire/rest';
import { Member } from '../testing/member';

const user = (name: string, role: EduUser['role'] = 'audience'): EduUser => ({
  userUuid: `${name}2`,
  userName: name,
  role,
  userProperties: {},
});

function memberIn(name: string, role: Role, properties: object, users: EduUser[]): Member {
  const member = Member.offline(name, { role });
  runInAction(() => {
    member.room.roomProperties = { ...properties };
    member.scene.userList = users;
  });
  return member;
}

const handsUp = (progress: string[], accepted: string[]) => {
  const records = (names: string[]) => names.map((name) => ({ userUuid: `${name}2` }));
  return { processes: { handsUp: { progress: records(progress), accepted: records(accepted) } } };
};

test.each([
  ['nobody asked', {}, 'default', 'default', []],
  ['a hand is up', handsUp(['amy'], []), 'actived', 'actived', [['amy', false]]],
  ['on the podium', handsUp([], ['amy']), 'forbidden', 'default', [['amy', true]]],
  [
    'both at once',
    handsUp(['amy'], ['amy']),
    'forbidden',
    'actived',
    [
      ['amy', false],
      ['amy', true],
    ],
  ],
  ['somebody who left', handsUp(['eve'], ['eve']), 'default', 'default', []],
])('hands-up: %s', (_name, properties, own, teacher, list) => {
  const { small } = memberIn('amy', Role.student, properties, [user('amy'), user('ben')]);
  expect([small.handsUpState, small.teacherHandsUpState]).toEqual([own, teacher]);
  expect(small.handsUpStudentList.map(({ userName, coVideo }) => [userName, coVideo])).toEqual(list);
});

/** Names in the order of the roster, "-" before those whose controls are disabled. */
test.each([
  ['the teacher may use every row', 'tom', Role.teacher, [], ['amy', 'ben']],
  ['a student sees itself first and uses nothing', 'ben', Role.student, [], ['-ben', '-amy']],
  ['a student on the podium uses its own row', 'ben', Role.student, ['ben'], ['ben', '-amy']],
  ['somebody not listed yet heads the list', 'cat', Role.student, [], ['cat', '-amy', '-ben']],
])('roster: %s', (_name, name, role, accepted, rows) => {
  const { small } = memberIn(name, role, handsUp([], accepted), [
    user('tom', 'host'),
    user('amy'),
    user('ben'),
  ]);
  expect(small.rosterUserList.map((row) => `${row.disabled ? '-' : ''}${row.name}`)).toEqual(rows);
});

test.each([
  ['a member', { amy23: { users: [{ userUuid: 'amy2' }] } }, true, true],
  ['somebody whose name is part of the key', { amy23: { users: [{ userUuid: 'amy23' }] } }, true, false],
  ['after its end', { amy2: 'deleted' }, false, false],
])('private conversation: %s', (_name, streamGroups, somebody, own) => {
  const { small } = memberIn('amy', Role.student, { streamGroups }, []);
  expect([small.hasPrivateConversation, small.inPrivateConversation]).toEqual([somebody, own]);
});
