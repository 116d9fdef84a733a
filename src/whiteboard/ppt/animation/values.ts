import type { CSSProperties } from 'react';
import { clamp, Degree, EmuToPt, toPt } from '../style';
import { mix } from './curve';
import type { Band } from './pictured-text';

/** A point of the box that a target takes on the slide: 0,0 is its top left and 1,1 its bottom right. */
export type Point = readonly [x: number, y: number];

/** How one target is drawn at one moment. An absent key leaves that property as the slide has it. */
export interface AnimatedValues {
  /** EMU. */
  translateX?: number;
  translateY?: number;
  scaleX?: number;
  scaleY?: number;
  /** 60000ths of a degree, on top of the shape's own. */
  rotate?: number;
  /** The shift to the right for each unit of height. */
  skewX?: number;
  opacity?: number;
  visible?: boolean;
  /** The part that shows, as one polygon under the even-odd rule. */
  clip?: readonly Point[];
  /** Only this band of the shape is meant: it is the box that is clipped, scaled and turned. */
  band?: Band;
  /** CSS colours. That of text may be mixed from `currentcolor`. */
  fillcolor?: string;
  strokecolor?: string;
  textcolor?: string;
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  /** 1 once the shape's media command has fired. */
  play?: number;
  stop?: number;
  soundEffectId?: string;
  playingSoundEffecting?: boolean;
}

/** A shape's box as it is drawn: EMU and 60000ths of a degree. */
export interface Frame {
  width: number;
  height: number;
  rotate?: number;
  flipH?: boolean;
  flipV?: boolean;
}

/** Pt. Outlines and arrowheads reach over a shape's box, and that of a straight line has no area. */
const CLIP_MARGIN = 6;

const WHOLE: Point[] = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
];

/** The CSS of a target. With a frame, the transform holds the shape's own rotation and flips too. */
export function animatedStyle(values: AnimatedValues = {}, frame?: Frame): CSSProperties {
  const style: CSSProperties = {};
  const transform = transformOf(values, frame);
  if (transform) style.transform = transform;
  if (values.opacity !== undefined) style.opacity = values.opacity;
  if (values.visible === false) style.visibility = 'hidden';
  const { band, clip } = values;
  const points = band
    ? (clip ?? WHOLE).map(([x, y]) => inPercent([x, mix(...band, clamp(y))]))
    : clip?.map(frame ? intoFrame(frame) : inPercent);
  if (points) style.clipPath = `polygon(evenodd, ${points.join(', ')})`;
  if (band && !frame?.rotate) style.transformOrigin = inPercent([0.5, mix(...band, 0.5)]);
  return style;
}

function transformOf(values: AnimatedValues, frame?: Frame): string | undefined {
  const { translateX = 0, translateY = 0, scaleX = 1, scaleY = 1, rotate = 0, skewX = 0 } = values;
  const sx = frame?.flipH ? -scaleX : scaleX;
  const sy = frame?.flipV ? -scaleY : scaleY;
  // A mirror turns the sense of the rotation that follows it.
  const degrees = (((frame?.rotate ?? 0) + rotate) / Degree) * (sx < 0 === sy < 0 ? 1 : -1);
  if (!translateX && !translateY && sx === 1 && sy === 1 && !degrees && !skewX) return undefined;
  const skew = skewX ? ` skewX(${Math.atan(skewX)}rad)` : '';
  return `translate(${toPt(translateX)}, ${toPt(translateY)})${skew} scale(${sx},${sy}) rotate(${degrees}deg)`;
}

const inPercent = ([x, y]: Point) => `${(x * 100).toFixed(2)}% ${(y * 100).toFixed(2)}%`;

/** A wipe "from the left" comes from the slide's left, however the shape is turned or mirrored. */
function intoFrame({ width, height, rotate = 0, flipH, flipV }: Frame) {
  const angle = ((rotate / Degree) * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const [w, h] = [width / EmuToPt, height / EmuToPt];
  const across = Math.abs(w * cos) + Math.abs(h * sin) + 2 * CLIP_MARGIN;
  const down = Math.abs(w * sin) + Math.abs(h * cos) + 2 * CLIP_MARGIN;
  return ([u, v]: Point) => {
    const [x, y] = [(u - 0.5) * across, (v - 0.5) * down];
    const left = w / 2 + (x * cos + y * sin) * (flipH ? -1 : 1);
    const top = h / 2 + (y * cos - x * sin) * (flipV ? -1 : 1);
    return `${left.toFixed(2)}pt ${top.toFixed(2)}pt`;
  };
}
