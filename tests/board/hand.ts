import type { CDPSession, Page } from 'playwright-core';
import type { Point } from '../../src/whiteboard/primitives';

export type Device = 'mouse' | 'pen' | 'finger';
type Phase = 'down' | 'move' | 'up';

const MOUSE_TYPES = { down: 'mousePressed', move: 'mouseMoved', up: 'mouseReleased' } as const;
const TOUCH_TYPES = { down: 'touchStart', move: 'touchMove', up: 'touchEnd' } as const;
/** Points that are sent without waiting, so that the page gets several in a frame. */
const AT_ONCE = 4;

/** Input as the devices give it to the browser. */
export class Hand {
  private constructor(private readonly session: CDPSession) {}

  static async on(page: Page): Promise<Hand> {
    return new Hand(await page.context().newCDPSession(page));
  }

  /** `id` tells fingers apart. */
  async send(device: Device, phase: Phase, { x, y }: Point, id = 0): Promise<void> {
    if (device === 'finger')
      await this.session.send('Input.dispatchTouchEvent', {
        type: TOUCH_TYPES[phase],
        touchPoints: [{ x, y, id }],
      });
    else
      await this.session.send('Input.dispatchMouseEvent', {
        type: MOUSE_TYPES[phase],
        x,
        y,
        pointerType: device,
        button: 'left',
        buttons: phase === 'up' ? 0 : 1,
        clickCount: phase === 'move' ? 0 : 1,
      });
  }

  async write(device: Device, points: readonly Point[]): Promise<void> {
    await this.send(device, 'down', points[0]!);
    for (let i = 1; i < points.length; i += AT_ONCE)
      await Promise.all(points.slice(i, i + AT_ONCE).map((point) => this.send(device, 'move', point)));
    await this.send(device, 'up', points.at(-1)!);
  }
}

/** Runs in a page: the middles of all pixels that are at least half inked, in pixels of the board. */
export async function readInk(): Promise<Point[]> {
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  const canvases = [...document.querySelectorAll<HTMLCanvasElement>('.pennet-whiteboard canvas')];
  const canvas = canvases.find(({ style }) => style.visibility === 'visible')!;
  const { data, width } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
  const ink: Point[] = [];
  for (let i = 0; i < data.length / 4; i++)
    if (data[4 * i + 3]! >= 128)
      ink.push({
        x: ((i % width) + 0.5) / devicePixelRatio,
        y: (Math.floor(i / width) + 0.5) / devicePixelRatio,
      });
  return ink;
}
