/*
 * Checks the resolution reader against small files written as hex, which hold little more than the
 * headers it looks at.
 */
import { expect, it } from 'vitest';
import { resolutionOf } from './resolution';

/**
 * The copy gives a buffer of exactly these bytes; a small Buffer may share a larger pool.
 */
const bytes = (hex: string) => new Uint8Array(Buffer.from(hex.replaceAll(' ', ''), 'hex')).buffer;

const PNG = '89504e470d0a1a0a 00000001 67414d41 00 00000000';
const JFIF = (density: string) => `ffd8 ffe0 0010 4a46494600 0101 ${density} 0000`;
/** 300 and 150 dots for each unit. */
const EXIF = (unit: string) =>
  `ffe1 004a 457869660000 4d4d002a00000008 0003 011a0005000000010000002e 011b00050000000100000036 0128000300000001${unit}0000 0000012c00000001 0000009600000001`;
/**
 * The zeros fill up to offset 38, where two little-endian counts per metre follow: 3780 × 0.0254
 * rounds to 96, and 2835 to 72.
 */
const BMP = `424d ${'00'.repeat(36)} c40e0000 130b0000`;

// Centimetres are multiplied by 2.54, so 100 becomes 254.
it.each([
  ['a PNG', `${PNG} 00000009 70485973 00000ec4 00001d88 01`, [96, 192]],
  ['a PNG that only says how wide its dots are', `${PNG} 00000009 70485973 00000001 00000002 00`, undefined],
  ['a PNG that says it too late', `${PNG} 00000001 49444154 00 00000000`, undefined],
  ['a JPEG in inches', JFIF('01 0096 0096'), [150, 150]],
  ['a JPEG in centimetres', JFIF('02 0064 0064'), [254, 254]],
  ["a photo that leaves it to the camera's record", `${JFIF('00 0001 0001')} ${EXIF('0002')}`, [300, 150]],
  ['a photo in centimetres', `ffd8 ${EXIF('0003')}`, [762, 381]],
  ['a BMP', BMP, [96, 72]],
  ['a GIF', '474946383961 0100 0100', undefined],
  ['a JPEG that was cut', 'ffd8 ffe0 0010 4a46', undefined],
])('reads the resolution of %s', (_name, hex, dots) => expect(resolutionOf(bytes(hex))).toEqual(dots));
