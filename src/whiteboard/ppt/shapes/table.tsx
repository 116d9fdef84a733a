/*
 * Draws a table as an HTML table with fixed column widths, so the browser handles spans and lets
 * rows grow. TableGraph reads the grid and the row heights and gives each Cell the measures from
 * its own position onwards. From those the cell adds up its size over its spans, then stacks
 * picture fill, diagonals, text and borders. Measures stay in EMU until they are written as CSS or
 * SVG.
 */
import type { CSSProperties } from 'react';
import type { SlideData, WrapShape } from '../document';
import { Picture, svgBox } from '../geometry';
import { bodyStyleOf, cellsOf, cellStyleOf, cssBackground, EmuToPx, ensureColor, ImageFill } from '../style';
import { readOutline, SIDES, tableBackground, toPt, type BorderStyle } from '../style';
import { TxBody } from '../text';
import type { XMLNode } from '../xml';
import type { ContentProps } from './shape';
import { wrapResourceOf } from './surroundings';

/**
 * An anchor that isn't listed here, or a cell without text, falls back to the top.
 */
const VERTICAL_ALIGN = new Map(Object.entries({ ctr: 'middle', b: 'bottom' }));
const DIAGONALS = [
  ['a:lnTlToBr', { x1: 0, y1: 0, x2: '100%', y2: '100%' }],
  ['a:lnBlToTr', { x1: 0, y1: '100%', x2: '100%', y2: 0 }],
] as const;

/** Whole pixels, as a browser draws a border. */
const widthOf = (line: BorderStyle | undefined) => (line ? Math.max(Math.round(line.width / EmuToPx), 1) : 0);

/** A slide's borders take no room, unlike those of CSS: they lie over the cell's edges. */
function Borders({ cell }: { cell: XMLNode }) {
  // The order of SIDES is what each() joins, so it has to be that of CSS shorthands: top, right,
  // bottom, left.
  const lines = SIDES.map((side) => cellStyleOf(cell).borders[side]);
  if (!lines.some(Boolean)) return null;
  const each = (value: (line: BorderStyle | undefined) => string) => lines.map(value).join(' ');
  const style: CSSProperties = {
    position: 'absolute',
    zIndex: 1,
    inset: each((line) => `${-widthOf(line) / 2}px`),
    borderStyle: each((line) => line?.type ?? 'none'),
    borderWidth: each((line) => `${widthOf(line)}px`),
    borderColor: each((line) => (line ? ensureColor(line.color) : 'transparent')),
  };
  return <div style={style} />;
}

function Diagonals({ cell }: { cell: XMLNode }) {
  return DIAGONALS.map(([name, ends]) => {
    // Only the cell's own properties are read, so a diagonal line from a table style isn't drawn.
    const own = cell.childElementOptional('a:tcPr', name);
    const line = own && readOutline([own]);
    if (!line?.color) return null;
    return (
      <svg key={name} style={{ ...svgBox(0, 0), width: '100%', height: '100%' }}>
        <line
          {...ends}
          stroke={ensureColor(line.color)}
          strokeWidth={widthOf(line)}
          strokeDasharray={line.strokeDashArray}
        />
      </svg>
    );
  });
}

/**
 * Both lists start at this cell, not at the table's edge, which lets a span be summed from index
 * 0.
 */
interface CellProps {
  cell: XMLNode;
  /** "row-column". */
  place: string;
  /** EMU, of the columns and rows from this cell on. */
  widths: number[];
  heights: number[];
  slide: SlideData;
  wrap?: WrapShape;
}

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0);

function Cell({ cell, place, widths, heights, slide, wrap }: CellProps) {
  // A cell that another one spans must yield no td, or the browser would push the rest of the row
  // to the right. It still counts in the place of the cells after it.
  if (cell.attr.getBoolean('hMerge', false) || cell.attr.getBoolean('vMerge', false)) return null;
  const [colSpan, rowSpan] = [cell.attr.getNumber('gridSpan', 1), cell.attr.getNumber('rowSpan', 1)];
  // With columns of 100 and 200 pixels, a cell in the first one that spans two is 300 wide. A span
  // that reaches past the last column adds only the columns there are.
  const [width, height] = [sum(widths.slice(0, colSpan)), sum(heights.slice(0, rowSpan))];
  const body = cell.childElementOptional('a:txBody');
  const { fillColor } = cellStyleOf(cell);
  const verticalAlign = VERTICAL_ALIGN.get(body ? bodyStyleOf(body).anchor : '') ?? 'top';
  const size = { width: width / EmuToPx, height: height / EmuToPx };
  // The relative position makes the td the reference for the absolutely placed borders. Its own
  // border and padding are 0, so neither takes room from the text.
  return (
    <td
      data-cell={`tc-${place}`}
      colSpan={colSpan}
      rowSpan={rowSpan}
      style={{ position: 'relative', padding: 0, border: 0, verticalAlign, ...cssBackground(fillColor) }}
    >
      {fillColor instanceof ImageFill && (
        <svg style={{ ...svgBox(size.width, size.height), overflow: 'hidden' }}>
          <Picture fill={fillColor} resourceLoader={slide.resourceLoader} {...size} />
        </svg>
      )}
      <Diagonals cell={cell} />
      {body && (
        <TxBody
          txBodyXML={body}
          {...{ width, height, slide }}
          insideTable
          textBodyWrapResource={wrap?.textBodyMap?.[place]}
        />
      )}
      <Borders cell={cell} />
    </td>
  );
}

/** Rows grow with their text, as they do on a slide. */
export function TableGraph({ shapeXML, enclosure: { slide } }: ContentProps) {
  const table = shapeXML.childElement('a:graphic', 'a:graphicData', 'a:tbl');
  const widths = table
    .childElement('a:tblGrid')
    .elementsWithName('a:gridCol')
    .map(({ attr }) => attr.getNumber('w', 0));
  // These have to match the rows of cellsOf one to one, since each row takes its height by index.
  const heights = table.elementsWithName('a:tr').map(({ attr }) => attr.getNumber('h', 0));
  const wrap = wrapResourceOf(shapeXML, slide);
  const style: CSSProperties = {
    width: toPt(sum(widths)),
    margin: 0,
    tableLayout: 'fixed',
    borderCollapse: 'collapse',
    // Keeps the borders below the shapes that lie over the table.
    isolation: 'isolate',
    direction: table.childElementOptional('a:tblPr')?.attr.getBoolean('rtl', false) ? 'rtl' : 'ltr',
    ...cssBackground(tableBackground(table)),
  };
  // The row heights set below act as minimums, as CSS has it for tables, so long text makes a row
  // taller. The fixed layout keeps the columns at their given widths whatever the cells hold.
  return (
    <table style={style}>
      <colgroup>
        {widths.map((width, c) => (
          <col key={c} style={{ width: toPt(width) }} />
        ))}
      </colgroup>
      <tbody>
        {cellsOf(table).map((cells, r) => (
          <tr key={r} data-row={`tr-${r}`} style={{ height: toPt(heights[r]!) }}>
            {cells.map((cell, c) => (
              <Cell
                key={c}
                place={`${r}-${c}`}
                widths={widths.slice(c)}
                heights={heights.slice(r)}
                {...{ cell, slide, wrap }}
              />
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
