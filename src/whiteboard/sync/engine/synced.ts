import type { BoardUser } from '../../../wire/board';
import { isObserving, observe, touch, type Observer } from './batch';
import type { ClassInfo } from './declaration';
import { CHECKED, freeze } from './plain';

/** What executes now: an action, or a read of this client alone. An own action keeps its run for its re-runs. */
export interface Run {
  /** Member number of the author. */
  author: number;
  /** Only when a member enters: who it is. */
  user?: BoardUser;
  reads: boolean;
  /** The objects that it makes are called scope + "." + n. */
  scope: string;
  serial: number;
  /** What it made, in order. A re-run gets the same objects again. */
  made: Synced[];
  n: number;
  /** Object, slot, old value; object, slot, old value … */
  journal: unknown[];
  /** Objects of the previous connection's image, by identifier. */
  carried: ReadonlyMap<string, Synced> | null;
}

let run: Run | null = null;
let serial = 0;

export const isRunning = (): boolean => run !== null;

export function currentRun(): Run {
  if (!run) throw new Error('only inside an action');
  return run;
}

export const newRun = (author: number, scope: string, more: Partial<Run> = {}): Run => ({
  author,
  reads: false,
  scope,
  serial: ++serial,
  made: [],
  n: 0,
  journal: [],
  carried: null,
  ...more,
});

const OWN_FIELDS = new Set(['identifier', '$values', '$before', '$observers', '$madeBy', '$gone']);

/**
 * Base of every object of the replicated model. A class of the model is ordinary TypeScript whose state
 * stands in declared fields:
 *
 *     class RectangleShape extends Editable {
 *       declare state: ShapeState; // "declare" and no initial value: a class field would hide the synced one
 *       constructor(context: ApplianceManager, state: ShapeState) {
 *         super(context);
 *         this.state = state;
 *       }
 *     }
 *     declareClass({ classId: 25, clazz: RectangleShape, superClass: Editable, members: classes[25].members });
 *
 * Values are primitives, other synced objects, and plain lists and records, which are replaced and never
 * changed: `this.points = this.points.concat([point])`. `testing/small-model.ts` is a whole small model.
 */
export class Synced {
  declare readonly identifier: string;
  /** On the prototype. */
  declare readonly $class: ClassInfo;
  /** By slot. */
  declare $values: unknown[];
  /** The values when the running batch began; null when it hasn't touched them. */
  declare $before: unknown[] | null;
  declare $observers: (Observer | undefined)[] | null;
  /** Serial of the run that made it. */
  declare $madeBy: number;
  declare $gone: boolean;

  /** In a re-run this gives the object of the first run, emptied: whoever holds it needn't notice. */
  constructor() {
    if (!run) throw new Error('synced objects are made inside actions only');
    const info = (new.target.prototype as Synced).$class;
    if (info?.clazz !== new.target) throw new Error(`class ${new.target.name} is not declared`);
    const identifier = `${run.scope}.${run.n}`;
    const again = run.made[run.n] ?? run.carried?.get(identifier);
    const object = again?.$class === info ? again : initialize(this, identifier);
    if (!run.reads && (object !== this || info.holds >= 0)) touch(object, object.$values);
    object.$values = info.blank.slice();
    object.$madeBy = run.serial;
    run.made[run.n++] = object;
    // oxlint-disable-next-line no-constructor-return
    return object;
  }
}

export function initialize(object: Synced, identifier: string): Synced {
  Object.assign(object, {
    identifier,
    $values: [],
    $before: null,
    $observers: null,
    $madeBy: 0,
    $gone: false,
  });
  return object;
}

/** The getter of every synced field. Inside an action nobody observes. */
export function read(object: Synced, slot: number): unknown {
  if ((run === null || run.reads) && isObserving()) observe(object, slot);
  return object.$values[slot];
}

/** The setter of every synced field. */
export function write(object: Synced, slot: number, value: unknown): void {
  const old = object.$values[slot];
  if (old === value) return;
  if (!run) throw new Error(`field "${object.$class.slots[slot]}" written outside an action`);
  if (typeof value === 'number' && !Number.isFinite(value)) throw new Error('not a finite number');
  // What this very action made needs no way back.
  if (object.$madeBy !== run.serial) {
    if (run.reads) throw new Error(`field "${object.$class.slots[slot]}" written by a read`);
    touch(object);
    run.journal.push(object, slot, old);
  }
  object.$values[slot] = CHECKED ? freeze(value) : value;
}

/** Takes back what a journal tells, last write first. */
export function undo(journal: unknown[]): void {
  for (let i = journal.length - 3; i >= 0; i -= 3) {
    const object = journal[i] as Synced;
    touch(object);
    object.$values[journal[i + 1] as number] = journal[i + 2];
  }
  journal.length = 0;
}

/** A field without "declare" stands on the object itself, hides the synced one and reaches nobody. */
export function checkFields(object: Synced): void {
  for (const name of Object.keys(object))
    if (!OWN_FIELDS.has(name))
      throw new Error(`field "${name}" of ${object.$class.clazz.name} is not synced: write "declare"`);
}

/** One action: whole or not at all. */
export function execute<T>(next: Run, work: () => T): T {
  const outer = run;
  run = next;
  next.n = 0;
  try {
    const result = work();
    if (CHECKED) for (let i = 0; i < next.n; i++) checkFields(next.made[i]!);
    return result;
  } catch (error) {
    undo(next.journal);
    throw error;
  } finally {
    run = outer;
  }
}
