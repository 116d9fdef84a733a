import { animatedStyle, ShapeAnimation } from '../animation';
import { DEEPEST_GROUP, membersOf, parsingShapeGroupXML } from '../document';
import { placeholderOf } from '../style';
import type { XMLNode } from '../xml';
import { ShapeBoundary } from './boundary';
import { ShapeWrapper } from './shape-wrapper';
import { placeAt, within, type Enclosure } from './surroundings';

/** The placeholders of master and layout only lend their place and style to those of the slide. */
const isShown = (member: XMLNode) => member.runtime.kind === 'slide' || !placeholderOf(member);

/** A `p:grpSp` or a shape tree. Members stack in the order in which they are written. */
export function ShapeGroup({
  shapeGroupXML,
  enclosure: outer,
}: {
  shapeGroupXML: XMLNode;
  enclosure: Enclosure;
}) {
  const { slide, animeContext, depth } = outer;
  if (depth > DEEPEST_GROUP) throw new Error(`groups are nested more than ${DEEPEST_GROUP} deep`);
  const size = { slideWidth: slide.width, slideHeight: slide.height };
  const params = parsingShapeGroupXML(
    shapeGroupXML,
    size,
    outer.parentGroupShapeId,
    outer.shapeGroupTransform,
  );
  if (params.hidden) return null;

  // Programs give the tree an id that one of its shapes may have too.
  const spId = depth ? params.spId : undefined;
  const enclosure: Enclosure = {
    ...within(outer, { ...params, spId }),
    parentGroupShapeId: params.spId,
    shapeGroupTransform: params.accumulated,
    depth: depth + 1,
  };
  const members = membersOf(shapeGroupXML)
    .filter(isShown)
    .map((member, i) => (
      <ShapeBoundary key={i} logger={slide.logger}>
        {member.name === 'p:grpSp' ? (
          <ShapeGroup shapeGroupXML={member} enclosure={enclosure} />
        ) : (
          <ShapeWrapper shapeXML={member} enclosure={enclosure} />
        )}
      </ShapeBoundary>
    ));
  const frame = { ...params, ...params.box };
  return (
    <ShapeAnimation spId={spId} animeContext={animeContext}>
      {(values) => (
        <div
          className={`spGoupId-${params.spId}`}
          style={{ ...placeAt(params.box), ...animatedStyle(values, frame) }}
        >
          {members}
        </div>
      )}
    </ShapeAnimation>
  );
}
