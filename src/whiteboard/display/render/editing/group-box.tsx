import { isPilvoWrappedObjectAccessible } from '../../../sync/engine/index';
import type { SelectedGroupRectangleSpace } from '../../../sync/model/index';
import { CNode, type HtmlRendererProps } from '../../engine/index';
import { colorOf } from '../member-color';

/** The rectangle that a member draws open to select what lies in it. */
export function SelectedGroupRectangleSpaceComponent({ payload, context, cnode }: HtmlRendererProps) {
  const group = payload as SelectedGroupRectangleSpace;
  if (!isPilvoWrappedObjectAccessible(group)) return null;
  if (context.disableOthersSelectingBox && group.belongsToUserId !== context.observerId) return null;
  const color = colorOf(group.context, group.belongsToUserId);
  if (!color) return null;
  return (
    <CNode context={cnode}>
      <div className="selected-group" style={{ borderColor: color }}>
        <div style={{ background: color }} />
      </div>
    </CNode>
  );
}
