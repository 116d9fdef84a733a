/*
 * Draws a text body either stretched over its box or set around a ring, as the body's preset warp
 * asks. WarpView reads the preset and its adjust value and hands the WarpText to Ring or
 * Stretched. Both lay the letters out unscaled and then fit them with CSS transforms, so the fit
 * rests on the measures that WarpText already holds. Box and font sizes are in points but run
 * widths in pixels, so one side goes through ptToPx before the two meet in a ratio.
 */
import type { CSSProperties, PropsWithChildren } from 'react';
import { animatedStyle, TextAnimation, type AnimeContext } from '../animation';
import { FormulaEval } from '../geometry';
import { ptToPx, STPercentage100 } from '../style';
import type { XMLNode } from '../xml';
import type { WarpText } from './warp-text';

/** The warps that have a view of their own; every other one stretches its text over the box. */
export enum PresetType {
  textNoShape = 'textNoShape',
  textPlain = 'textPlain',
  textRingInside = 'textRingInside',
  textRingOutside = 'textRingOutside',
}

/** Points. A ring is built at this size and then scaled. */
const RING = { width: 200, height: 100 };
/**
 * Both usual values apply only where the warp gives no guide named adj; a written 0 is kept.
 */
const USUAL_RING_ADJUST = 60000;
const USUAL_SLANT_ADJUST = 50000;

const CENTRED: CSSProperties = {
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'center',
  flex: 'none',
};
/**
 * Alignments that are not listed give undefined, which leaves a flex row packed at its start.
 */
const JUSTIFY = new Map(Object.entries({ r: 'flex-end', ctr: 'center', dist: 'space-between' }));

const degrees = (radians: number) => (radians * 180) / Math.PI;
/**
 * A text without width or size makes a scale divide by zero; Infinity or NaN would void the whole
 * CSS transform, so such a scale becomes 1.
 */
const orOne = (scale: number) => (Number.isFinite(scale) ? scale : 1);

interface ViewProps {
  text: WarpText;
  /** Of a shape whose paragraphs may be animated. */
  spId?: string;
  animeContext?: AnimeContext;
}

/** A box that comes, goes and moves with one paragraph. */
function Built(props: PropsWithChildren<ViewProps & { paragraphIndex: number; style: CSSProperties }>) {
  const { spId, animeContext, paragraphIndex, style, children } = props;
  return (
    <TextAnimation {...{ spId, animeContext, paragraphIndex }}>
      {(values) => <div style={{ ...style, ...animatedStyle(values) }}>{children}</div>}
    </TextAnimation>
  );
}

/** Sizes in points, the content's in pixels. */
function measuresOf({ rows }: WarpText) {
  // The first run with a size other than zero speaks for the whole text, and likewise for line
  // spacing. The last row counts with its font size alone: three rows of size 20 and spacing 24
  // are 2 * 24 + 20 = 68 points high.
  const runs = rows.flatMap((row) => row.runs);
  const fontSize = runs.find((run) => run.size)?.size ?? 0;
  const lineSpacing = runs.find((run) => run.lineSpacing)?.lineSpacing ?? 0;
  return {
    fontSize,
    lineSpacing,
    contentWidth: Math.max(0, ...rows.map((row) => row.runs.reduce((sum, run) => sum + run.width, 0))),
    contentHeight: ptToPx(Math.max(rows.length - 1, 0) * lineSpacing + fontSize),
  };
}

/** The text fills the box, leaning by `slant` radians. */
function Stretched({ slant = 0, aligned, ...view }: ViewProps & { slant?: number; aligned?: boolean }) {
  const { text } = view;
  const { width, height, rows } = text;
  const { fontSize, lineSpacing, contentWidth, contentHeight } = measuresOf(text);
  const scaleX = orOne(ptToPx(width) / (contentWidth + Math.abs(Math.tan(slant)) * ptToPx(height)));
  const scaleY = orOne(ptToPx(height) / contentHeight);
  // CSS applies the rightmost function first, so the skew acts on text that is already scaled and
  // its angle is not distorted by the scales.
  const transform = `skew(${degrees(slant)}deg) scaleY(${scaleY}) scaleX(${scaleX})`;
  // Spread after the run's own style, so all letters share the size that measuresOf found, and
  // spaces are kept.
  const font = { fontSize: `${fontSize}pt`, lineHeight: `${fontSize}pt`, whiteSpace: 'pre' } as const;
  return (
    <div style={{ ...CENTRED, width: `${width}pt`, height: `${height}pt` }}>
      <div style={{ flex: 'none', transform }}>
        {rows.map(({ paragraphIndex, align = 'l', runs }, i) => {
          // The last row is as high as its letters, to match contentHeight. An empty row has no
          // run and a spacing of 0 means none was measured; both take the common one.
          const step = i + 1 < rows.length ? runs[0]?.lineSpacing || lineSpacing : fontSize;
          const justifyContent = aligned ? JUSTIFY.get(align) : 'center';
          return (
            <Built
              key={i}
              {...view}
              paragraphIndex={paragraphIndex}
              style={{ display: 'flex', alignItems: 'flex-start', justifyContent, height: `${step}pt` }}
            >
              {runs.flatMap((run, r) =>
                Array.from(run.text, (character, c) => (
                  <span key={`${r}-${c}`} style={{ ...run.style, ...font }}>
                    {character}
                  </span>
                )),
              )}
            </Built>
          );
        })}
      </div>
    </div>
  );
}

/** The letters stand on a tilted cylinder, seen from inside or outside. */
function Ring({ inside, adjust, ...view }: ViewProps & { inside: boolean; adjust: number }) {
  const { text } = view;
  const { fontSize } = measuresOf(text);
  // The ring is tipped by this angle, which makes it look lower by the factor cos(tilt); the outer
  // scale divides by the same cosine to win the height back. A box of 200 by 100 points tilts by
  // about 26.6 degrees and is scaled by about 1.12 in height.
  const tilt = Math.atan2(text.height, text.width);
  // An adjust of 60% leaves 40 of the ring's 100 points to the letters, so letters of size 20 are
  // stretched twofold.
  const stretch = orOne((RING.height * (1 - adjust / STPercentage100)) / fontSize);
  const characters = Array.from(text.text);
  const { length } = characters;
  const box = { width: `${RING.width}pt`, height: `${RING.height}pt` };
  const scale = `scale(${text.width / RING.width}, ${text.height / RING.height / Math.cos(tilt)})`;
  const styleAt = (i: number): CSSProperties => {
    // Inside, letters stand on the far wall, where a falling angle moves to the right: four of
    // them turn to 70, -15, -100 and -185 degrees. Outside the angle rises, and the sweep of 320
    // degrees includes the last letter: five stand at -60, 20, 100, 180 and 260. The lower bound
    // of 1 keeps a single letter from dividing by zero.
    const turn = inside ? 70 - (340 / length) * i : (320 * i) / Math.max(length - 1, 1) - 60;
    return {
      ...text.rows[0]?.runs[0]?.style,
      position: 'absolute',
      fontSize: `${fontSize}pt`,
      lineHeight: `${fontSize}pt`,
      left: `${(RING.width - fontSize) / 2}pt`,
      top: `${(RING.height - fontSize) / 2}pt`,
      transform: `rotateY(${turn}deg) translateZ(${((inside ? -1 : 1) * RING.width) / 2}pt) scaleY(${stretch})`,
    };
  };
  return (
    <Built
      {...view}
      paragraphIndex={0}
      style={{ ...CENTRED, width: `${text.width}pt`, height: `${text.height}pt` }}
    >
      <div style={{ ...box, flex: 'none', transform: scale }}>
        <div style={{ ...box, transformStyle: 'preserve-3d', transform: `rotateX(${-degrees(tilt)}deg)` }}>
          {characters.map((character, i) => (
            <span key={i} style={styleAt(i)}>
              {character}
            </span>
          ))}
        </div>
      </div>
    </Built>
  );
}

/** `warp` is the body's `a:prstTxWarp`. */
export function WarpView({ warp, ...view }: ViewProps & { warp: XMLNode }) {
  const { text } = view;
  // The cast checks nothing: a preset outside the enum passes through and ends up stretched.
  const preset = warp.attr.getString('prst') as PresetType;
  const guide = warp.childElementOptional('a:avLst', 'a:gd')?.attr;
  const adjust =
    guide?.getStringOptional('name') === 'adj'
      ? FormulaEval.deconstructShapeGuide(guide.getString('fmla'))
      : undefined;
  const inside = preset === PresetType.textRingInside;
  // When the first paragraph is empty a ring would show nothing, so the rows are stretched
  // instead.
  if (text.text && (inside || preset === PresetType.textRingOutside))
    return <Ring {...view} inside={inside} adjust={adjust ?? USUAL_RING_ADJUST} />;
  if (preset !== PresetType.textPlain) return <Stretched {...view} />;
  // Runs from -1 to 1 as adjust goes from 0 to 100%; half of that stands upright. At either end
  // the slant shifts the text by the full width of the box over its height.
  const lean = (2 * (adjust ?? USUAL_SLANT_ADJUST)) / STPercentage100 - 1;
  return <Stretched {...view} slant={Math.atan2(lean * text.width, text.height)} aligned />;
}
