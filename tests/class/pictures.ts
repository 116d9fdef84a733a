import { expect } from 'vitest';
import type { Person } from '../support/browser';

/** A picture that stands still has had one frame too. */
const MOVING_FRAMES = 10;

export const tileOf = ({ page }: Person, name: string) => page.getByRole('group', { name, exact: true });

/** Resolves when somebody's tile has shown new frames. A video's clock runs also while none come. */
export async function seesMoving(viewer: Person, name: string, timeout: number): Promise<void> {
  const countFrames = () =>
    tileOf(viewer, name)
      .locator('video')
      .evaluateAll(async ([video], enough) => {
        let frames = 0;
        await new Promise<void>((resolve) => {
          const next = () => (video as HTMLVideoElement | undefined)?.requestVideoFrameCallback(count);
          const count = () => (++frames < enough ? next() : resolve());
          next();
          // The element may be replaced meanwhile; the next look finds the new one.
          setTimeout(resolve, video ? 4000 : 0);
        });
        return frames;
      }, MOVING_FRAMES);
  await expect.poll(countFrames, { timeout }).toBe(MOVING_FRAMES);
}
