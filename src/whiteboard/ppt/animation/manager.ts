/*
 * Holds the latest values for each key and keeps working them out apart from announcing them.
 * `update` asks the mergers and marks the keys whose values differ; `tell` then calls the
 * listeners of the marked keys. Marks gather over several updates until `tell` runs.
 */
import type { ShapeAnimeMerger, TimeOfTrack } from './merger';
import type { AnimatedValues } from './values';

/** The present values of every target of a slide. Only who draws a target that has changed is told. */
export class AnimationManager {
  private readonly values = new Map<string, AnimatedValues>();
  private readonly listeners = new Map<string, Set<() => void>>();
  private readonly changed = new Set<string>();

  constructor(
    private readonly mergers: ReadonlyMap<string, ShapeAnimeMerger>,
    private readonly timeOf: TimeOfTrack,
  ) {
    for (const [key, merger] of mergers) this.values.set(key, merger.valuesAt(timeOf));
  }

  /** The same object for as long as nothing in it changes. */
  valuesOf(key: string): AnimatedValues | undefined {
    return this.values.get(key);
  }

  subscribe(key: string, listener: () => void): () => void {
    const listeners = this.listeners.get(key) ?? new Set();
    this.listeners.set(key, listeners.add(listener));
    return () => listeners.delete(listener);
  }

  update(keys: Iterable<string> = this.mergers.keys()): void {
    for (const key of keys) {
      const [before, now] = [this.values.get(key), this.mergers.get(key)?.valuesAt(this.timeOf)];
      if (!now || (before && alike(before, now))) continue;
      this.values.set(key, now);
      this.changed.add(key);
    }
  }

  readonly tell = (): void => {
    // Copied and cleared before any listener runs, so a key that changes during the calls stays
    // marked for the next `tell`.
    const keys = [...this.changed];
    this.changed.clear();
    for (const key of keys) for (const listener of this.listeners.get(key) ?? []) listener();
  };
}

/**
 * Compares over the keys of both sides, so a value that has come or gone counts too: { opacity:
 * 0.5 } differs from {}.
 */
function alike(a: AnimatedValues, b: AnimatedValues): boolean {
  const keys = Object.keys({ ...a, ...b }) as (keyof AnimatedValues)[];
  return keys.every((key) => a[key] === b[key]);
}
