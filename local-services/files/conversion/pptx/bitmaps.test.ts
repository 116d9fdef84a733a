/*
 * Checks toPng with tiny SVG, TIFF and metafile inputs that are built here. Drawings are compared
 * with others that must look the same, and broken or oversized input must be rejected with a
 * telling message.
 */
import { deflateSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { toPng } from './bitmaps';

const drawn = (content: string, viewBox = '0 0 80 20') =>
  toPng('svg', () =>
    Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="${viewBox}">${content}</svg>`),
  );

const SQUARE = '<rect width="9" height="9"/>';

test.each([
  ['what a link holds', `<a href="http://elsewhere.example/">${SQUARE}</a>`, SQUARE],
  [
    'the text around a span',
    '<text y="15">a<tspan>b</tspan>c</text>',
    '<text y="15"><tspan>a</tspan><tspan>b</tspan><tspan>c</tspan></text>',
  ],
])('a drawing keeps %s', async (_what, content, alike) =>
  expect((await drawn(content)).equals(await drawn(alike))).toBe(true),
);

// Negative, zero and unreadable sides all fail the same test, that a side is above 0.
test.each(['0 0 -1 -2', '0 0 0 5', '0 0 x 5'])('a drawing with the box "%s" is refused', (viewBox) =>
  expect(drawn(SQUARE, viewBox)).rejects.toThrow('no size'),
);

/** Grey, two by three pixels in strips of two rows; both strips are `stripBytes` long when inflated. */
function deflatedTiff(stripBytes: number): Buffer {
  const strip = deflateSync(Buffer.alloc(stripBytes));
  // The strip follows a header of 8 bytes, a count of 2 and seven records of 12, so it starts at
  // byte 94.
  const start = 8 + 2 + 12 * 7;
  const fields = [
    [256, 2],
    [257, 3],
    [258, 8],
    [259, 8],
    [273, start, start],
    [278, 2],
    [279, strip.length, strip.length],
  ];
  // Six numbers of 16 bits make a record: name, type, count in two halves, and two values. A pair
  // of values thus fits into the record itself, and both strips can point to the same bytes.
  const records = fields.flatMap(([name = 0, ...values]) => [
    name,
    3,
    values.length,
    0,
    values[0]!,
    values[1] ?? 0,
  ]);
  return Buffer.concat([
    Buffer.from(new Uint16Array([0x4949, 42, 8, 0, fields.length, ...records]).buffer),
    strip,
  ]);
}

test('a TIFF may fill up its last strip, but inflates no further', async () => {
  // The last strip has one row, so 2 bytes would do, but the 4 of a full strip are accepted.
  await expect(toPng('tiff', () => deflatedTiff(4))).resolves.toBeInstanceOf(Buffer);
  await expect(async () => toPng('tiff', () => deflatedTiff(100_000))).rejects.toThrow('larger than 4 bytes');
});

test('a metafile keeps the margins around its ink', async () => {
  const header = Buffer.alloc(108);
  header.write(' EMF', 40);
  const [ink, frame] = [
    [10, 10, 20, 40],
    [0, 0, 10_000, 5000],
  ];
  const device = [1000, 1000, 1000, 1000];
  for (const [at, values] of [
    [0, [1, 108]],
    [8, ink],
    [24, frame],
    [44, [0x10000, 128, 2]],
    [72, device],
  ] as const)
    values!.forEach((value, i) => header.writeInt32LE(value, at + 4 * i));
  const end = Buffer.from(new Uint32Array([14, 20, 0, 16, 20]).buffer);
  const png = await toPng('metafile', () => Buffer.concat([header, end]));
  // A PNG holds its width at byte 16 and its height at byte 20. The frame of 10,000 by 5000 gives
  // the ratio 2, while the ink alone, 10 by 30, would give a third.
  expect(png.readUInt32BE(16) / png.readUInt32BE(20)).toBeCloseTo(2, 1);
});
