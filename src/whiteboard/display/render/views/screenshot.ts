/*
 * Makes a still picture of a page from its slide alone: strokes and other components are not
 * drawn. The first background image found gives the source and the default size, and `drawCentred`
 * fits it into the canvas before the canvas becomes an object address.
 */
import { BackgroundImage, type SceneNode } from '../../../sync/model/index';
import { loadPicture, objectUrlOf } from '../pictures';

const isWebAddress = (src: string): boolean => /^https?:/i.test(src);

function canvasOf(width: number, height: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  return canvas;
}

/** A picture of a page's slide, as an object address; one empty pixel for a page without. */
export async function takeScreenshot(
  scene: SceneNode,
  convertIdToUrl: (src: string) => string,
  width?: number,
  height?: number,
): Promise<string> {
  const background = scene.components.find((component) => component instanceof BackgroundImage);
  if (!background) return objectUrlOf(canvasOf(1, 1));
  const canvas = canvasOf(width ?? background.width, height ?? background.height);
  // An empty `previewURL` falls through to `src`, which counts only as an http or https address.
  // With neither, the canvas stays blank but keeps its size.
  const src = background.previewURL || (isWebAddress(background.src) ? background.src : undefined);
  if (src) await drawCentred(canvas, background, convertIdToUrl(src));
  return objectUrlOf(canvas);
}

async function drawCentred(canvas: HTMLCanvasElement, slide: BackgroundImage, src: string): Promise<void> {
  const picture = await loadPicture(src, true);
  // The smaller ratio keeps the whole slide visible. A 1600 by 900 slide on an 800 by 800 canvas
  // gets 0.5, so it is drawn 800 by 450 with 175 free above and below.
  const scale = Math.min(canvas.width / slide.width, canvas.height / slide.height);
  const [width, height] = [slide.width * scale, slide.height * scale];
  const [left, top] = [(canvas.width - width) / 2, (canvas.height - height) / 2];
  canvas.getContext('2d')?.drawImage(picture, left, top, width, height);
}
