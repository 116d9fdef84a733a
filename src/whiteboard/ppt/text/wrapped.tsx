/*
 * Renders paragraphs whose line breaks are already known, so nothing here measures or wraps text.
 * WrappedParagraph works out margins and indents, places the bullet and passes each line to Line,
 * which styles its runs through wrapRunCss. The bullet is positioned absolutely and takes no room
 * in the first line, so the indent of that line depends on whether there is one. React turns bare
 * numbers in a style into pixels, but not for lineHeight, which therefore goes through px.
 */
import type { CSSProperties } from 'react';
import { cssString, TextAlign, type WrapParagraph, type WrapRun } from '../document';
import { autoNumberBulletChar, type BulletInfo } from './numbering';
import { alignmentOf } from './paragraph';
import { getBulletChar } from '../../../base/symbol-fonts';

/** Text that the conversion service has broken into lines. */

const px = (value: number | undefined) => (value === undefined ? undefined : `${value}px`);

/**
 * Eight hex digits are read as red, green, blue and alpha: #ff000080 becomes red with an alpha of
 * 128/255, about 0.5. Other notations are passed on as they are.
 */
function colorOf(color: string | undefined): string | undefined {
  if (!color || !/^#[\da-f]{8}$/i.test(color)) return color;
  const [r, g, b, a] = [1, 3, 5, 7].map((at) => parseInt(color.slice(at, at + 2), 16));
  return a === 255 ? `rgb(${r},${g},${b})` : `rgba(${r},${g},${b},${a! / 255})`;
}

/** The deck's own face first. */
const familyOf = (font: string | undefined, uuid: string) =>
  font && `${cssString(`${font}-${uuid}`)},${cssString(font)}`;

/**
 * A raised or lowered run shrinks by as much as it moves: a baseline of 0.25 at size 20 gives 15px
 * and 25%, and -0.25 gives 15px and -25%. The percentage counts from the run's line height.
 */
export function wrapRunCss({ prop }: WrapRun, uuid: string): CSSProperties {
  const { baseline = 0, size } = prop;
  return {
    color: colorOf(prop.fillType?.color),
    fontFamily: familyOf(prop.font, uuid),
    fontSize: px(size && (1 - Math.abs(baseline)) * size),
    verticalAlign: baseline ? `${100 * baseline}%` : undefined,
    fontStyle: prop.italic ? 'italic' : 'normal',
    fontWeight: prop.bold ? 'bold' : 'normal',
    letterSpacing: px(prop.kerning ?? 0),
    lineHeight: px(prop.lineSpacing),
    backgroundColor: colorOf(prop.highlightColor),
    textDecoration: [prop.underLine && 'underline', prop.strikeThrough && 'line-through']
      .filter(Boolean)
      .join(' '),
  };
}

/**
 * The last line of a justified paragraph keeps its natural width, so a paragraph of one line is
 * not spread at all; a distributed one spreads that line too.
 */
export const isFlexSpaceBetween = (
  align: string | undefined,
  lineIndex: number,
  lineCount: number,
): boolean => align === TextAlign.dist || (align === TextAlign.just && lineIndex < lineCount - 1);

/** Latin words stay whole; between everything else a justified line may open. */
const PIECES = /[\x41-\x7a]+|[^]/gu;

/**
 * Each piece keeps the run's properties. A run with empty or no text has no match and stays as it
 * is, so Line can still draw a space for it.
 */
const piecesOf = (run: WrapRun) => run.text?.match(PIECES)?.map((text) => ({ ...run, text })) ?? [run];

interface LineProps {
  line: WrapRun[];
  uuid: string;
  style?: CSSProperties;
  justify?: boolean;
}

export function Line({ line, uuid, style, justify }: LineProps) {
  // The highest run sets the height. The div's own font size and line height are 0, so that only
  // the runs take part in placing the text.
  const height = Math.max(0, ...line.map(({ prop }) => prop.lineSpacing ?? 0));
  const spread = justify && { display: 'flex', justifyContent: 'space-between', width: '100%' };
  // In a spread line the spans are flex items, and each would apply the text indent it inherits;
  // all but the first reset it.
  return (
    <div style={{ height, fontSize: 0, lineHeight: 0, ...spread, ...style }}>
      {(justify ? line.flatMap(piecesOf) : line).map((run, i) => (
        <span key={i} style={{ ...wrapRunCss(run, uuid), textIndent: i ? 0 : undefined }}>
          {run.text || ' '}
        </span>
      ))}
    </div>
  );
}

interface WrappedProps {
  paragraph: WrapParagraph;
  bulletInfo: BulletInfo;
  uuid: string;
}

function WrappedBullet({ paragraph: { prop, lines }, bulletInfo: { number }, uuid }: WrappedProps) {
  // WrappedParagraph renders this only where bulletChar is set. Font, colour and size that follow
  // the text come from the first run of the first line, or from the bullet itself if there is no
  // such run.
  const bullet = prop.bulletChar!;
  const sample = lines[0]?.[0]?.prop;
  const font = bullet.fontFollowText && sample ? sample.font : bullet.font;
  const style: CSSProperties = {
    position: 'absolute',
    color: colorOf(bullet.colorFollowText && sample ? sample.fillType?.color : bullet.color),
    fontFamily: familyOf(font, uuid),
    fontSize: bullet.sizeFollowText && sample ? sample.size : bullet.size,
    lineHeight: px(sample?.lineSpacing),
    textIndent: Math.min(prop.indent ?? 0, 0),
  };
  const scheme = bullet.autoNumber && bullet.autoNumberType;
  const glyph = bullet.character ? getBulletChar(bullet.character, font) : getBulletChar('l');
  return (
    <div style={style}>
      {lines.length > 0 && (scheme ? number && autoNumberBulletChar(number, scheme) : glyph)}
    </div>
  );
}

export function WrappedParagraph({ animated, ...props }: WrappedProps & { animated?: CSSProperties }) {
  const { paragraph, bulletInfo, uuid } = props;
  const {
    align,
    bulletChar,
    indent = 0,
    marginLeft = 0,
    marginRight,
    spaceBefore,
    spaceAfter,
  } = paragraph.prop;
  const { lines, endParagraphRunProp: end } = paragraph;
  // With a margin of 30 and an indent of -20 the text beside a bullet starts at the margin, so
  // this is 0. With a margin of 10 it is 10, the part of the hang that reaches past the body's
  // edge.
  const afterBullet = indent < 0 ? Math.max(0, -(marginLeft + indent)) : indent;
  // Without a bullet the first line may hang back as far as the body's edge but not beyond: margin
  // 10 and indent -20 give -10.
  const textIndent = bulletChar ? afterBullet : Math.max(indent, -marginLeft);
  const alignment = { textAlign: alignmentOf(align).textAlign };
  const style: CSSProperties = {
    position: 'relative',
    whiteSpace: 'pre',
    marginLeft,
    marginRight,
    marginTop: bulletInfo.order === 0 ? 0 : spaceBefore,
    marginBottom: bulletInfo.order + 1 === bulletInfo.count ? 0 : spaceAfter,
  };
  // An empty paragraph draws no bullet, but its line break keeps the height that the end run's
  // size and spacing ask for.
  return (
    <div style={{ ...style, ...alignment, ...animated }}>
      {bulletChar && <WrappedBullet {...props} />}
      {!lines.length && (
        <span style={{ lineHeight: px(end?.lineSpacing), fontSize: end?.size }}>
          <br />
        </span>
      )}
      {lines.map((line, i) => (
        <Line
          key={i}
          line={line}
          uuid={uuid}
          style={i ? alignment : { ...alignment, textIndent }}
          justify={isFlexSpaceBetween(align, i, lines.length)}
        />
      ))}
    </div>
  );
}
