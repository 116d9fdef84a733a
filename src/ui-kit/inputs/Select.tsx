/*
 * Draws a button that shows the chosen label, and a layer with the options under it. `useChoice`
 * holds the state and handles the keys; this part turns it into elements and roles and feeds
 * clicks, typing and pointer moves back. The focus stays on the button or the search field while
 * the pointed option changes, so assistive technology learns of that option by its id. The chosen
 * value belongs to the caller: choosing only reports it, and the button shows another label once
 * `value` has changed.
 */
import { type ComponentProps, type ReactNode, useId } from 'react';
import { classNames } from '../class-names';
import { Icon } from '../icon/Icon';
import { Layer } from '../popover/Layer';
import { type SelectOption, useChoice } from './useChoice';

export interface SelectProps<V> extends Omit<
  ComponentProps<'button'>,
  'prefix' | 'value' | 'onChange' | 'type'
> {
  value?: V;
  placeholder?: string;
  options: SelectOption<V>[];
  /** Typing filters the options. */
  isSearchable?: boolean;
  /**
   * Read at the first render only; later changes neither open nor close the list.
   */
  defaultMenuIsOpen?: boolean;
  /** Names the choice: a text or a picture before it. Without one, give an `aria-label`. */
  prefix?: ReactNode;
  onChange?: (value: V) => void;
}

/**
 * The layer also asks for handlers of a hovering pointer, but this list opens by click and keys
 * alone.
 */
const ignore = () => {};

/** Scrolls the list alone: `scrollIntoView` would move the host's page too. */
const keepInView = (option: HTMLElement | null) => {
  // React calls a ref with null when it leaves an element, which happens each time another option
  // becomes the pointed one.
  const list = option?.parentElement;
  if (!list) return;
  // The least scroll that shows the option's lower edge. With an option at 200, 30 high, in a list
  // of 120, that is 110: a scroll of 50 becomes 110, one of 250 becomes 200, and anything between
  // stays.
  const below = option.offsetTop + option.offsetHeight - list.clientHeight;
  if (list.scrollTop < below) list.scrollTop = below;
  else if (list.scrollTop > option.offsetTop) list.scrollTop = option.offsetTop;
};

export function Select<V = string>({
  value,
  placeholder = '',
  options,
  isSearchable = false,
  defaultMenuIsOpen = false,
  prefix,
  onChange,
  className,
  ...rest
}: SelectProps<V>) {
  const id = useId();
  const list = useChoice(options, value, defaultMenuIsOpen, onChange);
  // Sought in all options and not in the filtered ones, so the button keeps its label while a
  // search hides the chosen entry.
  const chosen = options.find((option) => option.value === value);
  const prefixId = `${id}-prefix`;
  const optionId = (index: number) => `${id}-${index}`;
  // Shared by the button and the search field, as either may have the focus while the list is
  // open. An id is named only where an option is there to bear it.
  const combobox = {
    role: 'combobox',
    'aria-expanded': list.isOpen,
    'aria-controls': list.isOpen ? id : undefined,
    'aria-activedescendant': list.isOpen && list.offered.length ? optionId(list.pointed) : undefined,
    onKeyDown: list.onKeyDown,
  };
  // The caller's props may replace the label but not the role, states or key handler, which come
  // after them.
  const field = (
    <button
      type="button"
      aria-labelledby={prefix ? prefixId : undefined}
      {...rest}
      {...combobox}
      aria-haspopup="listbox"
      className={classNames('select', prefix != null && 'select-prefixed', className)}
      onClick={() => list.setListOpen(!list.isOpen)}
    >
      {prefix && (
        <span id={prefixId} className="select-prefix">
          {prefix}
        </span>
      )}
      <span className={chosen ? 'select-value' : 'select-placeholder'} title={chosen?.label}>
        {chosen?.label ?? placeholder}
      </span>
      <Icon type="down" size={18} />
    </button>
  );
  return (
    <Layer
      state={{ open: list.isOpen, setOpen: list.setListOpen, enter: ignore, stay: ignore, leave: ignore }}
      placement="bottomLeft"
      className="select-list option-list root-popover-zoom-big"
      anchor={field}
    >
      {isSearchable && (
        <input
          {...combobox}
          autoFocus
          className="select-search"
          aria-label={placeholder}
          value={list.query}
          onChange={(event) => list.search(event.target.value)}
        />
      )}
      <div role="listbox" className="select-options" id={id} aria-label={placeholder || undefined}>
        {list.offered.map((option, index) => (
          <div
            key={index}
            ref={index === list.pointed ? keepInView : undefined}
            id={optionId(index)}
            role="option"
            aria-selected={option === chosen}
            className={classNames(
              'option',
              option === chosen && 'active',
              index === list.pointed && 'pointed',
            )}
            onPointerMove={() => list.setPointed(index)}
            onClick={() => list.choose(option)}
          >
            <span className="option-text">{option.label}</span>
            {option === chosen && <Icon type="checked" fillsBox />}
          </div>
        ))}
      </div>
    </Layer>
  );
}
