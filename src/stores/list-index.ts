/** Where two versions of a list differ: what lies between their common beginning and their common end. */
export function difference<T>(
  before: readonly T[],
  after: readonly T[],
): { start: number; gone: T[]; come: T[] } {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start++;
  let end = 0;
  while (end < shorter - start && before[before.length - 1 - end] === after[after.length - 1 - end]) end++;
  const changed = (list: readonly T[]) => list.slice(start, list.length - end);
  return { start, gone: changed(before), come: changed(after) };
}

/**
 * Finds records by key in a list that is replaced after every change. A message changes one record of
 * hundreds, so only what differs from the last list is taken in.
 */
export class ListIndex<T> {
  private list: readonly T[] = [];
  private readonly byKey = new Map<string, T[]>();

  constructor(private readonly keyOf: (record: T) => string) {}

  /** The first one in the list. */
  find(list: readonly T[], key: string): T | undefined {
    if (list !== this.list) this.follow(list);
    const found = this.byKey.get(key) ?? [];
    return found.length > 1 ? list.find((record) => found.includes(record)) : found[0];
  }

  private follow(list: readonly T[]): void {
    const { gone, come } = difference(this.list, list);
    for (const record of gone) this.drop(record);
    for (const record of come) this.byKey.set(this.keyOf(record), [...this.under(record), record]);
    this.list = list;
  }

  private drop(record: T): void {
    const others = this.under(record).filter((each) => each !== record);
    if (others.length) this.byKey.set(this.keyOf(record), others);
    else this.byKey.delete(this.keyOf(record));
  }

  private under(record: T): T[] {
    return this.byKey.get(this.keyOf(record)) ?? [];
  }
}
