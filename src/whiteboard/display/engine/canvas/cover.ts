import type { Rectangle } from '../../../primitives';

/** Cells that cover a view, about. */
const favorBucketsCount = 12;
/** Scene units of a cell's side at exponent 0. */
const bucketUnitSize = 256;
/** How far a zoom may leave its band before the grid changes, so that small zooms to and fro don't. */
const ExponentBuffer = 0.25;

/** Columns and rows of cells; the ends are not in it. */
export interface GridRange {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** Cells double their side with each step of the exponent. */
export function exponentOf({ width, height }: Rectangle, previous?: number): number {
  const area = width * height || 1;
  const exact = Math.log(area / (favorBucketsCount * bucketUnitSize ** 2)) / (2 * Math.LN2);
  const isKept =
    previous !== undefined && exact >= previous - 1 - ExponentBuffer && exact <= previous + ExponentBuffer;
  return isKept ? previous : Math.ceil(exact);
}

export const cellSide = (exponent: number): number => bucketUnitSize * 2 ** exponent;

export const rangeOf = ({ originX, originY, width, height }: Rectangle, side: number): GridRange => ({
  left: Math.floor(originX / side),
  top: Math.floor(originY / side),
  right: Math.ceil((originX + width) / side),
  bottom: Math.ceil((originY + height) / side),
});

export function* cellsOf({ left, top, right, bottom }: GridRange): Generator<[column: number, row: number]> {
  for (let row = top; row < bottom; row++)
    for (let column = left; column < right; column++) yield [column, row];
}
