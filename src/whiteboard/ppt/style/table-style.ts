/*
 * Resolves how a table and its cells look from their own properties and the table's style.
 * `areaOf` finds the rows and columns that a cell covers, and `regionsOf` turns them into the
 * parts of the style that apply, strongest first. Fill, text and borders are read from that list,
 * and a border also weighs the claim of the neighbour across the edge. `cellStyleOf` gathers the
 * result, which `cellAttributes` flattens into named values. Cells reach their table through
 * `parent`, so they must still hang in their `a:tr` and `a:tbl`.
 */
import { oncePerNode, type XMLNode } from '../xml';
import { Cascade } from './cascade';
import { UNDEFINED, type Color } from './color';
import { FILL, type Fill } from './fill';
import { readOutline, type BorderStyle } from './outline';
import { COLOR, getColor } from './read-color';
import { partsOf } from './slide-parts';
import { readFill, referredFill, themeTypeface } from './theme';

export const SIDES = ['top', 'right', 'bottom', 'left'] as const;
type Side = (typeof SIDES)[number];

/** Rows and columns from the first to the last, both included. */
type Area = Record<Side, number>;

const OWN_LINE = { top: 'a:lnT', right: 'a:lnR', bottom: 'a:lnB', left: 'a:lnL' };
const OPPOSITE = { top: 'bottom', right: 'left', bottom: 'top', left: 'right' } as const;

/** What a shape's style or a table's style says about text. */
export interface TextDefaults {
  color?: Color;
  /** A family, or "+mn-lt" and the like. */
  latin?: string;
  eastAsian?: string;
  bold?: boolean;
  italic?: boolean;
}

export function fontReferenceDefaults(reference: XMLNode | undefined): TextDefaults {
  if (!reference) return {};
  const index = reference.attr.getStringOptional('idx');
  // "major" gives "+mj-lt" and "+mj-ea", names that `themeTypeface` resolves later. An `idx` other
  // than these two gives no family, but the colour still counts.
  const role = index === 'major' ? '+mj' : index === 'minor' ? '+mn' : undefined;
  const color = getColor(reference.childElementOptional(COLOR), partsOf(reference));
  return { color, latin: role && `${role}-lt`, eastAsian: role && `${role}-ea` };
}

/** The cells of an `a:tbl` by row and grid column, covered ones too. */
export const cellsOf = oncePerNode((table) =>
  table.elementsWithName('a:tr').map((row) => row.elementsWithName('a:tc')),
);

const styleOf = oncePerNode((table) => {
  const properties = table.childElementOptional('a:tblPr');
  const id = properties?.childElementOptional('a:tableStyleId')?.text.trim();
  const known = partsOf(table).tableStyles?.element?.elements;
  // Without an id the search is skipped, since a missing id would match a style that has no
  // `styleId` either. A style written inside the table outranks the named one.
  const named = id ? known?.find(({ attr }) => attr.getStringOptional('styleId') === id) : undefined;
  return properties?.childElementOptional('a:tableStyle') ?? named;
});

/** The fill of an element that holds either an `a:fill` or an `a:fillRef`. */
function styleFill(holder: XMLNode | undefined): Fill | undefined {
  const fill = holder?.childElementOptional('a:fill', FILL);
  return fill ? readFill(fill) : referredFill(holder?.childElementOptional('a:fillRef'));
}

export function tableBackground(table: XMLNode): Fill | undefined {
  const own = table.childElementOptional('a:tblPr', FILL);
  return own ? readFill(own) : styleFill(styleOf(table)?.childElementOptional('a:tblBg'));
}

const areaOf = oncePerNode((cell): Area => {
  const row = cell.parent!;
  // Both positions are found by the identity of the node. The first cell of the second row, with
  // `rowSpan` 2 and `gridSpan` 3, gets top 1, left 0, bottom 2, right 2.
  const top = row.parent!.elementsWithName('a:tr').indexOf(row);
  const left = cellsOf(row.parent!)[top]!.indexOf(cell);
  const [rows, columns] = [cell.attr.getNumber('rowSpan', 1), cell.attr.getNumber('gridSpan', 1)];
  return { top, left, bottom: top + rows - 1, right: left + columns - 1 };
});

interface Region {
  style: XMLNode;
  area: Area;
  /** Higher wins. */
  rank: number;
}

/** The regions of the table's style that a cell lies in, the strongest first. */
const regionsOf = oncePerNode((cell): Region[] => {
  const table = cell.parent!.parent!;
  const at = areaOf(cell);
  const on = (flag: string) => table.childElementOptional('a:tblPr')?.attr.getBoolean(flag, false) ?? false;
  const cells = cellsOf(table);
  const whole = { top: 0, left: 0, bottom: cells.length - 1, right: cells[at.top]!.length - 1 };
  const row = { ...whole, top: at.top, bottom: at.bottom };
  const column = { ...whole, left: at.left, right: at.right };
  // With `>=` a merged cell counts as last when its span reaches or passes the final row or
  // column.
  const [north, south] = [on('firstRow') && at.top === 0, on('lastRow') && at.bottom >= whole.bottom];
  const [west, east] = [on('firstCol') && at.left === 0, on('lastCol') && at.right >= whole.right];
  // Bands are counted after the header: with one, row 1 gives (1 - 1) % 2 + 1 = 1 and row 2 gives
  // 2. Row 0 would give 0, but as the header it takes no band.
  const band = (index: number, header: boolean) => ((index - Number(header)) % 2) + 1;
  const weakestFirst: [string, boolean, Area][] = [
    ['wholeTbl', true, whole],
    [`band${band(at.top, on('firstRow'))}H`, on('bandRow') && !north && !south, row],
    [`band${band(at.left, on('firstCol'))}V`, on('bandCol') && !west && !east, column],
    ['lastCol', east, column],
    ['firstCol', west, column],
    ['lastRow', south, row],
    ['seCell', south && east, at],
    ['swCell', south && west, at],
    ['firstRow', north, row],
    ['neCell', north && east, at],
    ['nwCell', north && west, at],
  ];
  // The rank is the place in the full list, given before absent parts drop out, so that the ranks
  // of neighbouring cells compare: `firstRow` is 8 for both.
  const regions = weakestFirst.flatMap(([name, applies, area], rank) => {
    const style = applies && styleOf(table)?.childElementOptional(`a:${name}`);
    return style ? [{ style, area, rank }] : [];
  });
  return regions.reverse();
});

/** What one cell wants on one of its sides, and how strongly. */
function claimOn(cell: XMLNode | undefined, side: Side): { line: BorderStyle; rank: number } | undefined {
  if (!cell) return undefined;
  const own = cell.childElementOptional('a:tcPr', OWN_LINE[side]);
  // The cell's own line needs a fill to win outright. Without one it is still passed on below,
  // ahead of the style's line.
  if (own?.childElementOptional(FILL)) return { line: readOutline([own]), rank: Infinity };
  const inside = side === 'top' || side === 'bottom' ? 'a:insideH' : 'a:insideV';
  for (const { style, area, rank } of regionsOf(cell)) {
    // A region's outer border holds only where the cell touches the region's edge. For a cell in
    // row 1, `wholeTbl` starts at row 0, so its top comes from `a:insideH`.
    const edge = area[side] === areaOf(cell)[side] ? `a:${side}` : inside;
    const border = style.childElementOptional('a:tcStyle', 'a:tcBdr', edge);
    if (!border) continue;
    const line = readOutline(
      [own, border.childElementOptional('a:ln')],
      border.childElementOptional('a:lnRef'),
    );
    return { line, rank };
  }
  return undefined;
}

/** Two cells share an edge: both draw the stronger claim. */
function borderOf(cell: XMLNode, side: Side): BorderStyle | undefined {
  const { top, left, bottom, right } = areaOf(cell);
  // Steps past the whole span: a cell over rows 1 and 2 looks at row 3 below it. Off the table
  // there is no cell and so no claim.
  const row = side === 'top' ? top - 1 : side === 'bottom' ? bottom + 1 : top;
  const column = side === 'left' ? left - 1 : side === 'right' ? right + 1 : left;
  const own = claimOn(cell, side);
  const other = claimOn(cellsOf(cell.parent!.parent!)[row]?.[column], OPPOSITE[side]);
  // The -1 lets a neighbour of rank 0 win where the cell claims nothing, and equal ranks keep the
  // cell's own line. If the winner has no colour there is no border; the loser is not tried again.
  const { line } = (other && other.rank > (own?.rank ?? -1) ? other : own) ?? {};
  return line?.color && line;
}

function textDefaultsOf(cell: XMLNode): TextDefaults {
  const text = new Cascade(regionsOf(cell).map(({ style }) => style)).down('a:tcTxStyle');
  const referred = fontReferenceDefaults(text.child('a:fontRef'));
  // Off becomes `undefined`, because `runStyleOf` would take `false` for an answer and look no
  // further.
  const isOn = (name: string) => text.attr.getBoolean(name, false) || undefined;
  return {
    ...referred,
    latin: text.child('a:font', 'a:latin')?.attr.getStringOptional('typeface') ?? referred.latin,
    color: getColor(text.child(COLOR), partsOf(cell)) ?? referred.color,
    bold: isOn('b'),
    italic: isOn('i'),
  };
}

export const cellStyleOf = oncePerNode((cell) => {
  const own = cell.childElementOptional('a:tcPr', FILL);
  const styled = regionsOf(cell).map(({ style }) => styleFill(style.childElementOptional('a:tcStyle')));
  const [top, right, bottom, left] = SIDES.map((side) => borderOf(cell, side));
  return {
    fillColor: own ? readFill(own) : (styled.find(Boolean) ?? UNDEFINED),
    borders: { top, right, bottom, left },
    text: textDefaultsOf(cell),
  };
});

/** The same as attributes of the `a:tcPr`, named "row-column-…". */
export function cellAttributes(properties: XMLNode): Record<string, unknown> {
  const cell = properties.parent!;
  const { fillColor, borders, text } = cellStyleOf(cell);
  const values: Record<string, unknown> = {
    fillColor,
    fontFamily: text.latin && themeTypeface(text.latin, partsOf(cell)),
    isBold: text.bold ?? false,
    isItalic: text.italic ?? false,
  };
  for (const side of SIDES) {
    values[`${side}BorderStyle`] = borders[side]?.type ?? 'none';
    values[`${side}BorderWidth`] = borders[side]?.width ?? 0;
    values[`${side}BorderColor`] = borders[side]?.color ?? UNDEFINED;
  }
  // The position leads each key: a cell in the first row and third column gives "0-2-fillColor".
  const { top, left } = areaOf(cell);
  return Object.fromEntries(Object.entries(values).map(([key, value]) => [`${top}-${left}-${key}`, value]));
}
