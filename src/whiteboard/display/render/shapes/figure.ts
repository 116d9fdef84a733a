import type { Color, Point } from '../../../primitives';

/** What a `Path2D` and an SVG path have in common. */
export interface PathSink {
  moveTo(x: number, y: number): void;
  lineTo(x: number, y: number): void;
  quadraticCurveTo(cx: number, cy: number, x: number, y: number): void;
  bezierCurveTo(cx1: number, cy1: number, cx2: number, cy2: number, x: number, y: number): void;
  closePath(): void;
}

/** One drawn part of a shape. Coordinates count from the shape's top left corner, in scene units. */
export interface Figure {
  trace(path: PathSink): void;
  /** Width of its line; none for a filled figure. */
  strokeWidth?: number;
  /** Round unless told otherwise. */
  ends?: 'butt';
}

/** A shape as both graphics engines draw it. */
export interface Drawing {
  color: Color;
  figures: readonly Figure[];
  /** Scene units by which it reaches beyond its rectangle. */
  overflow: number;
}

export const rgb = ([red, green, blue]: Color): string => `rgb(${red}, ${green}, ${blue})`;

export const polyline =
  (points: readonly Point[], isClosed = false) =>
  (path: PathSink): void => {
    points.forEach(({ x, y }, i) => (i ? path.lineTo(x, y) : path.moveTo(x, y)));
    if (isClosed) path.closePath();
  };

/** Control points of a quarter of a circle lie so far out, as a share of the radius. */
const QUARTER = 0.5522847498;

export const ellipse =
  (x: number, y: number, rx: number, ry: number) =>
  (path: PathSink): void => {
    const [cx, cy] = [rx * QUARTER, ry * QUARTER];
    path.moveTo(x + rx, y);
    path.bezierCurveTo(x + rx, y + cy, x + cx, y + ry, x, y + ry);
    path.bezierCurveTo(x - cx, y + ry, x - rx, y + cy, x - rx, y);
    path.bezierCurveTo(x - rx, y - cy, x - cx, y - ry, x, y - ry);
    path.bezierCurveTo(x + cx, y - ry, x + rx, y - cy, x + rx, y);
    path.closePath();
  };

/** A dot as large as the tip that made it. */
export const dot = ({ x, y }: Point, strokeWidth: number): Figure => ({
  trace: ellipse(x, y, strokeWidth / 2, strokeWidth / 2),
});

/** The same path as the text of an SVG element. */
export class SvgPath implements PathSink {
  private readonly parts: string[] = [];

  moveTo(...point: number[]): void {
    this.parts.push(`M${point.join(' ')}`);
  }
  lineTo(...point: number[]): void {
    this.parts.push(`L${point.join(' ')}`);
  }
  quadraticCurveTo(...points: number[]): void {
    this.parts.push(`Q${points.join(' ')}`);
  }
  bezierCurveTo(...points: number[]): void {
    this.parts.push(`C${points.join(' ')}`);
  }
  closePath(): void {
    this.parts.push('Z');
  }
  toString(): string {
    return this.parts.join('');
  }
}
