/**
 * Plain data: what fields of synced objects hold besides references to each other, and what travels as
 * arguments. Everything that is neither a list nor a record counts by its identity.
 */

/** The checks that cost time run in development and tests only. */
export const CHECKED = import.meta.env.DEV;

/** Deeper data is refused in arguments: a peer could else end another member's stack. */
export const MAX_DEPTH = 64;

type PlainRecord = Record<string, unknown>;

export function isRecord(value: unknown): value is PlainRecord {
  if (typeof value !== 'object' || value === null) return false;
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

/** Deeply, but not into synced objects. */
export function freeze<T>(value: T): T {
  if ((Array.isArray(value) || isRecord(value)) && !Object.isFrozen(value))
    for (const item of Object.values(Object.freeze(value))) freeze(item);
  return value;
}

/** Lists are compared from the end, where they change most. */
function sameLists(a: readonly unknown[], b: readonly unknown[]): boolean {
  if (a.length !== b.length) return false;
  for (let i = a.length - 1; i >= 0; i--) if (!same(a[i], b[i])) return false;
  return true;
}

/** The order of keys counts: lists on the screen follow it. */
function sameRecords(a: PlainRecord, b: PlainRecord): boolean {
  const keys = Object.keys(a);
  const others = Object.keys(b);
  return keys.length === others.length && keys.every((key, i) => key === others[i] && same(a[key], b[key]));
}

/** Plain data by content, anything else by identity. */
export function same(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (Array.isArray(a)) return Array.isArray(b) && sameLists(a, b);
  return isRecord(a) && isRecord(b) && sameRecords(a, b);
}

/** A copy that its receiver may change. */
export function copy<T>(value: T): T {
  if (Array.isArray(value)) return value.map(copy) as T;
  if (!isRecord(value)) return value;
  const made: PlainRecord = { ...value };
  for (const key of Object.keys(made)) if (typeof made[key] === 'object') made[key] = copy(made[key]);
  return made as T;
}
