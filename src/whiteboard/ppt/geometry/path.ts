import { EmuToPx } from '../style';
import type { XMLNode } from '../xml';
import { toRadians, type SildraContext } from './formula';

export interface ShapePath {
  /** SVG path data, in pixels. */
  d: string;
  /** "norm", "none", or how the fill is shaded: "darken", "lighten", each also with "Less". */
  fill: string;
  stroke: boolean;
}

const LETTERS = new Map(Object.entries({ moveTo: 'M', lnTo: 'L', quadBezTo: 'Q', cubicBezTo: 'C' }));
const TURN = 2 * Math.PI;

const rounded = (value: number) => Math.round(value * 1000) / 1000;

/** Writes path data. Its points are in the path's own space, which is stretched over the shape. */
class Pen {
  d = '';
  private at = [0, 0];
  private start = [0, 0];

  constructor(
    private readonly scaleX: number,
    private readonly scaleY: number,
  ) {}

  draw(letter: string, points: number[][]): void {
    if (!points.length) return;
    if (letter !== 'M') this.begin();
    this.d += letter + points.map((point) => this.written(point)).join(' ');
    this.at = points.at(-1)!;
    if (letter === 'M') this.start = this.at;
  }

  close(): void {
    if (this.d) this.d += 'Z';
    this.at = this.start;
  }

  /** The angles are those seen from the ellipse's centre; its parameter differs from them unless it is a circle. */
  arc(radiusX: number, radiusY: number, from: number, swing: number): void {
    const parameter = (angle: number) => {
      const near = Math.atan2(radiusX * Math.sin(angle), radiusY * Math.cos(angle));
      return near + TURN * Math.round((angle - near) / TURN);
    };
    const first = parameter(from);
    const sweep = parameter(from + Math.max(-TURN, Math.min(swing, TURN))) - first;
    const [x, y] = [this.at[0]! - radiusX * Math.cos(first), this.at[1]! - radiusY * Math.sin(first)];
    // SVG finds an arc from its two ends, which is exact only for short ones.
    const pieces = Math.ceil(Math.abs(sweep) / (TURN / 3));
    this.begin();
    for (let piece = 1; piece <= pieces; piece++) {
      const angle = first + (sweep * piece) / pieces;
      this.at = [x + radiusX * Math.cos(angle), y + radiusY * Math.sin(angle)];
      this.d += `A${this.written([radiusX, radiusY])} 0 0 ${Number(sweep > 0)} ${this.written(this.at)}`;
    }
  }

  private begin(): void {
    this.d ||= 'M0 0';
  }

  private written([x = 0, y = 0]: number[]): string {
    return `${rounded(x * this.scaleX)} ${rounded(y * this.scaleY)}`;
  }
}

export function tracePath(path: XMLNode, context: SildraContext, prefix: string): ShapePath {
  const scale = (side: string) => {
    const own = path.attr.getNumber(side, 0);
    return (own ? context.getRequiredVariable(side) / own : 1) / EmuToPx;
  };
  const pen = new Pen(scale('w'), scale('h'));
  const read = ({ attr }: XMLNode, name: string) => context.resolve(attr.getString(name));
  for (const step of path.elements) {
    const command = step.name.slice(prefix.length);
    const letter = LETTERS.get(command);
    const angle = (name: string) => toRadians(read(step, name));
    if (letter)
      pen.draw(
        letter,
        step.elements.map((point) => [read(point, 'x'), read(point, 'y')]),
      );
    else if (command === 'arcTo') pen.arc(read(step, 'wR'), read(step, 'hR'), angle('stAng'), angle('swAng'));
    else if (command === 'close') pen.close();
  }
  return {
    d: pen.d,
    fill: path.attr.getString('fill', 'norm'),
    stroke: path.attr.getBoolean('stroke', true),
  };
}
