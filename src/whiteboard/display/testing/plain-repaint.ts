import type { ComponentImplement, ScreenImplement } from '../engine/index';
import { isComponentLeaf } from '../engine/tree/component';
import { register } from '../index';

/** Pixels around the picture. The browser bends a curve a little where the canvas's edge cuts it. */
const MARGIN = 256;

/** The picture that a screen's canvas must show: every shape painted once, in order, without any cache. */
export function plainRepaint(screen: ScreenImplement, ratio: number): ImageData {
  const canvas = document.createElement('canvas');
  const [width, height] = [screen.width * ratio, screen.height * ratio];
  canvas.width = width + 2 * MARGIN;
  canvas.height = height + 2 * MARGIN;
  const context = canvas.getContext('2d')!;
  const scale = screen.camera.scale * ratio;
  const { originX, originY } = screen.visionRectangle;
  const [left, top] = [Math.round(originX * scale) - MARGIN, Math.round(originY * scale) - MARGIN];
  const paint = (component: ComponentImplement) => {
    const Renderer = register.canvasGraphicsEngine.getRenderConstructor(component.definition);
    if (!Renderer) return;
    const renderer = new Renderer(component, screen.context);
    context.setTransform(
      scale,
      0,
      0,
      scale,
      component.originX * scale - left,
      component.originY * scale - top,
    );
    renderer.paint(context);
    renderer.dispose();
  };
  screen.scene.tree.forEachLeaf((leaf) => isComponentLeaf(leaf) && paint(leaf.value));
  return context.getImageData(MARGIN, MARGIN, width, height);
}

/** What the screen's canvas shows now. */
export function shownPicture(element: Element): ImageData {
  const canvas = [...element.querySelectorAll('canvas')].find(({ style }) => style.visibility === 'visible')!;
  return canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
}

/** A curve's edge is shaded a little otherwise when the same line is painted elsewhere on a canvas. */
const SHADE = 64;

/** A pixel's colour on white paper. */
const onPaper = ({ data }: ImageData, pixel: number, channel: number): number =>
  255 + ((data[pixel + channel]! - 255) * data[pixel + 3]!) / 255;

/** Pixels that look different. Straight lines can do with less than the usual `shade`. */
export function countDifferences(a: ImageData, b: ImageData, shade = SHADE): number {
  if (a.width !== b.width || a.height !== b.height) return Infinity;
  let count = 0;
  for (let i = 0; i < a.data.length; i += 4)
    if ([0, 1, 2].some((channel) => Math.abs(onPaper(a, i, channel) - onPaper(b, i, channel)) > shade))
      count++;
  return count;
}
