/*
 * Feeds `redact` secrets in the shapes that a log line may have, then ordinary values, very long
 * texts and objects that are hard to read.
 */
import { expect, test } from 'vitest';
import { redact } from './redact';

/**
 * Has no quote, backslash, `&`, `#` or blank, at which the patterns end a value, so it is hidden
 * whole or not at all.
 */
const SECRET = 'k3y-secret';

test.each([
  ['a token field', { rtcToken: SECRET, token: SECRET, 'x-orvana-token': SECRET }],
  ['storage keys', { oss: { accessKey: SECRET, secretKey: SECRET, accessKeySecret: SECRET } }],
  ['media encryption', { mediaOptions: { encryptionConfig: { key: SECRET, mode: 1 } } }],
  ['JSON text', JSON.stringify({ user: { rtmToken: SECRET }, encryptionConfig: { key: SECRET, mode: 1 } })],
  ['JSON text, mode first', JSON.stringify({ mode: 1, key: SECRET })],
  ['JSON text within JSON text', JSON.stringify({ body: JSON.stringify({ token: SECRET }) })],
  ['a signed address', `https://store/a.zip?OSSAccessKeyId=${SECRET}&Signature=${SECRET}&x=1`],
  ['lists', [[{ preSignedUrl: SECRET }]]],
])('%s loses its secret', (_what, value) => {
  expect(JSON.stringify(redact(value))).not.toContain(SECRET);
});

test('everything else stays, and the original is untouched', () => {
  // Near misses: `key` is secret only beside `mode`, and `tokens` doesn't end in a secret word.
  const value = { key: 'a', tokens: 3, list: [{ name: 'amy' }], text: '{"key":"a","name":"b"}', none: null };
  expect(redact(value)).toEqual(value);
  const user = { token: SECRET };
  redact(user);
  expect(user.token).toBe(SECRET);
});

test.each([
  '\\',
  '"',
  '\\"',
  '"token',
  '"token" ',
  '"key":"',
  '"mode":1,"key":"',
  '?token',
  '&a-',
  ' ',
  ': "',
])('a long text of %j takes no longer than another', (piece) => {
  // Equal length for each piece: `"token` has 6 characters and is repeated 50,000 times.
  const text = piece.repeat(300_000 / piece.length);
  const begin = performance.now();
  // The JSON form puts a backslash before each quote and doubles each backslash, so the patterns
  // meet escaped text as well.
  redact({ text, json: JSON.stringify({ text }) });
  // Milliseconds; what looks at the same characters again and again takes minutes.
  expect(performance.now() - begin).toBeLessThan(2000);
});

test('nothing makes it throw', () => {
  const circle: Record<string, unknown> = { symbol: Symbol('s'), bare: Object.create(null) };
  // The copy is noted before its fields are filled, so the circle ends at that copy.
  circle.self = circle;
  expect(() => redact(circle)).not.toThrow();
  const hostile = {
    get boom(): never {
      throw new Error('no');
    },
  };
  // Reading the getter throws, and the whole value gives way to the placeholder.
  expect(redact(hostile)).toBe('[unreadable]');
});
