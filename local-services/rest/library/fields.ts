import { ReplyCode, type RoleConfig } from '../../../src/wire/rest';
import type { Cause } from '../../../src/wire/room';
import { roleOf } from '../../classroom/attendance';
import { Refusal } from '../../http';
import { optionalNumber, optionalSwitch, record } from '../fields';

type Body = Record<string, unknown>;

/** It goes to everybody, and stays in the room's log. */
const MAX_CAUSE_LENGTH = 20_000;

export const malformed = (why: string): Refusal => new Refusal(ReplyCode.malformed, why);

export function onOrOff(body: Body, name: string): 0 | 1 {
  const value = optionalSwitch(body, name);
  if (value === undefined) throw malformed(`"${name}" is missing`);
  return value;
}

export function wholeNumber(body: Body, name: string, least: number, fallback?: number): number {
  const value = optionalNumber(body, name) ?? fallback;
  if (value === undefined || !Number.isSafeInteger(value) || value < least)
    throw malformed(`"${name}" is missing or wrong`);
  return value;
}

/** The caller's own reason for a change; it is passed on as it stands. */
export function causeOf(body: Body): Cause {
  if (body.cause === undefined || body.cause === null) return {};
  const cause = record(body, 'cause');
  if (JSON.stringify(cause).length > MAX_CAUSE_LENGTH) throw malformed('"cause" is too long');
  return cause;
}

export function roleConfigOf(body: Body): RoleConfig {
  const given = record(body, 'roleConfig');
  const limits = Object.keys(given).map((role) => {
    const limit = wholeNumber(record(given, role), 'limit', -1);
    if (roleOf(role) === null || limit === 0) throw malformed('"roleConfig" is wrong');
    return [role, { limit }] as const;
  });
  return Object.fromEntries(limits);
}
