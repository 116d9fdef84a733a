/*
 * Works out the numbers of a body's numbered paragraphs and writes them in the scheme asked for.
 * bulletInfoOf walks the paragraphs in order with one fresh counter, since each number depends on
 * those before it; autoNumberBulletChar later turns a number into its text.
 */
import { paragraphStyleOf } from '../style';
import type { XMLNode } from '../xml';

/** The highest first number that the format allows. */
const HIGHEST_START = 32767;

/**
 * Must stay in falling order with the pairs such as cm and iv included, as roman takes the first
 * value that fits.
 */
const ROMAN = Object.entries({
  m: 1000,
  cm: 900,
  d: 500,
  cd: 400,
  c: 100,
  xc: 90,
  l: 50,
  xl: 40,
  x: 10,
  ix: 9,
  v: 5,
  iv: 4,
  i: 1,
});

/**
 * Takes off the largest value and goes on with the rest: 14 gives x, then 4 gives iv, so xiv. At 0
 * nothing fits and the recursion ends.
 */
function roman(number: number): string {
  const [letters, worth] = ROMAN.find(([, value]) => value <= number) ?? [];
  return worth ? letters + roman(number - worth) : '';
}

/** After z comes aa, bb. */
const alphabetic = (number: number) =>
  String.fromCharCode(97 + ((number - 1) % 26)).repeat(Math.ceil(number / 26));

function chinese(number: number): string {
  if (number > 99) return String(number);
  // The leading space stands for zero and is trimmed away, so 20 ends after its ten. A single ten
  // has no digit before it: 13 is 十三, 25 is 二十五.
  const digit = (value: number) => ' 一二三四五六七八九'[value]!.trim();
  const tens = Math.floor(number / 10);
  return (tens > 1 ? digit(tens) : '') + (tens ? '十' : '') + digit(number % 10);
}

const circled = (first: string, count: number) => (number: number) =>
  number <= count ? String.fromCharCode(first.charCodeAt(0) + number - 1) : String(number);

/**
 * The first matching prefix wins, so circleNumWdBlack has to come before circleNum.
 */
const SCRIPTS: [prefix: string, write: (number: number) => string][] = [
  ['alphaLc', alphabetic],
  ['alphaUc', (number) => alphabetic(number).toUpperCase()],
  ['romanLc', roman],
  ['romanUc', (number) => roman(number).toUpperCase()],
  ['circleNumWdBlack', circled('❶', 10)],
  ['circleNum', circled('①', 20)],
  ['ea1', chinese],
];

/** A number in a scheme such as "alphaLcParenR". */
export function autoNumberBulletChar(number: number, scheme: string): string {
  // Unknown schemes get plain digits. Numbers below 1 are written as 1, because letters and Roman
  // numerals would come out empty.
  const text = (SCRIPTS.find(([prefix]) => scheme.startsWith(prefix))?.[1] ?? String)(Math.max(number, 1));
  if (scheme.endsWith('ParenBoth')) return `(${text})`;
  if (scheme.endsWith('ParenR')) return `${text})`;
  // Has to be tested before Period, which also matches the end of this name.
  if (scheme.endsWith('DbPeriod')) return `${text}．`;
  return scheme.endsWith('Period') ? `${text}.` : text;
}

/** Counts the numbered paragraphs of a body. A list goes on across deeper paragraphs, and ends at any other. */
export class BuIndexCounter {
  private lists: ({ kind: string; number: number } | undefined)[] = [];

  /**
   * Levels 0, 1, 1, 0 with a start of 1 give 1, 1, 2, 2. The earlier entry is read before the
   * reset drops it along with all deeper lists, so the next paragraph on level 1 starts afresh.
   */
  next(level: number, scheme: string, startAt: number): number {
    const kind = `${scheme} ${startAt}`;
    const before = this.lists[level];
    const number = before?.kind === kind ? before.number + 1 : startAt;
    this.reset(level);
    this.lists[level] = { kind, number };
    return number;
  }

  /**
   * Lists on levels above fromLevel go on.
   */
  reset(fromLevel = 0): void {
    this.lists = this.lists.slice(0, fromLevel);
  }
}

export interface BulletInfo {
  /** The paragraph's place in its body, from 0, and how many there are. */
  order: number;
  count: number;
  number?: number;
}

/**
 * A field counts even when its stored text is empty, since its text may be computed.
 */
export const hasText = (paragraph: XMLNode): boolean =>
  paragraph.elements.some((run) => run.name === 'a:fld' || run.childElementOptional('a:t')?.text);

export function bulletInfoOf(paragraphs: XMLNode[]): BulletInfo[] {
  const counter = new BuIndexCounter();
  return paragraphs.map((paragraph, order) => {
    const { bullet, level } = paragraphStyleOf(paragraph);
    const info: BulletInfo = { order, count: paragraphs.length };
    if (bullet?.name !== 'a:buAutoNum') counter.reset(level);
    else if (hasText(paragraph)) {
      // A numbered paragraph without text gets no number, yet doesn't end the list either.
      const startAt = Math.min(bullet.attr.getNumber('startAt', 1), HIGHEST_START);
      info.number = counter.next(level, bullet.attr.getString('type', ''), startAt);
    }
    return info;
  });
}
