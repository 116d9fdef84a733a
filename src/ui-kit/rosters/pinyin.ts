import { useEffect, useReducer } from 'react';

const CHINESE = /[\u4e00-\u9fa5]/;
const READS_AS_ITSELF = /[a-z0-9]/i;

type Lookup = (character: string) => string[];

let lookup: Lookup | undefined;
let loading: Promise<void> | undefined;

/** The dictionary is large: it comes with the first Chinese name. */
const load = async () => {
  const { polyphonic } = await import('pinyin-pro');
  lookup = (character) =>
    polyphonic(character, { type: 'array', toneType: 'none', nonZh: 'removed' })[0] ?? [];
};

/** Lists are sorted with every drawing, while names hardly ever change. */
const keys = new Map<string, string>();

const keyOf = (name: string, readingsOf: Lookup) =>
  Array.from(name, (character) =>
    READS_AS_ITSELF.test(character) ? character : readingsOf(character).join(','),
  ).join(',');

/** What a name is sorted by: the pinyin of a Chinese one, with all readings of each character. */
export function pinyinName(name: string): string {
  if (!lookup || !CHINESE.test(name)) return name;
  const known = keys.get(name) ?? keyOf(name, lookup);
  keys.set(name, known);
  return known;
}

export function loadPinyin(): Promise<void> {
  loading ??= load().catch((error: unknown) => {
    loading = undefined;
    throw error;
  });
  return loading;
}

/** Draws a list again once its Chinese names can be sorted by pinyin. */
export function usePinyin(names: string[]): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const isNeeded = !lookup && names.some((name) => CHINESE.test(name));
  useEffect(() => {
    if (!isNeeded) return;
    loadPinyin().then(redraw, (error: unknown) => console.error('names are not sorted by pinyin', error));
  }, [isNeeded]);
}
