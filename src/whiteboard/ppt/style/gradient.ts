import { Color } from './color';
import { ensureColor, GradientColor, ImageFill, type Fill } from './fill';

/** The line along which a linear gradient runs, so that its ends just reach the corners of the box. */
export function gradientLine(
  { rotation, scaled }: Pick<GradientColor, 'rotation' | 'scaled'>,
  width: number,
  height: number,
) {
  const turn = (rotation * Math.PI) / 180;
  const angle = scaled ? Math.atan2(Math.sin(turn) * width, Math.cos(turn) * height) : turn;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const reach = (Math.abs(width * cos) + Math.abs(height * sin)) / 2;
  const [x, y] = [width / 2, height / 2];
  return { x1: x - reach * cos, y1: y - reach * sin, x2: x + reach * cos, y2: y + reach * sin };
}

/** Where a gradient with a path begins, as shares of the box. */
export function gradientCentre({ path }: GradientColor): { x: number; y: number } {
  const { left = 0, top = 0, right = 0, bottom = 0 } = path?.fillToRect ?? {};
  return { x: (left + 1 - right) / 2, y: (top + 1 - bottom) / 2 };
}

/** Templates often give text a gradient from one colour to the same. */
export const isGraded = (fill: Fill | undefined): fill is GradientColor =>
  fill instanceof GradientColor && new Set(fill.colors.map(({ color }) => String(color))).size > 1;

/** A colour or gradient as the background of an element. */
export function cssBackground(fill: Fill | undefined): {
  backgroundColor?: string;
  backgroundImage?: string;
} {
  if (!fill || fill instanceof ImageFill || (fill instanceof Color && !fill.a)) return {};
  if (!isGraded(fill)) return { backgroundColor: ensureColor(fill) };
  const stops = fill.colors.map(({ stop, color }) => `${color.toString()} ${stop * 100}%`).join(', ');
  if (!fill.path) return { backgroundImage: `linear-gradient(${fill.rotation + 90}deg, ${stops})` };
  const { x, y } = gradientCentre(fill);
  const form = fill.path.path === 'circle' ? 'circle' : 'ellipse';
  return { backgroundImage: `radial-gradient(${form} at ${x * 100}% ${y * 100}%, ${stops})` };
}
