/*
 * Draws a paragraph as a list item whose lines the browser breaks. The smallest style in it sets
 * the line that the whole item holds open, and each run is then placed against that line, so that
 * mixed sizes and fonts share a baseline. Paragraph puts the bullet, the runs and an empty last
 * line in order and has tabs placed once the elements exist.
 */
import { Fragment, memo, useLayoutEffect, useRef, type CSSProperties } from 'react';
import { AnimatedRun, type AnimeContext } from '../animation';
import type { SlideData } from '../document';
import {
  bodyStyleOf,
  paragraphStyleOf,
  partsOf,
  runStyleOf,
  toPt,
  type RunStyle,
  type Spacing,
} from '../style';
import { oncePerNode, type XMLNode } from '../xml';
import { Bullet } from './bullet';
import { textOf } from './fields';
import { hasText, type BulletInfo } from './numbering';
import { LINE, lineOf, placeOn, runCss, sizeOf } from './run-style';
import { placeTabs } from './tabs';

const RUNS = new Set(['a:r', 'a:fld', 'a:br']);

const ALIGNMENTS = new Map<string, CSSProperties>(
  Object.entries({
    r: { textAlign: 'right' },
    ctr: { textAlign: 'center' },
    just: { textAlign: 'justify' },
    justLow: { textAlign: 'justify' },
    dist: { textAlign: 'justify', textAlignLast: 'justify' },
    thaiDist: { textAlign: 'justify', textAlignLast: 'justify' },
  } as const),
);

export const alignmentOf = (align = 'l'): CSSProperties => ALIGNMENTS.get(align) ?? { textAlign: 'left' };

const TAB: CSSProperties = { display: 'inline-block' };

/**
 * Runs without text are dropped, so that they have no say in the line height. Fields stay, as
 * their text may be computed, and so do breaks.
 */
const runsOf = oncePerNode((paragraph) =>
  paragraph.elements
    .filter(({ name }) => RUNS.has(name))
    .map((node) => ({ node, style: runStyleOf(paragraph, node.childElementOptional('a:rPr')) }))
    .filter(({ node }) => node.name !== 'a:r' || node.childElementOptional('a:t')?.text),
);

/**
 * The look of an empty last line: the paragraph's end properties, or else those of its first run.
 */
const endMarkOf = (paragraph: XMLNode) =>
  runStyleOf(
    paragraph,
    paragraph.childElementOptional('a:endParaRPr') ?? paragraph.childElementOptional('a:r', 'a:rPr'),
  );

const lineIn = (paragraph: XMLNode, run: RunStyle) =>
  lineOf(
    run,
    paragraphStyleOf(paragraph).lnSpc,
    bodyStyleOf(paragraph.parent!),
    partsOf(paragraph).userFonts,
  );

/**
 * A paragraph without any runs counts as one empty line.
 */
const endsInEmptyLine = (paragraph: XMLNode) => (runsOf(paragraph).at(-1)?.node.name ?? 'a:br') === 'a:br';

/** The styles that decide how high the paragraph's lines are, the smallest first. */
const stylesBySize = oncePerNode((paragraph) => {
  const styles = runsOf(paragraph).map(({ style }) => style);
  // This also keeps the list from being empty: a paragraph without runs gets its end mark here,
  // which the lookups of the first and last style rely on.
  if (endsInEmptyLine(paragraph)) styles.push(endMarkOf(paragraph));
  return styles.sort((one, other) => one.sz - other.sz);
});

const leastLineOf = oncePerNode((paragraph) => lineIn(paragraph, stylesBySize(paragraph)[0]!));

function cssOf(paragraph: XMLNode, run: RunStyle): CSSProperties {
  const body = bodyStyleOf(paragraph.parent!);
  // The shift is a share of the full size, not of the smaller size that raised text is drawn in: a
  // baseline of 0.3 at 20pt raises by 6pt.
  const place = placeOn(leastLineOf(paragraph), lineIn(paragraph, run), run.baseline * sizeOf(run, body));
  return { ...runCss(run, body, partsOf(paragraph).userFonts), ...place };
}

function boxOf(paragraph: XMLNode, { order, count }: BulletInfo): CSSProperties {
  const body = bodyStyleOf(paragraph.parent!);
  const style = paragraphStyleOf(paragraph);
  // Spacing given in lines goes by the largest style, while the line itself goes by the smallest.
  const size = sizeOf(stylesBySize(paragraph).at(-1)!, body);
  const line = leastLineOf(paragraph);
  // Fixed points win over lines: half a line at 20pt is 0.5 * 20 * 1.2 = 12pt. The outer edges of
  // the body get no gap unless it asks for one.
  const gap = ({ lines, points }: Spacing, atEdge: boolean) =>
    atEdge && !body.spcFirstLastPara ? 0 : `${points ?? lines * size * LINE}pt`;

  // The lift moves the whole item down to its baseline. Gaps are padding because neighbouring
  // margins would collapse into one. The first line can't hang out further than the left margin: a
  // margin of 10 with an indent of -30 gives -10.
  return {
    display: 'block',
    position: 'relative',
    insetBlockStart: `${line.lift}pt`,

    marginBlock: 0,
    marginInline: `${toPt(style.marL)} ${toPt(style.marR)}`,
    paddingInline: 0,
    paddingBlock: `${gap(style.spcBef, order === 0)} ${gap(style.spcAft, order + 1 === count)}`,
    textIndent: toPt(Math.max(style.indent, -style.marL)),
    direction: style.rtl ? 'rtl' : 'ltr',
    ...line.css,
    ...alignmentOf(style.algn),
  };
}

interface ParagraphProps {
  paragraphXML: XMLNode;
  bulletInfo: BulletInfo;
  slide: SlideData;
  animeContext?: AnimeContext;
}

/** Not drawn again while an effect moves its paragraph. */
const Runs = memo(function Runs({ paragraphXML, slide, animeContext }: ParagraphProps) {
  const runs = runsOf(paragraphXML);
  return runs.map(({ node, style }, i) => {
    const css = cssOf(paragraphXML, style);
    if (node.name === 'a:br') {
      // A break after text only ends that line. One that comes first or follows another break is
      // alone on its line and needs a style to give it height.
      const alone = (runs[i - 1]?.node.name ?? 'a:br') === 'a:br';
      return <Break key={i} style={alone ? css : undefined} />;
    }
    // Each tab becomes a span of its own between the pieces, so "a\tb" gives a, a tab span and b.
    return textOf(node, style, slide.number)
      .split('\t')
      .map((text, piece) => (
        <Fragment key={`${i}-${piece}`}>
          {piece > 0 && <span data-tab style={TAB} />}
          <span lang={style.language} style={css}>
            <AnimatedRun run={node} text={text} animeContext={animeContext} />
          </span>
        </Fragment>
      ));
  });
});

/** With a style it holds an empty line open. */
const Break = ({ style }: { style?: CSSProperties }) => (
  <span style={style}>
    <br />
  </span>
);

/** A paragraph that the browser breaks into lines. */
export function Paragraph({ animated, ...content }: ParagraphProps & { animated?: CSSProperties }) {
  // The animated style stays out of content, which goes to Runs; a new style on every frame would
  // otherwise defeat its memo.
  const { paragraphXML, bulletInfo, slide } = content;
  const element = useRef<HTMLLIElement>(null);
  const style = paragraphStyleOf(paragraphXML);
  const runs = runsOf(paragraphXML);
  const hasTabs = runs.some(({ node }) => node.childElementOptional('a:t')?.text.includes('\t'));
  // Tabs are placed after the elements are in the page but before the browser paints, so unplaced
  // tabs are never seen.
  useLayoutEffect(() => {
    if (hasTabs) placeTabs(element.current!, style);
  }, [hasTabs, style]);
  // A bullet is drawn only when there is text, which also means that a first run exists to serve
  // as its sample. The extra break is needed because a trailing line break alone opens no new
  // line. The animated style comes last and so wins over the box.
  return (
    <li
      ref={element}
      className={`Paragraph-${bulletInfo.order}`}
      style={{ ...boxOf(paragraphXML, bulletInfo), ...animated }}
    >
      {hasText(paragraphXML) && (
        <Bullet
          paragraph={style}
          body={bodyStyleOf(paragraphXML.parent!)}
          sample={runs[0]!.style}
          number={bulletInfo.number}
          resourceLoader={slide.resourceLoader}
        />
      )}
      <Runs {...content} />
      {endsInEmptyLine(paragraphXML) && <Break style={cssOf(paragraphXML, endMarkOf(paragraphXML))} />}
      {hasTabs && <span data-tab style={TAB} />}
    </li>
  );
}
