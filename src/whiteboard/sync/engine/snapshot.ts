import { touch } from './batch';
import { classWithId, type ClassInfo } from './declaration';
import { pack, tryUnpacking, unpack } from './packing';
import { CHECKED, freeze } from './plain';
import { initialize, Synced } from './synced';

/**
 * A snapshot has one row for each object that can be reached from the root: class id, identifier, the
 * slots whose values hold marks, and the values by slot. The root is row 0. Half the slots of a shape are
 * empty, so `null` in a marked slot is short for the mark of an absent value.
 */
export type SnapshotRow = [classId: number, identifier: string, marked: number[], ...values: unknown[]];

/** The state at one moment. Values are never changed, so its text can be written while drawing goes on. */
export interface Capture {
  objects: Synced[];
  values: unknown[][];
}

/** Rows that are written at once: a few milliseconds. */
const ROWS_IN_SLICE = 100;

/** Everything that can be reached from an object, itself first. */
export function reachable(root: Synced): Synced[] {
  const found = [root];
  const seen = new Set(found);
  const visit = (value: unknown): void => {
    if (typeof value !== 'object' || value === null) return;
    if (!(value instanceof Synced)) {
      for (const item of Array.isArray(value) ? (value as unknown[]) : Object.values(value)) visit(item);
    } else if (!seen.has(value)) {
      seen.add(value);
      found.push(value);
    }
  };
  for (const { $class, $values } of found)
    for (let slot = 0; slot < $values.length; slot++) if (!$class.data.has(slot)) visit($values[slot]);
  return found;
}

export function capture(root: Synced): Capture {
  const objects = reachable(root);
  return { objects, values: objects.map((object) => object.$values.slice()) };
}

function rowOf({ $class, identifier }: Synced, values: unknown[], row: (object: object) => number): string {
  const marked: number[] = [];
  const packed = values.map((value, slot) => {
    const next = value === undefined ? null : pack(value, { row });
    if (next !== value) marked.push(slot);
    return next;
  });
  return JSON.stringify([$class.id, identifier, marked, ...packed] satisfies SnapshotRow);
}

/** The snapshot's JSON, piece by piece. */
export function* writeSnapshot({ objects, values }: Capture): Generator<string> {
  const rows = new Map<object, number>(objects.map((object, i) => [object, i]));
  const row = (object: object) => {
    const found = rows.get(object);
    if (found === undefined) throw new Error('a field of pure data holds a synced object');
    return found;
  };
  for (let from = 0; from < objects.length; from += ROWS_IN_SLICE) {
    const slice = objects.slice(from, from + ROWS_IN_SLICE);
    const texts = slice.map((object, i) => rowOf(object, values[from + i]!, row));
    yield (from ? ',' : '[') + texts.join(',');
  }
  yield ']';
}

/** Several times quicker than a rest element, which counts with thousands of rows. */
const valuesOf = (row: SnapshotRow): unknown[] => row.slice(3);

function place(info: ClassInfo, identifier: string, carried: ReadonlyMap<string, Synced> | null): Synced {
  const known = carried?.get(identifier);
  if (known?.$class === info) return known;
  return initialize(Object.create(info.clazz.prototype as object) as Synced, identifier);
}

/** Gives the root. Objects that `carried` knows are the same again, so their observers stay with them. */
export function loadSnapshot(rows: SnapshotRow[], carried: ReadonlyMap<string, Synced> | null): Synced {
  const objects = rows.map(([classId, identifier]) => place(classWithId(classId), identifier, carried));
  const objectAt = (n: number) => objects[n]!;
  rows.forEach((row, i) => {
    const object = objects[i]!;
    const [, , marked] = row;
    const values = valuesOf(row);
    for (const slot of marked) values[slot] = unpack(values[slot], objectAt) ?? undefined;
    touch(object, object.$values);
    object.$values = CHECKED ? values.map(freeze) : values;
    object.$madeBy = 0;
  });
  if (!objects[0]) throw new Error('the snapshot is empty');
  return objects[0];
}

/** Tries what `loadSnapshot` would do, and changes nothing: a load that fails half way can't be taken back. */
export function isLoadable(snapshot: unknown, root: unknown): boolean {
  const rows = snapshot as SnapshotRow[];
  const rowAt = (n: number): object => {
    if (!Array.isArray(rows[n])) throw new Error(`no row ${n}`);
    return rows[n];
  };
  const isSound = (row: SnapshotRow): boolean => {
    const [classId, identifier, marked] = row;
    const values = valuesOf(row);
    for (const slot of marked) tryUnpacking(values[slot], rowAt);
    return typeof identifier === 'string' && values.length === classWithId(classId).blank.length;
  };
  try {
    return classWithId(rows[0]![0]).clazz === root && rows.every(isSound);
  } catch {
    return false;
  }
}
