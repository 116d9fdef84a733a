import {
  Bold,
  BringToFront,
  Copy,
  Italic,
  Layers2,
  Lock,
  LockOpen,
  SendToBack,
  Strikethrough,
  Trash2,
  Underline,
  type LucideIcon,
} from 'lucide-react';
import { observer } from 'mobx-react-lite';
import { use, useState, type ReactNode } from 'react';
import type { FloatBarClass, FloatBarDescription, Size, TextareaFormat } from '../../../contract';
import { ImageShape, TextareaShape, type Editable } from '../../../sync/model/index';
import { CNode } from '../../engine/index';
import type { NodeContext } from '../../engine/html/node-context';
import { FloatBarDelegateContext, type FloatBarDelegate } from './delegate';
import { FontColorControl } from './font-color-control';
import { commonFontSize } from './font-size';
import { FontSizeControl } from './font-size-control';
import { useMovingState } from './moving-state';
import { cornerOf, placementOf } from './placement';

const BUTTON: Size = { width: 40, height: 40 };
const FONT_SIZE: Size = { width: 60, height: 40 };

interface Item extends Size {
  key: string;
  content: ReactNode;
}

interface BarProps extends FloatBarDescription {
  cnode: object;
  delegate: FloatBarDelegate;
}

type Menu = 'colors' | 'layers' | undefined;

const button = (key: string, Icon: LucideIcon, onClick: () => void, isActive = false): Item => ({
  ...BUTTON,
  key,
  content: (
    <button
      type="button"
      className={`button normal-button${isActive ? ' highlight-button' : ''}`}
      title={key}
      aria-label={key}
      onClick={onClick}
    >
      <Icon size={18} strokeWidth={1.75} />
    </button>
  ),
});

const STYLES = [
  ['Bold', 'bold', Bold],
  ['Italic', 'italic', Italic],
  ['Underline', 'underline', Underline],
  ['Strike through', 'lineThrough', Strikethrough],
] as const;

/** A style counts as set when all texts have it. */
function styleItems(texts: readonly TextareaShape[], { updateTextareaFormat }: FloatBarDelegate): Item[] {
  return STYLES.map(([label, key, Icon]) => {
    const isSet = texts.every(({ format }) => format[key]);
    return button(
      label,
      Icon,
      () => updateTextareaFormat({ [key]: !isSet } satisfies Partial<TextareaFormat>),
      isSet,
    );
  });
}

function lockItem(images: readonly ImageShape[], { lockImages }: FloatBarDelegate): Item {
  const isLocked = images.some((image) => image.locked);
  return button(
    isLocked ? 'Unlock' : 'Lock',
    isLocked ? LockOpen : Lock,
    () => lockImages(!isLocked),
    isLocked,
  );
}

function LayerMenu({ delegate, onDone }: { delegate: FloatBarDelegate; onDone: () => void }) {
  const entry = (label: string, Icon: LucideIcon, move: () => void) => (
    <button
      type="button"
      className="normal-button"
      title={label}
      aria-label={label}
      onClick={() => {
        move();
        onDone();
      }}
    >
      <Icon size={18} strokeWidth={1.75} />
    </button>
  );
  return (
    <div className="image-layer-menu">
      {entry('Bring to front', BringToFront, () => delegate.moveSelectedComponentsToTop())}
      {entry('Send to back', SendToBack, () => delegate.moveSelectedComponentsToBottom())}
    </div>
  );
}

const Bar = observer(function Bar({ delegate, cnode, components, rectangle, screenSize }: BarProps) {
  const [menu, setMenu] = useState<Menu>();
  const { isMoving, maskHideFloatBarSometime } = useMovingState(rectangle);
  const toggle = (name: Menu) => setMenu(menu === name ? undefined : name);
  const texts = components.filter((component) => component instanceof TextareaShape);
  const images = components.filter((component) => component instanceof ImageShape);
  const isTyping = texts.some(({ editedBy }) => editedBy !== undefined);
  const isLocked = components.some((component) => (component as Editable).locked);

  const items: Item[] = [];
  const opensDownwards = () => placementOf(items, rectangle, screenSize).top < screenSize.height / 2;
  if (texts.length && texts.length === components.length) {
    const control = (
      <FontSizeControl
        size={commonFontSize(texts)}
        opensDownwards={opensDownwards()}
        onStep={maskHideFloatBarSometime}
        onCommit={(size) => delegate.updateTextareaFontSize(size)}
      />
    );
    const colors = (
      <FontColorControl
        color={texts[0]!.format.color}
        isOpen={menu === 'colors'}
        onToggle={() => toggle('colors')}
        onChoose={(color) => {
          delegate.updateTextareaFormat({ color });
          setMenu(undefined);
        }}
      />
    );
    items.push({ ...FONT_SIZE, key: 'Font size', content: control });
    items.push(...styleItems(texts, delegate), { ...BUTTON, key: 'Colour', content: colors });
  }
  if (images.length) items.push(lockItem(images, delegate));
  if (!isTyping && !isLocked) {
    const layers = button('Order', Layers2, () => toggle('layers'), menu === 'layers');
    const content = (
      <>
        {layers.content}
        {menu === 'layers' && <LayerMenu delegate={delegate} onDone={() => setMenu(undefined)} />}
      </>
    );
    items.push(
      { ...layers, content },
      button('Duplicate', Copy, () => delegate.duplicate()),
      button('Delete', Trash2, () => delegate.delete()),
    );
  }
  if (!items.length) return null;
  const placement = placementOf(items, rectangle, screenSize);
  const style = {
    ...cornerOf(placement, screenSize),
    width: placement.boxWidth,
    height: placement.boxHeight,
    visibility: isMoving ? ('hidden' as const) : undefined,
  };
  const direction = opensDownwards() ? 'opens-downwards' : 'opens-upwards';
  return (
    <CNode context={cnode as NodeContext}>
      <div className={`float-bar ${direction}`} role="toolbar" aria-label="Selection" style={style}>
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
    const delegate = use(FloatBarDelegateContext);
    return delegate && <Bar {...props} delegate={delegate} />;
  },
  { willInterruptEvent: () => true },
);
