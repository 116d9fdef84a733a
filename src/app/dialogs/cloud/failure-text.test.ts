import { afterEach, expect, it } from 'vitest';
import { REASONS } from '../../../../local-services/files/conversion/job';
import { changeLanguage } from '../../../ui-kit/i18n/translator';
import { failureText, mayPass } from './failure-text';

afterEach(() => changeLanguage('en'));

it("has Chinese words for the converter's reasons, and passes on one that it doesn't know", () => {
  changeLanguage('zh');
  const reasons = Object.values(REASONS)
    // The disk asks for no conversion of other kinds.
    .filter((reason) => reason !== REASONS.unknownKind)
    .map((reason) => (typeof reason === 'string' ? reason : reason(7 as never)));
  expect(reasons.filter((reason) => !/\p{Script=Han}/u.test(failureText(new Error(reason))))).toEqual([]);
  expect(failureText(new Error(REASONS.noFont(7)))).toContain('第 7 页');
  expect(failureText(new Error('Out of paper'))).toBe('Out of paper');
  expect(mayPass(new Error('Out of paper'))).toBe(true);
  // Chromium's words for a file that was saved anew since it was chosen.
  expect(mayPass(new Error('The requested file could not be read, typically due to …'))).toBe(false);
});
