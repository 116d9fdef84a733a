/** The value of a formula, given the values of its names (`#ppt_x`, `ppt_w`, `$`). */
export type Formula = (variable: (name: string) => number) => number;

/** Characters. The office programs' longest has about 120; the limit bounds the parser's depth. */
const LONGEST = 1000;

/**
 * The last branch takes any other visible character by itself, so an unknown sign becomes a token
 * and is refused later instead of being skipped. A sign is not part of a number: "2-1" must give
 * three tokens.
 */
const TOKEN = /(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?|#?[a-z_][\w.]*|\S/gi;

const FUNCTIONS = new Map<string, (...values: number[]) => number>([
  ...(['abs', 'acos', 'asin', 'atan', 'ceil', 'cos', 'cosh', 'exp', 'floor'] as const).map(
    (name) => [name, Math[name]] as const,
  ),
  ...(['max', 'min', 'sin', 'sinh', 'sqrt', 'tan', 'tanh'] as const).map(
    (name) => [name, Math[name]] as const,
  ),
  ['ln', Math.log],
  ['deg', (radians) => (radians * 180) / Math.PI],
  ['rad', (degrees) => (degrees * Math.PI) / 180],
]);

const CONSTANTS = new Map([
  ['pi', Math.PI],
  ['e', Math.E],
]);

const OPERATORS = new Map<string, { rank: number; apply(a: number, b: number): number }>([
  ['+', { rank: 1, apply: (a, b) => a + b }],
  ['-', { rank: 1, apply: (a, b) => a - b }],
  ['*', { rank: 2, apply: (a, b) => a * b }],
  ['/', { rank: 2, apply: (a, b) => a / b }],
  ['%', { rank: 2, apply: (a, b) => a % b }],
  ['^', { rank: 3, apply: (a, b) => a ** b }],
]);

/** Reads "#ppt_y-sin(pi*$)/3" and its like. A text that is no formula gives nothing. */
export function parseFormula(text: string | undefined): Formula | undefined {
  if (!text || text.length > LONGEST) return undefined;
  const tokens = text.toLowerCase().match(TOKEN) ?? [];
  try {
    const formula = expression(tokens, 1);
    // Tokens left over mean that only a beginning could be read: "alert(1)" yields the name
    // `alert` and stops before the bracket, so the whole text is refused.
    return tokens.length === 0 ? formula : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Climbs by precedence and takes what it reads off the front of the shared `tokens`. The right
 * side must have a higher rank, so equal ranks group from the left: 8-3-2 is (8-3)-2 = 3.
 */
function expression(tokens: string[], leastRank: number): Formula {
  let result = operand(tokens);
  for (;;) {
    const operator = OPERATORS.get(tokens[0] ?? '');
    if (!operator || operator.rank < leastRank) return result;
    tokens.shift();
    // Both sides are held in constants because `result` is assigned anew below; a closure over
    // `result` itself would call itself without end.
    const [left, right] = [result, expression(tokens, operator.rank + 1)];
    result = (variable) => operator.apply(left(variable), right(variable));
  }
}

function operand(tokens: string[]): Formula {
  const token = tokens.shift() ?? '';
  if (token === '+') return operand(tokens);
  if (token === '-') {
    const inner = operand(tokens);
    // The sign takes just the operand after it, so "-3^2" is (-3)^2 = 9.
    return (variable) => -inner(variable);
  }
  if (token === '(') return listUpToBracket(tokens)[0]!;
  const call = FUNCTIONS.get(token);
  if (call && tokens.shift() === '(') {
    const list = listUpToBracket(tokens);
    return (variable) => call(...list.map((formula) => formula(variable)));
  }
  const number = CONSTANTS.get(token) ?? parseFloat(token);
  if (Number.isFinite(number)) return () => number;
  // Names aren't checked while parsing. For an unknown one `variablesOf` gives NaN, and
  // `numberChange` then leaves the pose as it was.
  if (/^[#$a-z]/.test(token)) return (variable) => variable(token);
  throw new SyntaxError(`unexpected "${token}"`);
}

/**
 * Expects the opening bracket to be gone already and takes the closing one. Empty brackets throw,
 * since `operand` then meets ")".
 */
function listUpToBracket(tokens: string[]): Formula[] {
  const first = expression(tokens, 1);
  const next = tokens.shift();
  if (next === ',') return [first, ...listUpToBracket(tokens)];
  if (next !== ')') throw new SyntaxError('a bracket is left open');
  return [first];
}
