import { pinyinName } from './pinyin';
import type { RosterRow } from './roster-props';

const DIGIT_FIRST = /^[0-9]/;

/** Podium first, names that begin with a digit last, and by name in between. */
export function sortRosterRows<R extends RosterRow>(rows: R[]): (R & { pinyinName: string })[] {
  const rankOf = ({ onPodium, name }: RosterRow) => (onPodium ? 0 : 2) + (DIGIT_FIRST.test(name) ? 1 : 0);
  // Code units, not a locale's order: every viewer sees the same list.
  const order = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0);
  return rows
    .map((row) => ({ ...row, pinyinName: pinyinName(row.name) }))
    .sort((one, other) => rankOf(one) - rankOf(other) || order(one.pinyinName, other.pinyinName));
}
