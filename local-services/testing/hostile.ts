import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';

/** The words in quotes, and the fields that are read of a record, in all sources of a folder. */
export function wordsOf(folder: string): string[] {
  const root = path.join(import.meta.dirname, '..', folder);
  const files = readdirSync(root, { recursive: true, encoding: 'utf8' }).filter((name) =>
    name.endsWith('.ts'),
  );
  const words = files.flatMap((name) =>
    [
      ...readFileSync(path.join(root, name), 'utf8').matchAll(/(?<=['.{,] ?)[a-z]\w{1,30}(?=['\s,;:)}])/gi),
    ].map(String),
  );
  return [...new Set(words)];
}

const tower = (levels: number): unknown => {
  let value: unknown = 1;
  for (let i = 0; i < levels; i++) value = i % 2 ? [value] : { a: value };
  return value;
};

/** As many small records as there is room for: little to send, and long work to take apart. */
export const CROWD = Array<object>(200_000).fill({});

/** What no client sends: too long, too deep, of the wrong type, or odd. `words` are what may be expected there. */
export class Hostile {
  constructor(
    readonly random: () => number,
    private readonly words: string[],
  ) {}

  pick<T>(list: readonly T[]): T {
    return list[Math.floor(this.random() * list.length)]!;
  }

  text(): string {
    const odd = [
      '\\',
      '"',
      '\n',
      '\0',
      '\ud800',
      '\u202e',
      '../',
      '%',
      '[',
      '=',
      ' ',
      'a-',
      'm=video 9 x 1\r\n',
    ];
    const length = this.pick([0, 1, 30, 300, 5000, 20_000]);
    return this.random() < 0.5 ? this.pick(this.words) : this.pick(odd).repeat(length);
  }

  value(depth = 0): unknown {
    const made = [
      () => this.text(),
      () => this.text(),
      () => this.pick([0, 1, 2, -1, 0.5, 1e308, 2 ** 53, 4_294_967_296]),
      () => this.pick([null, true, false]),
      () => ({ toString: 1, valueOf: 1 }),
      () => JSON.parse('{"__proto__": {"a": 1}, "constructor": 1}') as unknown,
      () => tower(this.pick([3, 45, 120, 2000])),
      () => (depth ? [] : CROWD),
      () => Array.from({ length: this.pick([0, 1, 3, 200]) }, () => (depth < 2 ? this.value(depth + 1) : 1)),
      () => (depth < 2 ? this.record(this.words, depth + 1) : {}),
    ];
    return this.pick(made)();
  }

  record(fields: string[], depth = 0): Record<string, unknown> {
    const count = Math.floor(this.random() * 8);
    return Object.fromEntries(Array.from({ length: count }, () => [this.pick(fields), this.value(depth)]));
  }
}
