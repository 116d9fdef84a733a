import { TagOrExpr, type XMLNode } from '../xml';
import { Cascade } from './cascade';
import { FILL, isInvisible, type Fill } from './fill';
import { readFill, referredLine } from './theme';
import { EmuToPx } from './units';

export interface BorderStyle {
  /** None where there is no line. */
  color?: Fill;
  /** EMU. */
  width: number;
  /** As CSS names it: solid, dashed, dotted or double. */
  type: string;
  /** Pixels. */
  strokeDashArray?: string;
  cap?: 'butt' | 'round' | 'square';
  join?: 'round' | 'bevel' | 'miter';
  headEnd?: string;
  tailEnd?: string;
}

/** EMU. */
const USUAL_WIDTH = 9525;

/** Dashes and gaps, in widths of the line. */
const DASHES = new Map(
  Object.entries({
    dot: [1, 3],
    dash: [4, 3],
    lgDash: [8, 3],
    dashDot: [4, 3, 1, 3],
    lgDashDot: [8, 3, 1, 3],
    lgDashDotDot: [8, 3, 1, 3, 1, 3],
    sysDash: [3, 1],
    sysDot: [1, 1],
    sysDashDot: [3, 1, 1, 1],
    sysDashDotDot: [3, 1, 1, 1, 1, 1],
  }),
);
const DASH = new TagOrExpr('a:prstDash', 'a:custDash');
const JOIN = new TagOrExpr('a:round', 'a:bevel', 'a:miter');

function dashesOf(dash: XMLNode | undefined): number[] | undefined {
  if (dash?.name !== 'a:custDash') return DASHES.get(dash?.attr.getStringOptional('val') ?? '');
  return dash.elements.flatMap(({ attr }) => ['d', 'sp'].map((name) => attr.getNumber(name, 0) / 100000));
}

/** The outline that these `a:ln` elements give, the nearest first, over the theme's line of an `a:lnRef`. */
export function readOutline(lines: readonly (XMLNode | undefined)[], reference?: XMLNode): BorderStyle {
  const line = new Cascade([...lines, referredLine(reference)]);
  const { attr } = line;
  const fill = line.child(FILL);
  const color = fill && readFill(fill, reference);
  const width = attr.getNumber('w', USUAL_WIDTH);
  const cap = attr.getStringOptional('cap');
  const dashes = dashesOf(line.child(DASH));
  // A round cap grows each dash by one width, which the pattern has counted already.
  const capped = dashes?.map((length, i) =>
    cap === 'rnd' ? Math.max(length + (i % 2 ? 1 : -1), 0) : length,
  );
  const solid = attr.getString('cmpd', 'sng') === 'sng' ? 'solid' : 'double';
  return {
    color: isInvisible(color) ? undefined : color,
    width,
    type: dashes ? (dashes[0] === 1 ? 'dotted' : 'dashed') : solid,
    strokeDashArray: capped?.map((length) => length * Math.max(width / EmuToPx, 1)).join(' '),
    cap: cap === 'rnd' ? 'round' : cap === 'sq' && !dashes ? 'square' : 'butt',
    join: (line.child(JOIN)?.name.slice(2) ?? 'round') as BorderStyle['join'],
    headEnd: line.child('a:headEnd')?.attr.getStringOptional('type'),
    tailEnd: line.child('a:tailEnd')?.attr.getStringOptional('type'),
  };
}
