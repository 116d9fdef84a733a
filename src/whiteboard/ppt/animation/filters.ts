import { clamp } from '../style';
import type { Point } from './values';

type Outline = Point[];

/** What of the box has come in after a share of the time, as outlines that don't overlap. */
type Reveal = (share: number, option: string) => Outline[];

/** Box sizes. Text may run over its box, and must not be cut off at the sides of a wipe. */
const FAR = 20;

const BLINDS = 6;
const BARS = 48;
const GRAINS = 16;
const ROUND_CORNERS = 48;

const box = (left: number, top: number, right: number, bottom: number): Outline => [
  [left, top],
  [right, top],
  [right, bottom],
  [left, bottom],
];
const EVERYTHING = box(-FAR, -FAR, FAR, FAR);

const times = <T>(count: number, make: (index: number) => T) =>
  Array.from({ length: count }, (_, index) => make(index));
const column = (left: number, right: number) => box(left, -FAR, right, FAR);
const moved = (outlines: Outline[], move: (point: Point) => Point) =>
  outlines.map((outline) => outline.map(move));
const transposedIf = (yes: boolean, outlines: Outline[]) =>
  yes ? moved(outlines, ([x, y]) => [y, x]) : outlines;

/** Looks like chance, and is the same on every screen. */
const lot = (index: number) => Math.abs(Math.sin(index * 12.9898 + 1) * 43758.5453) % 1;

/** On a circle that holds the box; 0 turns is at the top. */
const around = (turns: number, radius = Math.SQRT1_2): Point => [
  0.5 + radius * Math.sin(2 * Math.PI * turns),
  0.5 - radius * Math.cos(2 * Math.PI * turns),
];
const sector = (from: number, turns: number): Outline => [
  [0.5, 0.5],
  ...times(13, (index) => around(from + (turns * index) / 12, 1)),
];

/** A figure that grows from the centre ("out"), or a hole of that form that closes ("in"). */
const iris =
  (figure: (size: number) => Outline): Reveal =>
  (share, option) =>
    option.startsWith('out') ? [figure(share)] : [EVERYTHING, figure(1 - share)];

const wipe: Reveal = (share, side) => {
  const band = /right|down|bottom/.test(side) ? column(1 - share, FAR) : column(-FAR, share);
  return transposedIf(!/left|right/.test(side), [band]);
};

const doors = iris((size) => column(0.5 - size / 2, 0.5 + size / 2));

function cross(size: number): Outline {
  const [near, far] = [0.5 - size / 2, 0.5 + size / 2];
  const xs = [near, far, far, FAR, FAR, far, far, near, near, -FAR, -FAR, near];
  return xs.map((x, index) => [x, xs[(index + 9) % 12]!]);
}

function checkers(share: number): Outline[] {
  const square = (row: number, index: number) => {
    const left = (index - (row % 2) / 2) / BLINDS;
    return box(left, row / BLINDS, left + share / BLINDS, (row + 1) / BLINDS);
  };
  return times(BLINDS, (row) => times(BLINDS + 1, (index) => square(row, index))).flat();
}

function grain(index: number): Outline {
  const [x, y] = [index % GRAINS, Math.floor(index / GRAINS)];
  return box(x / GRAINS, y / GRAINS, (x + 1) / GRAINS, (y + 1) / GRAINS);
}

const strips: Reveal = (share, way) => {
  const strip = (row: number) =>
    box(0, row / GRAINS, clamp(2 * share - row / GRAINS, 0, 1), (row + 1) / GRAINS);
  return moved(times(GRAINS, strip), ([x, y]) => [
    way.includes('left') ? 1 - x : x,
    way.includes('up') ? 1 - y : y,
  ]);
};

const REVEALS = new Map<string, Reveal>(
  Object.entries<Reveal>({
    wipe,
    slide: wipe,
    strips,
    barn: (share, way) => transposedIf(way.endsWith('horizontal'), doors(share, way)),
    box: iris((size) => box(0.5 - size / 2, 0.5 - size / 2, 0.5 + size / 2, 0.5 + size / 2)),
    circle: iris((size) =>
      times(ROUND_CORNERS, (index) => around(index / ROUND_CORNERS, size * Math.SQRT1_2)),
    ),
    diamond: iris((size) => times(4, (index) => around(index / 4, size))),
    plus: iris(cross),
    blinds: (share, way) =>
      transposedIf(
        way === 'horizontal',
        times(BLINDS, (index) => column(index / BLINDS, (index + share) / BLINDS)),
      ),
    randombar: (share, way) =>
      transposedIf(
        way === 'horizontal',
        times(BARS, (index) => column(index / BARS, (index + 1) / BARS)).filter(
          (_, index) => lot(index) < share,
        ),
      ),
    checkerboard: (share, way) => transposedIf(way === 'down', checkers(share)),
    dissolve: (share) => times(GRAINS ** 2, grain).filter((_, index) => lot(index) < share),
    wedge: (share) => [sector(-share / 2, share)],
    wheel: (share, option) => {
      const spokes = clamp(parseInt(option, 10) || 1, 1, 8);
      return times(spokes, (index) => sector(index / spokes, share / spokes));
    },
  }),
);

/**
 * The clip of a filter such as "wipe(left)" at a share of its time; nothing for an unknown one.
 * What leaves loses just that part which an entrance would have shown.
 */
export function clipOfFilter(filter: string, leaving: boolean): ((share: number) => Point[]) | undefined {
  const [name = '', option = ''] = filter.toLowerCase().split(/[()]/);
  const reveal = REVEALS.get(name);
  if (!reveal) return undefined;
  return (share) => joined([...(leaving ? [EVERYTHING] : []), ...reveal(share, option)]);
}

/** One polygon of many: the way to each outline and back has no area. */
function joined(outlines: Outline[]): Point[] {
  const home: Point = [0, 0];
  return [home, ...outlines.flatMap((outline) => [...outline, outline[0]!, home])];
}
