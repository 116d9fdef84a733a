/*
 * Turns a paragraph of a page's notes into HTML. `Note` sets alignment, margins and bullet, then
 * gives its runs to `Run`, which picks the element for the text while `styleOf` works out its CSS.
 */
import type { CSSProperties, ReactNode } from 'react';
import type { NoteParagraph, NoteRun } from '../../../wire/conversion';
import { alignmentOf } from '../text/paragraph';

/** By the way that the deck's name for the line begins. */
const LINE_STYLES = [
  ['dbl', 'double'],
  ['wavy', 'wavy'],
  ['dotted', 'dotted'],
  ['dot', 'dashed'],
  ['dash', 'dashed'],
] as const;

/**
 * The first matching start decides the line, so 'dotted' has to be tried before 'dot':
 * 'dottedHeavy' becomes dotted, 'dotDash' dashed. A name without a match, such as 'sng', gets the
 * browser's default line.
 */
function styleOf({ bold, italic, underLine = 'none', wordSpace, baseline }: NoteRun): CSSProperties {
  return {
    letterSpacing: wordSpace,
    verticalAlign: baseline,
    textDecorationLine: underLine === 'none' ? undefined : 'underline',
    textDecorationStyle: LINE_STYLES.find(([start]) => underLine.startsWith(start))?.[1],
    fontWeight: bold ? 'bolder' : undefined,
    fontStyle: italic ? 'italic' : undefined,
  };
}

function Run({ run }: { run: NoteRun }): ReactNode {
  const { text, strikeThrough, runType } = run;
  const style = styleOf(run);
  // HTML would fold a tab into a plain space, so a run with one keeps its white space.
  if (text.includes('\t')) return <span style={{ ...style, whiteSpace: 'pre-wrap' }}>{text}</span>;
  if (strikeThrough === 'sngStrike')
    return (
      <s>
        <span style={style}>{text}</span>
      </s>
    );
  if (runType === 'br') return <br />;
  // A run of another type yields false, which React draws as nothing.
  return runType === 'text' && <span style={style}>{text}</span>;
}

/**
 * A bullet that starts as a number gets a dot: "1" becomes "1.", while "•" stays as it is.
 * No-break spaces are used because ordinary ones would collapse.
 */
const bulletOf = (buchar: string) =>
  `${buchar}${Number.isNaN(Number.parseFloat(buchar)) ? '' : '.'}\u00A0\u00A0`;

/**
 * A paragraph without runs gets a line break, so that an empty line keeps its height.
 */
export function Note({ paragraph }: { paragraph: NoteParagraph }): ReactNode {
  const { align, marginLeft, marginRight, indent, buchar, runs } = paragraph;
  return (
    <div style={{ ...alignmentOf(align), marginLeft, marginRight, textIndent: indent }}>
      {buchar && bulletOf(buchar)}
      {runs?.length ? runs.map((run, at) => <Run key={at} run={run} />) : <br />}
    </div>
  );
}
