/*
 * Draws one member of a group as an absolutely placed div and picks the component that fills it.
 * The parsed parameters flow two ways: into the div's place and motion, and through within() into
 * the enclosure that the content receives. ShapeAnimation supplies the values of the moment, which
 * become the div's style, while the two colours go on to the content.
 */
import { useMemo } from 'react';
import { animatedStyle, ShapeAnimation } from '../animation';
import { parsingShapeXML } from '../document';
import { useSlide } from '../slide-context';
import type { XMLNode } from '../xml';
import { Graph } from './graph';
import { PictureContent, Shape } from './shape';
import { placeAt, within, type Enclosure } from './surroundings';

/** The frame of a shape, picture or graphic frame: its place, its turn, its motion and its clicks. */
export function ShapeWrapper({ shapeXML, enclosure: outer }: { shapeXML: XMLNode; enclosure: Enclosure }) {
  const { onEventSourceClick, onHyperLinkClick } = useSlide();
  const params = parsingShapeXML(shapeXML, undefined, outer.parentGroupShapeId, outer.shapeGroupTransform);
  const enclosure = useMemo(() => within(outer, params), [outer, params]);
  // The hooks stand above this return because React needs them called in the same order on each
  // rendering.
  if (params.hidden) return null;

  const { eventSourceId, hyperLinkDestination, animeContext } = enclosure;
  const isFrame = shapeXML.name === 'p:graphicFrame';
  const Content = isFrame ? Graph : shapeXML.name === 'p:pic' ? PictureContent : Shape;
  // A graphic frame hands on its box alone, so a turn or flip among its parameters doesn't reach
  // animatedStyle.
  const frame = isFrame ? params.box : { ...params, ...params.box };
  // Master and layout have ids and relationships of their own, which mean something else on the slide.
  const clickable =
    shapeXML.runtime.kind === 'slide' && (eventSourceId ?? hyperLinkDestination) !== undefined;
  // With both set, the trigger runs before the jump. Either may come from a group around the
  // shape.
  const onClick = () => {
    if (eventSourceId !== undefined) onEventSourceClick(eventSourceId);
    if (hyperLinkDestination !== undefined) onHyperLinkClick(hyperLinkDestination);
  };
  return (
    <ShapeAnimation spId={params.spId} animeContext={animeContext}>
      {(values) => (
        <div
          data-sp-id={params.spId}
          style={{ ...placeAt(params.box), ...animatedStyle(values, frame) }}
          {...(clickable && { className: 'ppt-event-source', onClick })}
        >
          <Content
            {...{ shapeXML, params, enclosure }}
            fillcolor={values?.fillcolor}
            strokecolor={values?.strokecolor}
          />
        </div>
      )}
    </ShapeAnimation>
  );
}
