import { afterEach, expect, test, vi } from 'vitest';
import { logDatabase } from '../setup';
import { EduLogger } from './logger';

const kept = async () => (await logDatabase.logs.toArray()).map(({ content }) => content);

afterEach(() => logDatabase.logs.clear());

test('every console line is kept once, without its secrets, and taken out once', async () => {
  EduLogger.init();
  EduLogger.init();
  console.log('a', ['b', 'c']);
  console.warn(Symbol('odd'), Object.create(null));
  EduLogger.info('joined ', { rtcToken: 's3cret' }, '{"userToken":"s3cret"}');
  await vi.waitFor(async () => expect(await kept()).toHaveLength(3), 5000);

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
