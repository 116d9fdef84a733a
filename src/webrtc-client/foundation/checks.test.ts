/*
 * Pins the code and wording with which unfit arguments are refused, and shows that fit ones pass.
 * Each row of the table pairs a message with a call that must throw it. In the second test most
 * checks prove themselves by not throwing, as they return nothing.
 */
import { expect, test } from 'vitest';
import {
  checkClientRoleOptions,
  checkRetryConfig,
  checkTurnServer,
  checkValidArray,
  checkValidChannelName,
  checkValidCustomReport,
  checkValidEnum,
  checkValidNumber,
  checkValidString,
  checkValidUid,
  isValidIceServerList,
} from './checks';
import { DEFAULT_RETRY_CONFIG } from './retry';

/**
 * A fit report for the rows to spoil. It sits at the loose end of the rules: an empty id, a
 * category outside ASCII and a negative fraction are all allowed.
 */
const report = { reportId: '', category: 'ü', event: 'e', label: 'l', value: -0.5 };
/**
 * Has no `tcpport`, which a relay may leave out.
 */
const relay = { turnServerURL: 'relay.example', username: 'u', password: 'p', udpport: 3478 };

// Rows with the same message can reach it in different ways: 1001 is above the maximum, 2.5 lies
// in the range but isn't an integer.
test.each<[message: string, check: () => void]>([
  [
    'invalid volume: the value range is [0, 1000]. integer only',
    () => checkValidNumber(1001, 'volume', 0, 1000),
  ],
  [
    'invalid volume: the value range is [0, 1000]. integer only',
    () => checkValidNumber(2.5, 'volume', 0, 1000),
  ],
  ['invalid count: the value range is [1, 10000]. integer only', () => checkValidNumber(undefined, 'count')],
  ['param cannot be empty', () => checkValidString(undefined)],
  [
    'Invalid token: Length of the string: [1,2047]. ASCII characters only.',
    () => checkValidString('', 'token', 1, 2047),
  ],
  [
    'Invalid name: Length of the string: [1,255]. ASCII characters only.',
    () => checkValidString('ü', 'name'),
  ],
  ['Invalid label: Length of the string: [0,1].', () => checkValidString('ab', 'label', 0, 1, false)],
  [
    'role can only be set as ["audience","host"]',
    () => checkValidEnum('guest', 'role', ['audience', 'host']),
  ],
  ['level can only be set as [1,2]', () => checkClientRoleOptions({ level: 3 })],
  ['level can only be set as [1,2]', () => checkClientRoleOptions({ level: 0 })],
  ['tracks should be an array', () => checkValidArray({}, 'tracks')],
  ['params.event cannot be empty', () => checkValidCustomReport({ ...report, event: undefined as never })],
  ['channel name cannot be empty', () => checkValidChannelName(undefined)],
  ['invalid uid: the value range is [0, 4294967295]. integer only', () => checkValidUid(2 ** 32)],
  ['turnServer should be a record', () => checkTurnServer('relay')],
  ['password cannot be empty', () => checkTurnServer({ ...relay, password: undefined })],
  [
    'invalid maxRetryCount: the value range is [1, Infinity]. integer only',
    () => checkRetryConfig({ maxRetryCount: 0 }),
  ],
])('refuses with "%s"', (message, check) => {
  // Given a text, `toThrow` asks only that the message contains it, so the code is checked on the
  // error's own field as well.
  expect(check).toThrow(expect.objectContaining({ code: 'INVALID_PARAMS' }));
  expect(check).toThrow(`INVALID_PARAMS: ${message}`);
});

test('accepts what is fit', () => {
  checkValidNumber(0.5, 'strength', 0, 1, false);
  checkValidCustomReport(report);
  checkValidChannelName('room#1/[math]');
  checkValidUid('teacher');
  checkTurnServer(relay);
  // Holds the built-in defaults to the same bounds as a config from outside.
  checkRetryConfig(DEFAULT_RETRY_CONFIG);
  expect(checkClientRoleOptions({})).toBe(true);
  // `relay` names its address `turnServerURL` and has no `urls`, so it isn't a record for the
  // browser.
  expect([
    isValidIceServerList([{ urls: 'stun:a' }]),
    isValidIceServerList([relay]),
    isValidIceServerList([]),
  ]).toEqual([true, false, false]);
});
