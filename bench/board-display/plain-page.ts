/*
 * Shows the strokes on a bare canvas, to hold the board's figures against. Each gesture changes
 * the camera or the pen's path and then paints the whole canvas at once: either every stroke is
 * traced again, or a picture made once by show() is copied with the camera's shift and scale. The
 * pen's own line is traced anew in both cases.
 */
import type { Kind, Subject } from './page';
import type { Stroke } from './strokes';

function pathOf({ head, curves }: Stroke): Path2D {
  const path = new Path2D();
  path.moveTo(head.x, head.y);
  for (const { point1: a, point2: b, point3: c } of curves) path.bezierCurveTo(a.x, a.y, b.x, b.y, c.x, c.y);
  return path;
}

/** What a page can do without any engine: paint every stroke again, or only move what was painted once. */
export class PlainPage implements Subject {
  private readonly canvas = document.createElement('canvas');
  private readonly context = this.canvas.getContext('2d')!;
  private readonly painted = document.createElement('canvas');
  private camera = { x: 0, y: 0, scale: 1 };
  private readonly pen = new Path2D();

  private constructor(
    private readonly paths: readonly Path2D[],
    private readonly repaints: boolean,
  ) {
    this.canvas.width = this.painted.width = innerWidth;
    this.canvas.height = this.painted.height = innerHeight;
  }

  static open(element: HTMLElement, strokes: readonly Stroke[], kind: Kind) {
    const page = new PlainPage(strokes.map(pathOf), kind === 'repaint');
    element.append(page.canvas);
    const show = () => {
      page.paintStrokes(page.painted.getContext('2d')!);
      page.paint();
    };
    return { subject: page, show };
  }

  pan(event: number): void {
    this.camera.x += event % 60 < 30 ? -9 : 9;
    this.paint();
  }
  zoom(event: number): void {
    // Thirty steps of 0.96 bring the scale to about 0.29, and the next thirty bring it back to
    // about 1.
    this.camera.scale *= event % 60 < 30 ? 0.96 : 1 / 0.96;
    this.paint();
  }
  drag(event: number): void {
    this.pan(event);
  }
  draw(event: number): void {
    // In scene units: with the camera at rest in a window of 1280 by 800, event 0 lands on 300,
    // 400, where the board's pointer begins too.
    this.pen.lineTo((event % 60) * 8 - 340, Math.sin(event / 5) * 90);
    this.paint();
  }

  private paint(): void {
    const { context, canvas, camera } = this;
    // The last paint left its transform on. Without the reset, the cleared rectangle would start
    // near the window's middle and leave old ink around it.
    context.resetTransform();
    context.clearRect(0, 0, canvas.width, canvas.height);
    if (this.repaints) this.paintStrokes(context);
    else {
      context.setTransform(camera.scale, 0, 0, camera.scale, camera.x, 0);
      context.drawImage(this.painted, 0, 0);
    }
    this.look(context);
    context.stroke(this.pen);
  }

  private paintStrokes(context: CanvasRenderingContext2D): void {
    this.look(context);
    for (const path of this.paths) context.stroke(path);
  }

  private look(context: CanvasRenderingContext2D): void {
    const { x, scale } = this.camera;
    context.setTransform(scale, 0, 0, scale, x + innerWidth / 2, innerHeight / 2);
    context.lineWidth = 4;
    context.lineCap = context.lineJoin = 'round';
  }
}
