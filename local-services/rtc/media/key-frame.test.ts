/*
 * Gives `startsPicture` the first bytes of payloads, by codec, and checks whether a decoder could
 * begin there.
 */
import { expect, it } from 'vitest';
import { startsPicture } from './key-frame';

// In the second row 0x90 announces extensions, 0x80 a picture number, and the top bit of 0x81
// makes that number two bytes long. The frame's own first byte is therefore the fifth, 0x50, whose
// lowest bit is clear.
it.each([
  ['vp8', 'key frame', [0x10, 0x50], true],
  ['vp8', 'key frame with a long picture number', [0x90, 0x80, 0x81, 0x02, 0x50], true],
  ['vp8', 'key frame with number, layer and key index', [0x90, 0xf0, 0x01, 0x05, 0x40, 0x50], true],
  ['vp8', 'predicted frame', [0x10, 0x51], false],
  ['vp8', 'second packet of a key frame', [0x00, 0x50], false],
  ['vp8', 'nothing but padding', [], false],
  ['vp9', 'key frame', [0x88, 0x01, 0x00], true],
  ['vp9', 'key frame, base layer', [0xa8, 0x81, 0x02, 0x00], true],
  ['vp9', 'upper layer of a key frame', [0xa8, 0x81, 0x02, 0x02], false],
  ['vp9', 'predicted frame', [0xc8, 0x01, 0x00], false],
  ['h264', 'parameters', [0x67, 0x42], true],
  ['h264', 'parameters and picture in one', [0x78, 0x00, 0x10, 0x67], true],
  ['h264', 'picture without its parameters', [0x65, 0x88], false],
  ['av1', 'new sequence', [0x18, 0x0a], true],
  ['av1', 'later picture', [0x10, 0x32], false],
])('%s: %s', (codec, _what, bytes, starts) => {
  expect(startsPicture(codec, Buffer.from(bytes))).toBe(starts);
});
