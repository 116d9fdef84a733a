/*
 * Builds the items of the float bar: text tools, the lock, and the order, duplicate and delete
 * buttons. Each item pairs its content with a fixed size, because the bar is placed from these
 * sizes and not from measured elements. State such as the open menu comes in through `BarTools`,
 * and clicks go out to the delegate.
 */
import type { ReactNode } from 'react';
import type { Size } from '../../../primitives';
import type { ImageShape, TextareaShape } from '../../../sync/model/index';
import { Icon, type IconName } from '../icons';
import type { FloatBarDelegate } from './delegate';
import { FontColorControl } from './font-color-control';
import { commonFontSize } from './font-size';
import { FontSizeControl } from './font-size-control';
import { LayerMenu } from './layer-menu';
import type { BarLabels } from './texts';

/**
 * The bar gives these sizes to the element around the content, so what is placed and what is drawn
 * agree.
 */
const BUTTON: Size = { width: 40, height: 40 };
const FONT_SIZE: Size = { width: 60, height: 40 };

/** One place in the bar. */
export interface Item extends Size {
  /**
   * React's key among the items of one bar, so it must be unique there.
   */
  key: string;
  content: ReactNode;
}

/** What the items need of their bar. */
export interface BarTools {
  delegate: FloatBarDelegate;
  labels: BarLabels;
  /** The menu that is open. */
  menu: string | undefined;
  toggleMenu(name: string): void;
  opensDownwards: boolean;
  maskHideFloatBarSometime(): void;
}

/**
 * The label serves as key, title and accessible name, so two buttons of one bar need different
 * labels.
 */
const button = (key: string, icon: IconName, onClick: () => void, isActive = false): Item => ({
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
      <Icon name={icon} size={18} strokeWidth={1.75} />
    </button>
  ),
});

/**
 * Each name is at once a key of the text format, of the labels and of the icons.
 */
const STYLES = ['bold', 'italic', 'underline', 'lineThrough'] as const;

/** A style counts as set when all texts have it. */
function styleItems(texts: readonly TextareaShape[], { delegate, labels }: BarTools): Item[] {
  // With one bold text and one plain one `isSet` is false, so the click makes both bold; the next
  // click takes it from both.
  return STYLES.map((key) => {
    const isSet = texts.every(({ format }) => format[key]);
    return button(labels[key], key, () => delegate.updateTextareaFormat({ [key]: !isSet }), isSet);
  });
}

/**
 * Needs at least one text, as the colour is read from the first.
 */
export function textItems(texts: readonly TextareaShape[], tools: BarTools): Item[] {
  const { delegate, labels, menu, toggleMenu, opensDownwards } = tools;
  const size = (
    <FontSizeControl
      size={commonFontSize(texts)}
      labels={labels}
      opensDownwards={opensDownwards}
      onStep={tools.maskHideFloatBarSometime}
      onCommit={(fontSize) => delegate.updateTextareaFontSize(fontSize)}
    />
  );
  // When the texts differ in colour, the first one's is shown.
  const color = (
    <FontColorControl
      label={labels.color}
      colors={delegate.options.colors}
      color={texts[0]!.format.color}
      isOpen={menu === 'colors'}
      onToggle={() => toggleMenu('colors')}
      onChoose={(chosen) => {
        // A colour can only be clicked while the menu is open, so toggling closes it.
        delegate.updateTextareaFormat({ color: chosen });
        toggleMenu('colors');
      }}
    />
  );
  return [
    { ...FONT_SIZE, key: 'Font size', content: size },
    ...styleItems(texts, tools),
    { ...BUTTON, key: 'Text colour', content: color },
  ];
}

/**
 * One locked image is enough to offer unlocking, which then goes to the delegate for the whole
 * selection.
 */
export function lockItem(images: readonly ImageShape[], { delegate, labels }: BarTools): Item {
  const isLocked = images.some((image) => image.locked);
  const name = isLocked ? 'unlock' : 'lock';
  return button(labels[name], name, () => delegate.lockImages(!isLocked), isLocked);
}

export function editItems({ delegate, labels, menu, toggleMenu }: BarTools): Item[] {
  const isOpen = menu === 'layers';
  const layers = button(labels.order, 'order', () => toggleMenu('layers'), isOpen);
  // The menu sits inside the order button's item, so opening it does not alter the bar's width or
  // placement.
  const content = (
    <>
      {layers.content}
      {isOpen && <LayerMenu {...{ delegate, labels }} onDone={() => toggleMenu('layers')} />}
    </>
  );
  // `content` comes after the spread, to replace the plain button by the one with its menu.
  return [
    { ...layers, content },
    button(labels.duplicate, 'duplicate', () => delegate.duplicate()),
    button(labels.delete, 'delete', () => delegate.delete()),
  ];
}
