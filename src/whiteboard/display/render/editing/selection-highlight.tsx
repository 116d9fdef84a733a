import { isPilvoWrappedObjectAccessible } from '../../../sync/engine/index';
import type { Editable } from '../../../sync/model/index';
import {
  CNode,
  type ComponentImplement,
  type HtmlRenderer,
  type HtmlRendererProps,
} from '../../engine/index';
import { colorOf } from '../member-color';

function SelectionHighlight({ payload, context, cnode }: HtmlRendererProps) {
  const shape = payload as Editable;
  if (!isPilvoWrappedObjectAccessible(shape)) return null;
  const { selectedBy } = shape;
  if (context.disableOthersSelectingBox && selectedBy !== context.observerId) return null;
  const borderColor = colorOf(shape.context, selectedBy);
  return borderColor ? <CNode context={cnode} className="highlight-box" style={{ borderColor }} /> : null;
}

/** Frames of one kind of shape in view. More would hide what they frame, and hold up whoever drags it all. */
const MOST_FRAMES = 200;

/** The frame around a shape that somebody has selected. Thousands of others have no page element at all. */
export const createEditableComponent = (): HtmlRenderer =>
  Object.assign((props: HtmlRendererProps) => SelectionHighlight(props), {
    mostInView: MOST_FRAMES,
    isVisible: ({ payload }: ComponentImplement) => (payload as Editable).selectedBy !== undefined,
  });
