/*
 * Checks which unseen characters a name loses, and which it keeps because its script or emoji
 * needs them.
 */
import { expect, test } from 'vitest';
import { plainName } from './plain-name';

test.each([
  ['unseen characters', 'Ms\u200B Mil\u00ADler\uFEFF\u3164', 'Ms Miller'],
  ['a joiner between letters that need none', 'M\u200Ds\uFE0F\u200D Miller', 'Ms Miller'],
  ['a reversed name', '\u202EnnA\u202C', 'nnA'],
  ['line breaks and blanks', ' Ann\n\n\u00A0Lee\t\u2800', 'Ann Lee'],
  ['nothing that is seen', '\u2063\u200E \u2066', ''],
])('%s', (_name, given, plain) => expect(plainName(given)).toBe(plain));

// Several of these hold joiners or variation selectors between characters that are neither Latin
// nor Han, where removal would change the spelling.
test.each(['Zoë O’Neill-Åberg', '王小明', 'علی‌رضا', 'क्‍षमा', 'Amy ❤️‍🔥 👩🏽‍🏫'])('%s stays as it is', (name) =>
  expect(plainName(name)).toBe(name),
);
