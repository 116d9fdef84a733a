/*
 * Lays out the text of one shape or table cell. TxBody chooses between flowing text and text
 * stretched into a preset; both start from boxOf, which turns insets, anchor, direction and
 * rotation into CSS. For flowing text, listOf sizes the inner list and Paragraphs fills it, using
 * a paragraph's wrapped lines where the resource has them and leaving the others to the browser.
 * One index ties together a paragraph, its bullet, its resource entry and its animation, so their
 * order must agree.
 */
import { memo, type CSSProperties } from 'react';
import { animatedStyle, TextAnimation, type AnimeContext } from '../animation';
import type { SlideData, WrapTextBody } from '../document';
import { bodyStyleOf, EmuToPt, paragraphStyleOf, toDeg, toPt, type BodyStyle } from '../style';
import type { XMLNode } from '../xml';
import { bulletInfoOf } from './numbering';
import { Paragraph } from './paragraph';
import { PresetType, WarpView } from './warp';
import { measureWarpText, warpTextOfResource } from './warp-text';
import { WrappedParagraph } from './wrapped';

const ANCHORS = new Map(Object.entries({ ctr: 'center', b: 'flex-end' }));
const SIDES = new Map(Object.entries({ ctr: 'center', r: 'flex-end' }));

/**
 * Shared by two directions that boxOf tells apart: it turns vert270 by another 180 degrees, so
 * that its lines run upwards.
 */
const SIDEWAYS: CSSProperties = { writingMode: 'vertical-rl', textOrientation: 'sideways' };
const DIRECTIONS = new Map<string, CSSProperties>(
  Object.entries({
    vert: SIDEWAYS,
    vert270: SIDEWAYS,
    eaVert: { writingMode: 'vertical-rl' },
    mongolianVert: { writingMode: 'vertical-lr' },
    wordArtVert: { writingMode: 'vertical-lr', textOrientation: 'upright' },
    wordArtVertRtl: { writingMode: 'vertical-rl', textOrientation: 'upright' },
  } as const),
);

/** These lead their text along a curve at its own size, so stretching it would be further off than leaving it. */
const ALONG_A_CURVE = /^text(ArchUp|ArchDown|Circle|Button)$/;

interface TxBodyProps {
  txBodyXML: XMLNode;
  /** EMU. */
  width: number;
  height: number;
  /** The shape is seen mirrored, and its text must not be. */
  flipH?: boolean;
  /** The shape's own rotation, which upright text undoes. */
  rotate?: number;
  insideTable?: boolean;
  slide: SlideData;
  /** Of a shape whose paragraphs may be animated. */
  spId?: string;
  animeContext?: AnimeContext;
  textBodyWrapResource?: WrapTextBody;
}

/** Insets that leave no room shrink, so that the text keeps its middle. */
function paddingOf({ lIns, tIns, rIns, bIns, vert }: BodyStyle, width: number, height: number): string {
  // Both insets of a pair shrink by one factor: 6 and 2 in a room of 4 get 4 / 8 and become 3 and
  // 1. A negative room counts as 0.
  const fit = (both: number, room: number) => (both > Math.max(room, 0) ? Math.max(room, 0) / both : 1);
  const [across, down] = [fit(lIns + rIns, width), fit(tIns + bIns, height)];
  const sides = [tIns * down, rIns * across, bIns * down, lIns * across];
  // The box is turned by 180 degrees, so each inset is written on the opposite side: top, right,
  // bottom, left becomes bottom, left, top, right.
  if (vert === 'vert270') sides.push(...sides.splice(0, 2));
  return sides.map((side) => toPt(Math.max(side, 0))).join(' ');
}

function boxOf({ txBodyXML, width, height, flipH, rotate = 0, insideTable }: TxBodyProps): CSSProperties {
  const body = bodyStyleOf(txBodyXML);
  const direction = DIRECTIONS.get(body.vert);
  // The half turn is in degrees already, so it is added after the conversion.
  const turn = toDeg(body.rot - (body.upright ? rotate : 0)) + (body.vert === 'vert270' ? 180 : 0);
  // A cell with horizontal text takes its height as a minimum, so its top and bottom insets are
  // fitted to endless room and don't shrink.
  const grows = insideTable && !direction;
  return {
    position: insideTable ? 'relative' : 'absolute',
    left: 0,
    top: 0,
    width: toPt(Math.max(width, 0)),
    [grows ? 'minHeight' : 'height']: toPt(Math.max(height, 0)),
    padding: paddingOf(body, width, grows ? Infinity : height),
    boxSizing: 'border-box',
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    justifyContent: ANCHORS.get(body.anchor) ?? 'flex-start',
    whiteSpace: body.wrap === 'square' ? 'pre-wrap' : 'pre',
    transform: `${flipH ? 'scale(-1, 1)' : ''} ${turn ? `rotate(${turn}deg)` : ''}`.trim() || undefined,
    // A cell doesn't grow with text that runs down it.
    overflow: insideTable && direction ? 'hidden' : undefined,
    ...direction,
  };
}

function listOf(body: BodyStyle, first: XMLNode | undefined): CSSProperties {
  const list: CSSProperties = { margin: 0, padding: 0, flex: 'none', listStyle: 'none' };
  // Columns win over the wrap mode. They are filled one after another, so the list needs its
  // greatest block size to know where to break.
  if (body.numCol > 1) {
    const columns = { columnCount: body.numCol, columnGap: toPt(body.spcCol), columnFill: 'auto' } as const;
    return { ...list, ...columns, inlineSize: '100%', maxBlockSize: '100%' };
  }
  // With fit-content the list can be narrower than the box, which then centres it as a whole while
  // its lines keep their own alignment.
  if (body.wrap === 'square')
    return { ...list, inlineSize: body.anchorCtr ? 'fit-content' : '100%', maxInlineSize: '100%' };
  // Lines that are longer than the box stand out on the side that their alignment leaves free.
  const side = body.anchorCtr ? 'ctr' : first && paragraphStyleOf(first).algn;
  // The first paragraph's alignment places the whole list; an empty body starts at flex-start.
  return { ...list, inlineSize: 'max-content', alignSelf: SIDES.get(side ?? '') ?? 'flex-start' };
}

function Paragraphs({ txBodyXML, slide, spId, animeContext, textBodyWrapResource }: TxBodyProps) {
  const paragraphs = txBodyXML.elementsWithName('a:p');
  return (
    <ol style={listOf(bodyStyleOf(txBodyXML), paragraphs[0])}>
      {bulletInfoOf(paragraphs).map((bulletInfo, index) => {
        // Undefined without a resource or without an entry at this index; the browser then breaks
        // the paragraph.
        const wrapped = textBodyWrapResource?.paragraphs[index];
        return (
          <TextAnimation key={index} spId={spId} paragraphIndex={index} animeContext={animeContext}>
            {(values) => {
              const shared = { bulletInfo, animated: values && animatedStyle(values) };
              if (wrapped) return <WrappedParagraph {...shared} paragraph={wrapped} uuid={slide.uuid} />;
              return (
                <Paragraph
                  {...shared}
                  paragraphXML={paragraphs[index]!}
                  slide={slide}
                  animeContext={animeContext}
                />
              );
            }}
          </TextAnimation>
        );
      })}
    </ol>
  );
}

/** The text of a shape or of a table's cell. */
export const TxBody = memo(function TxBody(props: TxBodyProps) {
  const { txBodyXML, width, height, slide, textBodyWrapResource: resource } = props;
  const warp = txBodyXML.childElementOptional('a:bodyPr', 'a:prstTxWarp');
  // A warp that names no preset counts as none. The pattern for curves takes whole names: without
  // a resource textArchUp flows as usual, but textArchUpPour is still stretched.
  const preset = warp?.attr.getStringOptional('prst') ?? PresetType.textNoShape;
  if (!warp || preset === (PresetType.textNoShape as string) || (!resource && ALONG_A_CURVE.test(preset)))
    return (
      <div className="txBoby" style={boxOf(props)}>
        <Paragraphs {...props} />
      </div>
    );
  const text = resource
    ? warpTextOfResource(resource, slide.uuid)
    : measureWarpText(txBodyXML, width / EmuToPt, height / EmuToPt, slide.number);
  // The overrides must follow the spread, or the insets, anchor and vertical writing from boxOf
  // would shift the warped text.
  return (
    <div
      className="txBody"
      style={{ ...boxOf(props), padding: 0, justifyContent: 'center', writingMode: 'horizontal-tb' }}
    >
      <WarpView warp={warp} text={text} spId={props.spId} animeContext={props.animeContext} />
    </div>
  );
});
