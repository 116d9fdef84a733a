import { plainName } from '../../src/base/plain-name';
import { ReplyCode } from '../../src/wire/rest';
import { Refusal } from '../http';

/** Values as they come from outside: absent ones (null and "" too) are undefined, wrong ones refused. */

const MAX_NAME = 256;
const MAX_MESSAGE = 20_000;
/** Of a reason for a change, as JSON. It goes to everybody, and stays in the room's log. */
const MAX_CAUSE = 20_000;

type Body = Record<string, unknown>;

const isAbsent = (value: unknown): value is undefined | null | '' =>
  value === undefined || value === null || value === '';

const wrong = (name: string): Refusal => new Refusal(ReplyCode.malformed, `"${name}" is missing or wrong`);

/** Numbers may come as text. */
export function optionalNumber(body: Body, name: string): number | undefined {
  const value = body[name];
  if (isAbsent(value)) return undefined;
  const number = typeof value === 'string' ? Number(value) : value;
  if (typeof number !== 'number' || !Number.isFinite(number)) throw wrong(name);
  return number;
}

export const optionalOneOf = <T extends number>(body: Body, name: string, allowed: readonly T[]) =>
  isAbsent(body[name]) ? undefined : oneOf(body, name, allowed);

/** One of the numbers in `allowed`. */
export function oneOf<T extends number>(body: Body, name: string, allowed: readonly T[]): T {
  const number = optionalNumber(body, name);
  const found = allowed.find((value) => value === number);
  if (found === undefined) throw wrong(name);
  return found;
}

function text(body: Body, name: string, maxLength: number): string {
  const value = body[name];
  if (typeof value !== 'string' || !value) throw wrong(name);
  // Whoever pastes a whole essay into the chat reads this.
  if (value.length > maxLength)
    throw new Refusal(ReplyCode.malformed, `"${name}" is longer than ${maxLength} characters`);
  return value;
}

/** What people call themselves, a room or a stream. */
export const name = (body: Body, field: string): string => text(body, field, MAX_NAME);

export const optionalName = (body: Body, field: string): string | undefined =>
  isAbsent(body[field]) ? undefined : name(body, field);

/** What somebody wants to be called, as far as it can be seen. */
export const optionalUserName = (body: Body): string | undefined =>
  plainName(optionalName(body, 'userName') ?? '') || undefined;

const UUID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/;

export function optionalUuid(body: Body, field: string): string | undefined {
  const value = optionalName(body, field);
  if (value !== undefined && !UUID.test(value)) throw wrong(field);
  return value;
}

export const message = (body: Body): string => text(body, 'message', MAX_MESSAGE);

/** A host's own reason for a change, whatever it is. It is passed on as it stands. */
export function cause(body: Body): unknown {
  if (JSON.stringify(body.cause ?? null).length <= MAX_CAUSE) return body.cause;
  throw new Refusal(ReplyCode.malformed, '"cause" is too long');
}

/** On or off, as a number or a boolean. */
export function optionalSwitch(body: Body, name: string): 0 | 1 | undefined {
  const value = body[name];
  if (isAbsent(value)) return undefined;
  if (value === true || value === 1) return 1;
  if (value === false || value === 0) return 0;
  throw wrong(name);
}

export function record(body: Body, name: string): Body {
  const value = body[name];
  if (typeof value !== 'object' || value === null || Array.isArray(value)) throw wrong(name);
  return value as Body;
}

export function list(body: Body, name: string): unknown[] {
  const value = body[name];
  if (!Array.isArray(value)) throw wrong(name);
  return value;
}
