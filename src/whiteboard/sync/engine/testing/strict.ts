import { isRunning } from '../synced';

/**
 * For tests: what an action must not touch throws while one runs. Every client has to come to the same
 * result, now and in each re-run, so the model has no clock, no chance, no page and no network. Of
 * `Math` it has only what gives the same last digit in every browser.
 */
const EXACT = new Set([
  'abs',
  'ceil',
  'floor',
  'round',
  'trunc',
  'sign',
  'min',
  'max',
  'sqrt',
  'imul',
  'fround',
]);

const GLOBALS =
  'Date performance crypto setTimeout setInterval queueMicrotask requestAnimationFrame fetch Intl document window navigator localStorage'.split(
    ' ',
  );

function forbid(owner: object, name: string): void {
  const found = Object.getOwnPropertyDescriptor(owner, name);
  if (!found?.configurable) return;
  const value: unknown = found.get ? undefined : found.value;
  Object.defineProperty(owner, name, {
    configurable: true,
    get(this: unknown): unknown {
      if (isRunning()) throw new Error(`"${name}" inside an action`);
      return found.get ? found.get.call(this) : value;
    },
    set(this: unknown, next: unknown) {
      Object.defineProperty(this, name, { configurable: true, writable: true, value: next });
    },
  });
}

/** Once for each test process. */
export function strict(): void {
  for (const name of GLOBALS) forbid(globalThis, name);
  for (const name of Object.getOwnPropertyNames(Math))
    if (typeof Math[name as keyof Math] === 'function' && !EXACT.has(name)) forbid(Math, name);
  forbid(String.prototype, 'localeCompare');
}
