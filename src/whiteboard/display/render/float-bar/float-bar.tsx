/*
 * Draws the toolbar beside the target that it is told of, if a delegate is provided. Each render
 * picks the items from the kinds and state of the components, measures them with `placementOf`,
 * and takes the final corner from `cornerOf`. Clicks on the items go to the delegate. The open
 * menu is held here, while the moving state comes from the changes of the rectangle.
 */
import { observer } from 'mobx-react-lite';
import { use, useState, type MouseEvent } from 'react';
import type * as TavlaModel from '../../../sync/model/index';
import type { Editable } from '../../../sync/model/index';
import type { NodeContext } from '../../engine/html/node-context';
import { CNode } from '../../engine/index';
import { coversAround } from './covers';
import { FloatBarDelegateContext, type FloatBarDelegate } from './delegate';
import type { FloatBarClass, FloatBarDescription } from './float-bar-definition';
import { editItems, lockItem, textItems, type BarTools, type Item } from './items';
import { useMovingState } from './moving-state';
import { cornerOf, placementOf } from './placement';
import { labelsAt } from './texts';

interface BarProps extends FloatBarDescription {
  cnode: object;
  delegate: FloatBarDelegate;
}

/** What can be done to these; of something locked, only its lock can be changed. */
function itemsFor(
  { ImageShape, TextareaShape }: typeof TavlaModel,
  components: readonly object[],
  tools: BarTools,
): Item[] {
  // Text tools need a selection of texts alone. A text with an unlocked image, while nobody types,
  // gives the lock, order, duplicate and delete.
  const texts = components.filter((component) => component instanceof TextareaShape);
  const images = components.filter((component) => component instanceof ImageShape);
  const isTyping = texts.some(({ editedBy }) => editedBy !== undefined);
  const isLocked = components.some((component) => (component as Editable).locked);
  return [
    ...(texts.length && texts.length === components.length ? textItems(texts, tools) : []),
    ...(images.length ? [lockItem(images, tools)] : []),
    ...(isTyping || isLocked ? [] : editItems(tools)),
  ];
}

/** The keyboard stays with the text that is being typed; only the field for a size needs it. */
function keepFocus(event: MouseEvent): void {
  // Preventing the default of a mouse press stops the browser from moving the focus; the click
  // still arrives.
  if (!(event.target instanceof HTMLInputElement)) event.preventDefault();
}

const Bar = observer(function Bar({
  tavlaModel,
  delegate,
  cnode,
  components,
  rectangle,
  screenSize,
}: BarProps) {
  // A single name, so opening one menu closes the other. The list of font sizes is not among them:
  // it follows the focus of its input.
  const [menu, setMenu] = useState<string>();
  // State and not a ref: setting it renders the bar again, now with an element from which labels
  // and covers can be found. The first render has null, and so no covers.
  const [element, setElement] = useState<HTMLElement | null>(null);
  const labels = labelsAt(element);
  const { isMoving, maskHideFloatBarSometime } = useMovingState(rectangle);
  // Menus open to the side with more room.
  const opensDownwards = rectangle.originY < screenSize.height / 2;
  const toggleMenu = (name: string) => setMenu(menu === name ? undefined : name);
  const items = itemsFor(tavlaModel, components, {
    delegate,
    labels,
    menu,
    toggleMenu,
    opensDownwards,
    maskHideFloatBarSometime,
  });
  // This has to stay below the hooks, since React needs the same hooks in each render.
  if (!items.length) return null;
  const placement = placementOf(items, rectangle, screenSize);
  // Hiding by `visibility` keeps the div mounted, so the controls in it keep their state. While it
  // is hidden the covers need not be measured.
  const style = {
    ...cornerOf(placement, screenSize, isMoving ? [] : coversAround(element)),
    width: placement.boxWidth,
    height: placement.boxHeight,
    visibility: isMoving ? ('hidden' as const) : undefined,
  };
  return (
    <CNode context={cnode as NodeContext}>
      <div
        ref={setElement}
        className={`float-bar ${opensDownwards ? 'opens-downwards' : 'opens-upwards'}`}
        role="toolbar"
        aria-label={labels.bar}
        style={style}
        onMouseDown={keepFocus}
      >
        {items.map(({ key, width, height, content }) => (
          <div key={key} className="item" style={{ width, height }}>
            {content}
          </div>
        ))}
      </div>
    </CNode>
  );
});

/** Tools beside what the member has selected or types into. A replay has none. */
export const FloatBar: FloatBarClass = Object.assign(
  (props: FloatBarDescription & { cnode: object }) => {
    // `Bar` is a component of its own, so it can count on a delegate and its hooks run only when
    // there is one.
    const delegate = use(FloatBarDelegateContext);
    return delegate && <Bar {...props} delegate={delegate} />;
  },
  { willInterruptEvent: () => true },
);
