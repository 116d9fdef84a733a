/*
 * Checks arguments and throws INVALID_PARAMS, with a message that names the parameter, when one is
 * unfit. The number and string checks carry the rules; those for channel names, user ids, relays,
 * reports and retries call them with their own limits. Many are assertions, so after the call the
 * compiler knows the narrower type. `isValidIceServerList` differs: it answers with a boolean and
 * leaves the consequence to its caller.
 */
import { ErrorCode, OrvanaRTCError } from './errors';
import type { TurnServerEntry } from './join-info';
import type { RetryConfig } from './retry';

const MAX_UINT32 = 2 ** 32 - 1;
const MAX_PORT = 65_535;
/** Rooms set no limit to their names; this one is that of tokens. */
const MAX_CHANNEL_NAME = 2047;

const refuse = (message: string): never => {
  throw new OrvanaRTCError(ErrorCode.INVALID_PARAMS, message);
};

export function checkValidNumber(
  value: unknown,
  name: string,
  min = 1,
  max = 10_000,
  integerOnly = true,
): void {
  // Both bounds are allowed values: with [0, 1000], 1000 passes and 1001 is refused.
  const isOutside = (value as number) < min || (value as number) > max;
  if (isOutside || (integerOnly && !Number.isInteger(value)))
    refuse(`invalid ${name}: the value range is [${min}, ${max}]. integer only`);
}

export function checkValidString(
  value: unknown,
  name?: string,
  minLength = 1,
  maxLength = 255,
  asciiOnly = true,
): asserts value is string {
  // Missing and empty are told apart: an empty text goes on to the length test, which refuses it
  // when `minLength` is 1.
  if (value === undefined || value === null) refuse(`${name || 'param'} cannot be empty`);
  const fits = typeof value === 'string' && value.length >= minLength && value.length <= maxLength;
  // eslint-disable-next-line no-control-regex
  if (fits && (!asciiOnly || /^[\0-\x7f]*$/.test(value))) return;
  const characters = asciiOnly ? ' ASCII characters only.' : '';
  refuse(
    `Invalid ${name || 'string param'}: Length of the string: [${minLength},${maxLength}].${characters}`,
  );
}

/**
 * Compares without conversion, so the text "1" doesn't pass for the number 1.
 */
export function checkValidEnum<T>(value: unknown, name: string, allowed: readonly T[]): asserts value is T {
  if (!allowed.includes(value as T)) refuse(`${name} can only be set as ${JSON.stringify(allowed)}`);
}

export function checkValidArray(value: unknown, name: string): asserts value is unknown[] {
  if (!Array.isArray(value)) refuse(`${name} should be an array`);
}

/** Whether the browser can take the list as its own ICE servers. */
export const isValidIceServerList = (list: unknown): list is RTCIceServer[] =>
  Array.isArray(list) && list.length > 0 && list.every((server) => Boolean(server?.urls));

export function checkClientRoleOptions(options: { level?: unknown }): true {
  // Only undefined counts as not given; a level of 0 is checked and refused.
  if (options.level !== undefined) checkValidEnum(options.level, 'level', [1, 2]);
  return true;
}

export interface CustomReportItem {
  reportId: string;
  category: string;
  event: string;
  label: string;
  value: number;
}

export function checkValidCustomReport(report: CustomReportItem): void {
  // The minimum of 0 lets empty texts through, yet a missing field is still refused.
  for (const field of ['reportId', 'category', 'event', 'label'] as const)
    checkValidString(report[field], `params.${field}`, 0, 100, false);
  checkValidNumber(report.value, 'params.value', Number.MIN_SAFE_INTEGER, Number.MAX_SAFE_INTEGER, false);
}

export function checkValidChannelName(name: unknown): asserts name is string {
  checkValidString(name, 'channel name', 1, MAX_CHANNEL_NAME);
}

export function checkValidUid(uid: unknown): asserts uid is number | string {
  // Whatever isn't a text goes to the number check, so a missing id is refused there as out of
  // range.
  if (typeof uid === 'string') checkValidString(uid, 'uid');
  else checkValidNumber(uid, 'uid', 0, MAX_UINT32);
}

/** One relay. Ports may be missing: such a relay isn't offered over that protocol. */
export function checkTurnServer(server: unknown): asserts server is TurnServerEntry {
  // The `return` narrows the type for the lines below; a bare call wouldn't, as the constant
  // `refuse` has no type annotation of its own.
  if (typeof server !== 'object' || server === null) return refuse('turnServer should be a record');
  const { turnServerURL, username, password, udpport, tcpport } = server as Partial<TurnServerEntry>;
  checkValidString(turnServerURL, 'turnServerURL');
  checkValidString(username, 'username');
  checkValidString(password, 'password');
  // Port 0 passes, since it stands for a protocol that isn't offered.
  if (udpport !== undefined) checkValidNumber(udpport, 'udpport', 0, MAX_PORT);
  if (tcpport !== undefined) checkValidNumber(tcpport, 'tcpport', 0, MAX_PORT);
}

/** Fields may be missing, their defaults hold then. */
export function checkRetryConfig(config: Partial<RetryConfig>): void {
  const { timeout, timeoutFactor, maxRetryCount, maxRetryTimeout } = config;
  if (timeout !== undefined) checkValidNumber(timeout, 'timeout', 0, Infinity, false);
  if (timeoutFactor !== undefined) checkValidNumber(timeoutFactor, 'timeoutFactor', 0, 100, false);
  // Integers aren't demanded here because Infinity, the upper bound, would fail
  // `Number.isInteger`.
  if (maxRetryCount !== undefined) checkValidNumber(maxRetryCount, 'maxRetryCount', 1, Infinity, false);
  if (maxRetryTimeout !== undefined) checkValidNumber(maxRetryTimeout, 'maxRetryTimeout', 0, Infinity, false);
}
