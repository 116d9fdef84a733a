/*
 * Takes named fields out of a request's body and gives them back as typed values. A required
 * switch or number that is missing ends in the refusal that malformed builds.
 */
import { ReplyCode, type RoleConfig } from '../../../src/wire/rest';
import type { Cause } from '../../../src/wire/room';
import { roleOf } from '../../classroom/attendance';
import { Refusal } from '../../http';
import { cause, optionalNumber, optionalSwitch, record } from '../fields';

type Body = Record<string, unknown>;

export const malformed = (why: string): Refusal => new Refusal(ReplyCode.malformed, why);

export function onOrOff(body: Body, name: string): 0 | 1 {
  const value = optionalSwitch(body, name);
  if (value === undefined) throw malformed(`"${name}" is missing`);
  return value;
}

export function wholeNumber(body: Body, name: string, least: number, fallback?: number): number {
  const value = optionalNumber(body, name) ?? fallback;
  // The fallback has to pass the same checks as a given number. With a least of 1, both 0 and 2.5
  // are refused.
  if (value === undefined || !Number.isSafeInteger(value) || value < least)
    throw malformed(`"${name}" is missing or wrong`);
  return value;
}

/**
 * A missing or null cause counts as an empty one.
 */
export const causeOf = (body: Body): Cause => ((cause(body) ?? null) === null ? {} : record(body, 'cause'));

export function roleConfigOf(body: Body): RoleConfig {
  const given = record(body, 'roleConfig');
  const limits = Object.keys(given).map((role) => {
    const limit = wholeNumber(record(given, role), 'limit', -1);
    // A limit is -1 or at least 1: -2 has already failed the bound above, and 0 fails here.
    if (roleOf(role) === null || limit === 0) throw malformed('"roleConfig" is wrong');
    return [role, { limit }] as const;
  });
  return Object.fromEntries(limits);
}
