import type { ComponentType } from 'react';
import type { Rectangle, Size } from '../../../primitives';
import type * as TavlaModel from '../../../sync/model/index';
import { register } from '../registry/register';
import {
  createComponentDefinition,
  type ComponentImplement,
  type HtmlRendererProps,
  type ScreenImplement,
} from '../../engine/index';

/** What the float bar is told of its target. */
export interface FloatBarDescription {
  /** The classes by which the bar tells its components apart. */
  tavlaModel: typeof TavlaModel;
  rectangle: Rectangle;
  /** Components that the bar acts on. */
  components: readonly object[];
  margin: number;
  screenSize: Size;
}

/** Draws the float bar into the place that `cnode` names. */
export type FloatBarClass = ComponentType<FloatBarDescription & { cnode: object }> & {
  /** Whether it keeps the events on it. */
  willInterruptEvent?(screen: ScreenImplement, component: object): boolean;
};

const isOnScreen = ({ rectangle, screenSize }: FloatBarDescription): boolean =>
  rectangle.originX + rectangle.width > 0 &&
  rectangle.originX < screenSize.width &&
  rectangle.originY + rectangle.height > 0 &&
  rectangle.originY < screenSize.height;

/** Holds the room's float bar while what it belongs to can be seen. */
function FloatBarEditorRectangleSpaceComponent({ context, payload, cnode }: HtmlRendererProps) {
  const { floatBarClass: FloatBar } = context;
  const description = payload as FloatBarDescription;
  return FloatBar && isOnScreen(description) ? <FloatBar {...description} cnode={cnode} /> : null;
}

FloatBarEditorRectangleSpaceComponent.willInterruptEvent = (
  screen: ScreenImplement,
  component: ComponentImplement,
): boolean => screen.context.floatBarClass?.willInterruptEvent?.(screen, component) ?? false;

export const floatBarDefinition = createComponentDefinition({ name: 'FloatBar' });

register.floatBarEngine.bind(floatBarDefinition)(FloatBarEditorRectangleSpaceComponent);
