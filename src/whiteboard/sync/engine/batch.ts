import type { IAtom } from 'mobx';
import { same } from './plain';
import type { Synced } from './synced';
import { StateObserverAdapter as adapter } from './toolkit/observer-adapter';

/**
 * Observers of synced fields hear once, at the end of a batch, and only of what then differs from its
 * beginning. Taking actions back and running them again wakes nobody when the outcome is the same.
 */

/** What every observer of one field shares; made when a reaction first reads the field. */
export type Observer = IAtom;

let touched: Synced[] = [];
let depth = 0;
let flushes = 0;

export const { isObserving } = adapter;

export function observe(object: Synced, slot: number): void {
  ((object.$observers ??= [])[slot] ??= adapter.create(object)).reportObserved();
}

/** To be called before the values of an object change. */
export function touch(object: Synced, values?: unknown[]): void {
  if (object.$before !== null) return;
  object.$before = values ?? object.$values.slice();
  touched.push(object);
}

/** Grows with each batch that wrote something. */
export const countOfChanges = (): number => flushes;

export function batch<T>(work: () => T): T {
  depth++;
  try {
    return work();
  } finally {
    if (--depth === 0 && touched.length) flush();
  }
}

let isOwn = false;

/** For what this client's user does: who hears of a change can tell it from those of others. */
export function ownChange<T>(work: () => T): T {
  const wasOwn = isOwn;
  isOwn = true;
  try {
    return work();
  } finally {
    isOwn = wasOwn;
  }
}

export const isOwnChange = (): boolean => isOwn;

/** Notes who left and who joined a container's list; what both ends share is skipped. */
function moved(before: unknown, now: unknown, left: Set<Synced>, came: Set<Synced>): void {
  if (before === now) return;
  const old = (before ?? []) as Synced[];
  const list = (now ?? []) as Synced[];
  let start = 0;
  while (start < old.length && old[start] === list[start]) start++;
  let end = 0;
  while (end < old.length - start && old[old.length - 1 - end] === list[list.length - 1 - end]) end++;
  for (const object of old.slice(start, old.length - end)) left.add(object);
  for (const object of list.slice(start, Math.max(start, list.length - end))) came.add(object);
}

/** The flag has no slot of its own: its observer stands behind those of the values. */
const goneSlot = (object: Synced): number => object.$class.slots.length;

function setGone(object: Synced, gone: boolean): void {
  if (object.$gone === gone) return;
  object.$gone = gone;
  object.$observers?.[goneSlot(object)]?.reportChanged();
}

/** Whether an object still belongs to its model. What was removed keeps its values but is drawn no more. */
export function isPilvoWrappedObjectAccessible(object: Synced): boolean {
  if (isObserving()) observe(object, goneSlot(object));
  return !object.$gone;
}

function report(object: Synced): void {
  const before = object.$before!;
  object.$before = null;
  object.$observers?.forEach((observer, slot) => {
    if (observer && !same(before[slot], object.$values[slot])) observer.reportChanged();
  });
}

function flush(): void {
  const list = touched;
  touched = [];
  flushes++;
  // One action may take a component out of one container and put it into another.
  const left = new Set<Synced>();
  const came = new Set<Synced>();
  for (const { $class, $before, $values } of list)
    if ($class.holds >= 0) moved($before![$class.holds], $values[$class.holds], left, came);
  adapter.observeUpdate(() => {
    for (const object of left) if (!came.has(object)) setGone(object, true);
    for (const object of came) setGone(object, false);
    for (const object of list) report(object);
  });
}
