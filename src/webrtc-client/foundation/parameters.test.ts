/*
 * Writes settings through `setParameter` and reads them back, to show which keys are accepted.
 */
import { expect, test } from 'vitest';
import { getParameter, SdkParameters, setParameter } from './parameters';

test('only keys that the table has are written', () => {
  setParameter('MAX_UPLOAD_CACHE', 7);
  setParameter('JOIN_EXTEND', 'x');
  setParameter('NAME', 'y');
  // `__proto__` and `toString` are inherited, not own keys, so they count as unknown.
  setParameter('__proto__', {});
  setParameter({ 'rtc.report_app_scenario': {} });
  expect([SdkParameters.MAX_UPLOAD_CACHE, getParameter('JOIN_EXTEND')]).toEqual([7, 'x']);
  expect([getParameter('NAME'), getParameter('toString')]).toEqual([undefined, undefined]);
});
