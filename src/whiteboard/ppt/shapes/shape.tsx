/*
 * Fills the frame of a shape or picture with its geometry, bitmap and text. The components share
 * one bundle of props, which drawingOf turns into what the drawing components take, so outline and
 * clipping agree on size and fill. Shape separates geometry from text when there is text, so that
 * a background effect moves only the geometry. PictureContent wraps the same Image in a media
 * element when the picture stands for a sound or film.
 */
import { memo, useMemo } from 'react';
import { animatedStyle, ShapeAnimation } from '../animation';
import type { ShapeParams } from '../document';
import { evaluateGeometry, Picture, Sildra, SildraClipping } from '../geometry';
import { MediaShape, parseMediaRef } from '../media';
import { Color, EmuToPx, ImageFill, readFill } from '../style';
import { hasText, TxBody } from '../text';
import type { XMLNode } from '../xml';
import { placeAt, wrapResourceOf, type Enclosure } from './surroundings';

export interface ContentProps {
  shapeXML: XMLNode;
  params: ShapeParams;
  enclosure: Enclosure;
  /** CSS colours that an effect gives it at this moment. */
  fillcolor?: string;
  strokecolor?: string;
}

/**
 * An effect's fill colour is passed on only where the shape has a plain colour; a gradient or
 * picture fill stays as it is. The stroke colour is passed on whatever the fill.
 */
function drawingOf({ shapeXML, params, enclosure: { slide }, fillcolor, strokecolor }: ContentProps) {
  const { box, fillColor, borderStyle } = params;
  return {
    shapeXML,
    width: box.width,
    height: box.height,
    fillColor,
    borderStyle,
    animatedFill: fillColor instanceof Color ? fillcolor : undefined,
    animatedStroke: strokecolor,
    slideIndex: slide.index + 1,
    resourceLoader: slide.resourceLoader,
  };
}

/**
 * The text box is the geometry's text rectangle and not the shape's whole box. Stored line
 * wrapping is used only if its specialShape is exactly false; when that is absent, the text body
 * gets none.
 */
function ShapeText({ shapeXML, params, enclosure, body }: ContentProps & { body: XMLNode }) {
  const { slide, animeContext, flipH } = enclosure;
  const { textRectangle } = evaluateGeometry(shapeXML, params.box.width, params.box.height);
  const wrap = wrapResourceOf(shapeXML, slide);
  return (
    <div style={placeAt(textRectangle)}>
      <TxBody
        txBodyXML={body}
        width={textRectangle.width}
        height={textRectangle.height}
        flipH={flipH}
        rotate={params.rotate}
        slide={slide}
        spId={params.spId}
        animeContext={animeContext}
        textBodyWrapResource={wrap?.prop?.specialShape === false ? wrap.textBodyMap?.[0] : undefined}
      />
    </div>
  );
}

/** A `p:sp` or `p:cxnSp`. Effects may move its geometry apart from its text. */
export const Shape = memo(function Shape(props: ContentProps) {
  const { shapeXML, params, enclosure } = props;
  const body = shapeXML.childElementOptional('p:txBody');
  // A connector without a line colour draws nothing at all, not even text that it may hold.
  if (shapeXML.name === 'p:cxnSp' && !params.borderStyle.color) return null;
  // With no text to set apart, the geometry is drawn straight in the wrapper's frame, in the
  // colours that came with the props.
  if (!body?.elementsWithName('a:p').some(hasText)) return <Sildra {...drawingOf(props)} />;
  return (
    <>
      <ShapeAnimation part="background" spId={params.spId} animeContext={enclosure.animeContext}>
        {(values) => (
          <div style={{ position: 'absolute', inset: 0, ...animatedStyle(values) }}>
            <Sildra {...drawingOf({ ...props, ...values })} />
          </div>
        )}
      </ShapeAnimation>
      <ShapeText {...props} body={body} />
    </>
  );
});

/** The bitmap of a `p:pic`, cut to the shape's geometry. */
export function Image({ imageXML, ...props }: ContentProps & { imageXML?: XMLNode }) {
  // An imageXML stands in only as the source of the fill; size, outline and geometry still come
  // from the shape itself.
  const drawing = drawingOf(props);
  const picture = imageXML ?? props.shapeXML;
  // Some programs write the fill twice, as alternatives.
  const blipFill =
    picture.childElementOptional('p:blipFill') ??
    picture.childElementOptional('mc:AlternateContent', 'mc:Fallback', 'p:blipFill');
  const fill = blipFill && readFill(blipFill);
  if (!(fill instanceof ImageFill)) return null;
  // The drawing is measured in EMU, Picture in pixels.
  const size = { width: drawing.width / EmuToPx, height: drawing.height / EmuToPx };
  return (
    <SildraClipping {...drawing}>
      <Picture fill={fill} resourceLoader={drawing.resourceLoader} {...size} />
    </SildraClipping>
  );
}

/** A `p:pic`. That of a sound or a film is its poster. */
export const PictureContent = memo(function PictureContent(props: ContentProps) {
  const { shapeXML, params } = props;
  const { resourceLoader } = props.enclosure.slide;
  // The reference is parsed again only when the shape or the loader changes, not at each step of
  // an animation that alters the colours.
  const mediaRef = useMemo(
    () => parseMediaRef(shapeXML, shapeXML.runtime.kind, resourceLoader),
    [shapeXML, resourceLoader],
  );
  if (!mediaRef) return <Image {...props} />;
  return (
    <MediaShape shapeId={params.spId ?? ''} mediaRef={mediaRef}>
      <Image {...props} />
    </MediaShape>
  );
});
