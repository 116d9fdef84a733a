/*
 * Draws each icon's address on a 24 by 24 canvas and compares the pixels, so that blank and
 * repeated pictures both fail.
 */
import { expect, it } from 'vitest';
import { ICONS, iconURL, type IconName } from './icons';

async function pixelsOf(name: IconName): Promise<string> {
  const image = Object.assign(new Image(), { src: iconURL(name) });
  await image.decode();
  const context = new OffscreenCanvas(24, 24).getContext('2d')!;
  context.drawImage(image, 0, 0);
  return context.getImageData(0, 0, 24, 24).data.join('');
}

it('every icon has an address that shows a picture of its own', async () => {
  const pictures = await Promise.all((Object.keys(ICONS) as IconName[]).map(pixelsOf));
  expect(pictures.filter((pixels) => !/[1-9]/.test(pixels))).toEqual([]);
  expect(new Set(pictures).size).toBe(pictures.length);
  // Every plain object inherits a constructor, so a lookup without an own-key check would find
  // something here.
  expect(() => iconURL('constructor' as IconName)).toThrow('there is no icon');
});
