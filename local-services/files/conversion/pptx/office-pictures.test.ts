/*
 * Checks that `drawFrames` goes on after a frame that fails and throws when the rest are done,
 * with the PDF and its neighbours mocked.
 */
import { createCanvas } from '@napi-rs/canvas';
import { expect, test, vi } from 'vitest';
import type { Job } from '../job';
import { Pdf } from '../pdf/document';
import type { Deck } from './deck';
import type { PlacedFrame } from './frame-deck';
import { drawFrames } from './office-pictures';

vi.mock('../office');
vi.mock('../safe-copy');
vi.mock('./frame-deck');

test('a frame that cannot be drawn is reported, and the later ones get their pictures', async () => {
  const draw = (index: number) => {
    if (index === 1) throw new Error('damaged');
    return { size: { width: 9, height: 9 }, picture: createCanvas(9, 9) };
  };
  // As many pages as frames, or `printed` would throw before the first one is drawn.
  vi.spyOn(Pdf, 'open').mockResolvedValue({ pageCount: 3, draw } as unknown as Pdf);
  const frames = ['a', 'b', 'c'].map((resourceId) => ({ resourceId, width: 9, height: 9 }) as PlacedFrame);
  const drawn: string[] = [];
  await expect(async () => {
    for await (const [frame] of drawFrames({ width: 9 } as Deck, { folder: '' } as Job, frames))
      drawn.push(frame.resourceId);
  }).rejects.toThrow('damaged');
  // `c` comes after the failure of `b`, so the error waited for it.
  expect(drawn).toEqual(['a', 'c']);
});
