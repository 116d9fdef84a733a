import { copy, isRecord, MAX_DEPTH } from './plain';

/**
 * Plain data through JSON without loss. What JSON can't tell travels under a mark:
 * `{$: 0}` an absent value, `{$: 1, v}` a record that has a key "$" itself, and in snapshots only
 * `{$: 2, n}` the object of row n and `{$: 3, v}` a number that JSON has no text for.
 */
const ABSENT = 0;
const ESCAPED = 1;
const REFERENCE = 2;
const NUMBER = 3;

export interface Packing {
  /** Row of an object; snapshots only. */
  row(value: object): number;
}

function packNumber(value: number, snapshot: Packing | undefined): unknown {
  if (Number.isFinite(value)) return value;
  if (!snapshot) throw new TypeError(`not a finite number: ${value}`);
  return { $: NUMBER, v: String(value) };
}

/** A copy only when an item needs a mark. Holes of a list count as absent values. */
function packItems<T extends object>(value: T, pack: (item: unknown) => unknown): T {
  const items = value as Record<string, unknown>;
  let packed: Record<string, unknown> | undefined;
  for (const key of Array.isArray(value) ? value.keys() : Object.keys(value)) {
    const next = pack(items[key]);
    if (next === items[key]) continue;
    packed ??= (Array.isArray(value) ? Array.from(value as unknown[]) : { ...value }) as typeof items;
    packed[key] = next;
  }
  return (packed as T | undefined) ?? value;
}

/** The very value when nothing in it needs a mark. Throws at what is no plain data. */
export function pack(value: unknown, snapshot?: Packing, depth = 0): unknown {
  if (value === undefined) return { $: ABSENT };
  if (value === null || typeof value === 'string' || typeof value === 'boolean') return value;
  if (typeof value === 'number') return packNumber(value, snapshot);
  if (!snapshot && depth > MAX_DEPTH) throw new TypeError('data is nested too deeply');
  const item = (inner: unknown) => pack(inner, snapshot, depth + 1);
  if (Array.isArray(value)) return packItems(value, item);
  if (isRecord(value)) {
    const packed = packItems(value, item);
    return Object.hasOwn(value, '$') ? { $: ESCAPED, v: packed } : packed;
  }
  if (snapshot && typeof value === 'object') return { $: REFERENCE, n: snapshot.row(value) };
  throw new TypeError(`not plain data: ${typeof value}`);
}

export type Unpacking = (row: number) => object;

function unmark(marked: Record<string, unknown>, objects: Unpacking | undefined, depth: number): unknown {
  if (marked.$ === ABSENT) return undefined;
  if (marked.$ === ESCAPED && isRecord(marked.v)) return unpackItems(marked.v, objects, depth);
  if (objects && marked.$ === REFERENCE) return objects(marked.n as number);
  if (objects && marked.$ === NUMBER) return Number(marked.v);
  throw new TypeError('unknown mark');
}

function unpackItems<T extends object>(value: T, objects: Unpacking | undefined, depth: number): T {
  if (!objects && depth > MAX_DEPTH) throw new TypeError('data is nested too deeply');
  const items = value as Record<string, unknown>;
  for (const key of Object.keys(items)) {
    if (key === '__proto__') throw new TypeError('forbidden key');
    const item = items[key];
    if (typeof item === 'object') items[key] = unpack(item, objects, depth + 1);
  }
  return value;
}

/** Takes what `JSON.parse` has just made, and changes it in place: large arguments come with each stroke. */
export function unpack(value: unknown, objects?: Unpacking, depth = 0): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (!Array.isArray(value) && Object.hasOwn(value, '$'))
    return unmark(value as Record<string, unknown>, objects, depth);
  return unpackItems(value, objects, depth);
}

/** Throws where `unpack` would, and changes nothing. Most marks hold nothing that would need a copy. */
export function tryUnpacking(value: unknown, objects: Unpacking): void {
  const isBare = isRecord(value) && (value.$ === ABSENT || value.$ === REFERENCE);
  unpack(isBare ? value : copy(value), objects);
}
