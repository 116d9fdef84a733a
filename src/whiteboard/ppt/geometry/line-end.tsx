export enum ArrowStyle {
  none = 'none',
  arrow = 'arrow',
  triangle = 'triangle',
  stealth = 'stealth',
  diamond = 'diamond',
  oval = 'oval',
}

export const fromString = (type: string | undefined): ArrowStyle =>
  Object.values(ArrowStyle).find((style: string) => style === type) ?? ArrowStyle.none;

const TRIANGLE = { end: 'M 0 0 L 10 5 L 0 10 z', start: 'M 10 0 L 0 5 L 10 10 z' };
const DIAMOND = 'M 5 0 L 10 5 L 5 10 L 0 5 z';
const OUTLINES = {
  arrow: { end: 'M 5 2.5 L 10 5 L 5 7.5 ', start: 'M 5 2.5 L 0 5 L 5 7.5 ' },
  triangle: TRIANGLE,
  stealth: TRIANGLE,
  diamond: { end: DIAMOND, start: DIAMOND },
};

/** A marker is drawn on a grid of this size, and is never fewer pixels wide. */
const GRID = 10;
const WIDTHS_OF_LINE = 3;

/** Pixels. A line stops this far before the tip of its head, where it would make the tip blunt. */
export const setback = (style: ArrowStyle, lineWidth: number): number =>
  style === ArrowStyle.none || style === ArrowStyle.arrow ? 0 : lineWidth;

const POINT = String.raw`(-?[\d.]+) (-?[\d.]+)`;
const FIRST_STEP = new RegExp(`^M${POINT}([LQC])${POINT}`);
const LAST_STEP = new RegExp(`${POINT}([L ])${POINT}$`);
const ENDS_IN_ARC = /A[^A-Z]*$/;

function towards(from: string[], to: string[], by: number): string {
  const [x = 0, y = 0, toX = 0, toY = 0] = [...from, ...to].map(Number);
  const length = Math.hypot(toX - x, toY - y);
  const share = length > by ? by / length : 0;
  return `${(x + (toX - x) * share).toFixed(3)} ${(y + (toY - y) * share).toFixed(3)}`;
}

/** Path data with its two ends drawn in by so many pixels. An arc keeps its length. */
export function shortened(d: string, atStart: number, atEnd: number): string {
  const begun = d.replace(
    FIRST_STEP,
    (_all, x: string, y: string, step: string, toX: string, toY: string) =>
      `M${towards([x, y], [toX, toY], atStart)}${step}${toX} ${toY}`,
  );
  if (ENDS_IN_ARC.test(d)) return begun;
  return begun.replace(
    LAST_STEP,
    (_all, toX: string, toY: string, step: string, x: string, y: string) =>
      `${toX} ${toY}${step}${towards([x, y], [toX, toY], atEnd)}`,
  );
}

interface LineEndProps {
  id: string;
  style: ArrowStyle;
  at: 'start' | 'end';
  color: string;
  /** Pixels. */
  lineWidth: number;
}

export function LineEnd({ id, style, at, color, lineWidth }: LineEndProps) {
  if (style === ArrowStyle.none) return null;
  const open = style === ArrowStyle.arrow;
  // An open head takes up half its grid.
  const size = Math.max(lineWidth * WIDTHS_OF_LINE * (open ? 2 : 1), GRID);
  const ahead = (setback(style, lineWidth) * GRID) / size;
  return (
    <marker
      id={id}
      viewBox="0 0 10 10"
      refX={at === 'end' ? GRID - ahead : ahead}
      refY={GRID / 2}
      markerUnits="userSpaceOnUse"
      markerWidth={size}
      markerHeight={size}
      orient="auto"
      overflow="visible"
      fill={open ? 'none' : color}
      stroke={open ? color : 'none'}
      strokeWidth={(lineWidth * GRID) / size}
      strokeLinejoin="round"
      strokeLinecap="round"
    >
      {style === ArrowStyle.oval ? <ellipse cx={5} cy={5} rx={5} ry={5} /> : <path d={OUTLINES[style][at]} />}
    </marker>
  );
}
