/*
 * Makes drawings of closed outlines that fill the shape's box: rectangle, ellipse and the kinds of
 * the shape tool. Polygons are kept as shares of the box from 0 to 1 and scaled to width and
 * height when a drawing is made. Each drawing holds one stroked figure, and SVG code relies on
 * that by taking the first.
 */
import type { Point } from '../../../primitives';
import { ShapeType } from '../../../sync/model/appliances/appliance-names';
import type { EllipseShape, RectangleShape, Shape } from '../../../sync/model/index';
import { ellipse, polyline, type Drawing, type PathSink } from './figure';

type Trace = (path: PathSink) => void;

/**
 * A share of [0.5, 0] in a box of 200 by 100 becomes the point (100, 0).
 */
const corners = (width: number, height: number, shares: readonly (readonly [number, number])[]): Point[] =>
  shares.map(([x, y]) => ({ x: x * width, y: y * height }));

/** Five points on a circle, and between them five on a smaller one; stretched to touch all sides of the unit box. */
const STAR = (() => {
  const inner = 0.382;
  const points = Array.from({ length: 10 }, (_, i) => {
    // Steps of 36 degrees from the top; even steps lie on the outer circle, odd ones on the inner.
    const [angle, radius] = [(i * Math.PI) / 5, i % 2 ? inner : 1];
    return [Math.sin(angle) * radius, -Math.cos(angle) * radius] as const;
  });
  // The outer points reach about 0.951 to each side, 1 up and 0.809 down. Dividing by these makes
  // the star touch all sides: the top point (0, -1) becomes (0.5, 0), and the lowest points get y
  // = 1.
  const [right, bottom] = [Math.sin((2 * Math.PI) / 5), -Math.cos((4 * Math.PI) / 5)];
  return points.map(([x, y]) => [(x / right + 1) / 2, (y + 1) / (bottom + 1)] as const);
})();

/** A rounded box over a tail that points down to the left. */
function speechBalloon(width: number, height: number): Trace {
  const bottom = height * 0.78;
  // At most 0.18 of the width, so the corner ends before the tail's root at 0.24; a larger share
  // than that would make the bottom edge run back on itself. A box of 100 by 100 has its bottom at
  // 78 and a radius of 14.04.
  const radius = Math.min(width, bottom) * 0.18;
  return (path) => {
    path.moveTo(radius, 0);
    path.lineTo(width - radius, 0);
    path.quadraticCurveTo(width, 0, width, radius);
    path.lineTo(width, bottom - radius);
    path.quadraticCurveTo(width, bottom, width - radius, bottom);
    path.lineTo(width * 0.45, bottom);
    path.lineTo(width * 0.2, height);
    path.lineTo(width * 0.24, bottom);
    path.lineTo(radius, bottom);
    path.quadraticCurveTo(0, bottom, 0, bottom - radius);
    path.lineTo(0, radius);
    path.quadraticCurveTo(0, 0, radius, 0);
    path.closePath();
  };
}

/**
 * Takes the shares first and the size later, so one table entry serves boxes of any size.
 */
const polygon =
  (shares: readonly (readonly [number, number])[]) =>
  (width: number, height: number): Trace =>
    polyline(corners(width, height, shares), true);

const triangle = polygon([
  [0.5, 0],
  [0, 1],
  [1, 1],
]);

const OUTLINES: Record<string, (width: number, height: number) => Trace> = {
  [ShapeType.Triangle]: triangle,
  [ShapeType.Rhombus]: polygon([
    [0.5, 0],
    [0, 0.5],
    [0.5, 1],
    [1, 0.5],
  ]),
  [ShapeType.Pentagram]: polygon(STAR),
  [ShapeType.SpeechBalloon]: speechBalloon,
};

/** What a sharp corner reaches beyond its point, for each unit of line width; joins are round. */
const HALF = 0.5;

export function drawShape(shape: Shape, shapeType = shape.shapeType): Drawing {
  const { width, height, strokeColor: color, strokeWidth } = shape;
  // A type that has no outline here is drawn as a triangle; `ShapeSvg` falls back in the same way,
  // and the two should stay alike.
  const trace = (OUTLINES[shapeType] ?? triangle)(width, height);
  return { color, overflow: strokeWidth * HALF, figures: [{ trace, strokeWidth }] };
}

export function drawRectangle({ width, height, state }: RectangleShape): Drawing {
  const trace = polyline(
    corners(width, height, [
      [0, 0],
      [1, 0],
      [1, 1],
      [0, 1],
    ]),
    true,
  );
  return {
    color: state.strokeColor,
    overflow: state.strokeWidth * HALF,
    figures: [{ trace, strokeWidth: state.strokeWidth }],
  };
}

export function drawEllipse({ width, height, state }: EllipseShape): Drawing {
  // In a box of 100 by 60 the centre is (50, 30) and the radii are 50 and 30, so the middle of the
  // line touches all four sides.
  const trace = ellipse(width / 2, height / 2, width / 2, height / 2);
  return {
    color: state.strokeColor,
    overflow: state.strokeWidth * HALF,
    figures: [{ trace, strokeWidth: state.strokeWidth }],
  };
}
