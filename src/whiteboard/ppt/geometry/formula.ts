import { Degree } from '../style';

const FULL_CIRCLE = 360 * Degree;

export const toRadians = (angle: number): number => (angle / FULL_CIRCLE) * 2 * Math.PI;
const toAngle = (radians: number) => (radians / (2 * Math.PI)) * FULL_CIRCLE;
/** A shape without width or height divides by 0, and is still a line. */
const divide = (value: number, by: number) => (by ? value / by : 0);

export const FormulaRegistry: Readonly<Record<string, (x: number, y: number, z: number) => number>> = {
  '*/': (x, y, z) => divide(x * y, z),
  '+-': (x, y, z) => x + y - z,
  '+/': (x, y, z) => divide(x + y, z),
  '?:': (x, y, z) => (x > 0 ? y : z),
  abs: (x) => Math.abs(x),
  at2: (x, y) => toAngle(Math.atan2(y, x)),
  cat2: (x, y, z) => x * Math.cos(Math.atan2(z, y)),
  cos: (x, y) => x * Math.cos(toRadians(y)),
  max: (x, y) => Math.max(x, y),
  min: (x, y) => Math.min(x, y),
  mod: (x, y, z) => Math.hypot(x, y, z),
  pin: (x, y, z) => (y < x ? x : Math.min(y, z)),
  sat2: (x, y, z) => x * Math.sin(Math.atan2(z, y)),
  sin: (x, y) => x * Math.sin(toRadians(y)),
  sqrt: (x) => Math.sqrt(Math.max(x, 0)),
  tan: (x, y) => x * Math.tan(toRadians(y)),
  val: (x) => x,
};

/** "wd2" is half the width, "3cd4" three quarters of a circle. */
const FRACTION = /^(\d*)(w|h|ss|c)d(\d+)$/;
const NUMBER = /^[-+]?\d+(\.\d*)?$/;

/** The guides of one shape by name. Lengths are EMU. */
export class SildraContext {
  private readonly variables: Map<string, number>;

  constructor(w: number, h: number) {
    const [ss, ls] = [Math.min(w, h), Math.max(w, h)];
    this.variables = new Map(Object.entries({ w, h, ss, ls, l: 0, t: 0, r: w, b: h, hc: w / 2, vc: h / 2 }));
  }

  setVariable(name: string, value: number): void {
    this.variables.set(name, value);
  }

  accessValue(name: string): number | undefined {
    const value = this.variables.get(name);
    const [, times, whole, parts] = (value === undefined && FRACTION.exec(name)) || [];
    if (!whole) return value;
    return divide(
      Number(times || 1) * (whole === 'c' ? FULL_CIRCLE : this.variables.get(whole)!),
      Number(parts),
    );
  }

  getRequiredVariable(name: string): number {
    const value = this.accessValue(name);
    if (value === undefined) throw new Error(`Guide ${name} is not set`);
    return value;
  }

  /** A number, or the name of a guide. */
  resolve(word: string): number {
    return NUMBER.test(word) ? parseInt(word, 10) : this.getRequiredVariable(word);
  }
}

function apply(formula: string, read: (word: string) => number): number {
  const [name = '', ...words] = formula.trim().split(/\s+/);
  if (!Object.hasOwn(FormulaRegistry, name)) throw new Error(`Formula ${name} not supported`);
  const operator = FormulaRegistry[name]!;
  // Some of the standard's own definitions have a word too many.
  const [x = 0, y = 0, z = 0] = words.slice(0, operator.length).map(read);
  return operator(x, y, z);
}

export class FormulaEval {
  constructor(private readonly formula: string) {}

  /** For a formula of numbers only, such as an adjust value. */
  static deconstructShapeGuide(formula: string): number {
    return apply(formula, (word) => parseInt(word, 10));
  }

  eval(context: SildraContext): number {
    return apply(this.formula, (word) => context.resolve(word));
  }
}
