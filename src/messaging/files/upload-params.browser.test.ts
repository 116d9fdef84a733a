/*
 * Measures one picture through an image element, which needs a browser, and checks that a broken
 * thumbnail doesn't spoil the sizes of the picture beside it.
 */
import { expect, test } from 'vitest';
import { fillImageSizes } from './upload-params';

const svg = (text: string) => new Blob([text], { type: 'image/svg+xml' });

test('an SVG picture is measured, and one that does not decode keeps its size of 0', async () => {
  const picture = svg('<svg xmlns="http://www.w3.org/2000/svg" width="640" height="480"/>');
  expect(await fillImageSizes({ thumbnail: svg('<svg') }, picture)).toEqual({
    width: 640,
    height: 480,
    thumbnailWidth: 0,
    thumbnailHeight: 0,
  });
});
