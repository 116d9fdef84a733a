import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { logDatabase } from './kept-lines';
import { LogDatabase } from './log-database';
import { EduLogger } from './logger';

const kept = async () => (await logDatabase.logs.toArray()).map(({ content }) => content);

beforeAll(() => {
  for (const method of ['log', 'warn', 'debug'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
});
afterEach(() => {
  EduLogger.releaseConsole();
  return logDatabase.logs.clear();
});

test('every console line is kept once, without its secrets, and taken out once', async () => {
  EduLogger.init('app');
  EduLogger.init('app');
  console.log('a', ['b', 'c']);
  console.warn(Symbol('odd'), Object.create(null));
  EduLogger.info('joined ', { rtcToken: 's3cret' }, '{"userToken":"s3cret"}');
  await vi.waitFor(async () => expect(await kept()).toHaveLength(3));

  const [list, odd, line] = await kept();
  expect([list, odd]).toEqual(['["abc"]', '["Symbol(odd)[object Object]"]']);
  expect(line).toMatch(
    /^\["\d\d:\d\d:\d\d:\d{1,3} %cOrvanaEdu-SDK \[INFO\]: color: #99CC99; font-weight: bold;joined /,
  );
  expect(line).not.toContain('s3cret');

  expect(await logDatabase.resetByKeys(0)).toEqual([[]]);
  const [taken] = await logDatabase.readAndDeleteBy(Date.now());
  expect(taken).toHaveLength(3);
  expect(await kept()).toEqual([]);
});

test('the console is given back, and what the page has put around it meanwhile stays', async () => {
  const { info, debug } = console;
  EduLogger.init('app');
  const hooked = console.debug;
  const ofThePage = (console.debug = (...args: unknown[]) => hooked(...args));
  EduLogger.releaseConsole();
  expect([console.info, console.debug]).toEqual([info, ofThePage]);
  console.debug('between two classes');

  EduLogger.init('app');
  console.debug('in the next class');
  await expect.poll(kept).toEqual(['["in the next class"]']);
  EduLogger.releaseConsole();
  console.debug = debug;
});

test('only the newest lines are kept, also of what earlier visits left', async () => {
  // 100 bytes each, in fewer letters.
  const line = (n: number) => `${n}`.padStart(4, '0') + '课'.repeat(32);
  const numbers = async () => (await kept()).map((content) => parseInt(content));
  await logDatabase.logs.bulkAdd(
    [1, 2, 3, 4, 5].map((n) => ({ content: line(n), created_at: n, timestamp: '' })),
  );
  const small = new LogDatabase(300);
  await small.keep({ type: 'log', data: line(6) });
  expect(await numbers()).toEqual([4, 5, 6]);
  await small.keep({ type: 'log', data: line(7) });
  expect(await numbers()).toEqual([5, 6, 7]);
  small.close();
});
