import { expect, it } from 'vitest';
import { isSameTile } from './same-tile';

it.each([
  ['the same', { uid: 'amy', stars: 1 }, { stars: 1, uid: 'amy' }, true],
  ['another value', { uid: 'amy', stars: 1 }, { uid: 'amy', stars: 2 }, false],
  ['another property in the place of an undefined one', { title: undefined }, { lang: 'en' }, false],
])('%s', (_, before, now, isSame) => {
  expect(isSameTile(before, now)).toBe(isSame);
});
