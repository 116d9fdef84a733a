/** Dotted keys of room properties. Service and client follow them alike, or their rooms would drift apart. */

type RoomPropertyRecord = Record<string, unknown>;

/** Names that reach behind a record into what all records share. */
const FORBIDDEN = new Set(['__proto__', 'constructor', 'prototype']);

const isRecord = (value: unknown): value is RoomPropertyRecord => typeof value === 'object' && value !== null;

/** Whether a dotted key may be followed: keys come from the network. */
export const isSafePath = (key: string): boolean => !key.split('.').some((name) => FORBIDDEN.has(name));

/** Sets a value at a dotted key and makes the levels that are missing. Changes `target`. */
export function setAtPath(target: RoomPropertyRecord, key: string, value: unknown): void {
  const names = key.split('.');
  const last = names.pop() ?? key;
  let level = target;
  for (const name of names) {
    const next = Object.hasOwn(level, name) ? level[name] : undefined;
    level = isRecord(next) ? next : ((level[name] = {}) as RoomPropertyRecord);
  }
  level[last] = value;
}
