import { observer } from 'mobx-react-lite';
import type { Rectangle } from '../../../primitives';
import { isPilvoWrappedObjectAccessible } from '../../../sync/engine/index';
import type { Editable } from '../../../sync/model/index';
import { unionOf } from '../../engine/geometry';
import type { CrowdProps } from '../../engine/html/html-engine';
import {
  CNode,
  type ComponentImplement,
  type HtmlRenderer,
  type HtmlRendererProps,
  type ViewScreenContext,
} from '../../engine/index';
import { useMovingState } from '../float-bar/moving-state';
import { colorOf } from '../member-color';

/** Whose frame this screen shows around a shape. */
function holderOf(shape: Editable, context: ViewScreenContext): number | undefined {
  if (!isPilvoWrappedObjectAccessible(shape)) return undefined;
  const { selectedBy } = shape;
  return context.disableOthersSelectingBox && selectedBy !== context.observerId ? undefined : selectedBy;
}

function SelectionHighlight({ payload, context, cnode }: HtmlRendererProps) {
  const shape = payload as Editable;
  const borderColor = colorOf(shape.context, holderOf(shape, context));
  return borderColor ? <CNode context={cnode} className="highlight-box" style={{ borderColor }} /> : null;
}

function frameOf(
  { originX, originY, width, height, sceneMargin }: ComponentImplement,
  scale: number,
): string {
  const { left, top, right, bottom } = sceneMargin;
  const sides = [originX - left, originY - top, originX + width + right, originY + height + bottom];
  const [x, y, toX, toY] = sides.map((side) => Math.round(side * scale));
  return `M${x} ${y}H${toX}V${toY}H${x}Z`;
}

/** One line for all frames of a member. */
const Frames = observer(function Frames({ components, context, scale }: CrowdProps) {
  const paths = new Map<number | undefined, string>();
  for (const component of components) {
    const holder = holderOf(component.payload as Editable, context);
    paths.set(holder, (paths.get(holder) ?? '') + frameOf(component, scale));
  }
  const { context: members } = components[0]!.payload as Editable;
  return (
    <svg className="highlight-boxes" width={1} height={1}>
      {[...paths].map(([holder, path]) => (
        <path key={String(holder)} d={path} stroke={colorOf(members, holder)} />
      ))}
    </svg>
  );
});

/** So many frames would hold up whoever drags or zooms: they show at rest. */
function SelectionHighlights(props: CrowdProps) {
  const area = props.components.reduce<Rectangle>(unionOf, props.components[0]!);
  const { isMoving } = useMovingState({ ...area, width: area.width * props.scale });
  return isMoving ? null : <Frames {...props} />;
}

/** Frames of one kind of shape in view that have a page element each. */
const MOST_FRAMES = 200;

/** The frame around a shape that somebody has selected. Thousands of others have no page element at all. */
export const createEditableComponent = (): HtmlRenderer =>
  Object.assign((props: HtmlRendererProps) => SelectionHighlight(props), {
    crowd: { above: MOST_FRAMES, render: SelectionHighlights },
    isVisible: ({ payload }: ComponentImplement) => (payload as Editable).selectedBy !== undefined,
  });
