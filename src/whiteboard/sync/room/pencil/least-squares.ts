/** Smaller eigenvalues, relative to the largest, are rounding errors: that direction is free. */
const FREE_DIRECTION = 1e-12;
/** Jacobi's method on 4 by 4 numbers is done after five or six sweeps. */
const SWEEPS = 12;

type Matrix = number[][];

const dot = (a: readonly number[], b: readonly number[]): number =>
  a.reduce((sum, value, i) => sum + value * b[i]!, 0);

const unit = (size: number): Matrix =>
  Array.from({ length: size }, (_, i) => Array.from({ length: size }, (_, j) => Number(i === j)));

/** Turns rows (or columns) p and q against each other. */
function rotate(m: Matrix, p: number, q: number, cos: number, sin: number, byColumn: boolean): void {
  for (let k = 0; k < m.length; k++) {
    const [rowP, rowQ, i, j] = byColumn ? [m[k]!, m[k]!, p, q] : [m[p]!, m[q]!, k, k];
    const [a, b] = [rowP[i]!, rowQ[j]!];
    rowP[i] = cos * a - sin * b;
    rowQ[j] = sin * a + cos * b;
  }
}

/** Eigenvalues and eigenvectors (as columns) of a symmetric matrix, which is used up. */
function diagonalize(m: Matrix): { values: number[]; vectors: Matrix } {
  const vectors = unit(m.length);
  for (let sweep = 0; sweep < SWEEPS; sweep++)
    for (let p = 0; p < m.length; p++)
      for (let q = p + 1; q < m.length; q++) {
        if (m[p]![q] === 0) continue;
        const angle = Math.atan2(2 * m[p]![q]!, m[q]![q]! - m[p]![p]!) / 2;
        const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
        rotate(m, p, q, cos, sin, false);
        rotate(m, p, q, cos, sin, true);
        rotate(vectors, p, q, cos, sin, true);
      }
  return { values: m.map((row, i) => row[i]!), vectors };
}

/**
 * The coefficients c with the least sum of (row · c - value)² over all rows; where several have it, the
 * ones nearest to `start`.
 */
export function leastSquares(rows: Matrix, values: readonly number[], start: readonly number[]): number[] {
  const missing = rows.map((row, i) => values[i]! - dot(row, start));
  const normal = start.map((_, i) =>
    start.map((_, j) => rows.reduce((sum, row) => sum + row[i]! * row[j]!, 0)),
  );
  const right = start.map((_, i) => rows.reduce((sum, row, k) => sum + row[i]! * missing[k]!, 0));
  const { values: eigenvalues, vectors } = diagonalize(normal);
  const least = Math.max(...eigenvalues) * FREE_DIRECTION;
  const result = [...start];
  eigenvalues.forEach((eigenvalue, k) => {
    if (eigenvalue <= least) return;
    const direction = vectors.map((row) => row[k]!);
    const step = dot(direction, right) / eigenvalue;
    direction.forEach((part, i) => (result[i]! += step * part));
  });
  return result;
}
