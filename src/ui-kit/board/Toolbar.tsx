/*
 * Draws the foldable column of tools and passes their choices to the owner, who decides which are
 * active. The full height is worked out from the number of tools; it limits the bar and also tells
 * useOverflowShadow whether the bar was squeezed. useFold changes isOpened only part of the way
 * through the slide, so the list stays mounted while the bar moves out.
 */
import type { ComponentProps } from 'react';
import { IconButton } from '../base/IconButton';
import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import { type Tool, ToolItem } from './ToolItem';
import { useFold } from './useFold';
import { useOverflowShadow } from './useOverflowShadow';

/** Pixels: the step from tool to tool, the fold button, and the air around the list. */
const TOOL = 38;
const FOLD_BUTTON = 42;
const AIR = 10;

export interface ToolbarProps extends Omit<ComponentProps<'div'>, 'onClick' | 'children' | 'ref'> {
  tools: Tool[];
  active?: string;
  /** Tools that are shown active besides the one of `active`. */
  activeMap?: Record<string, boolean>;
  defaultOpened?: boolean;
  onOpenedChange?: (opened: boolean) => void;
  onClick?: (value: string) => void;
}

export function Toolbar({
  tools,
  active,
  activeMap = {},
  defaultOpened = true,
  onOpenedChange,
  onClick = console.log,
  className,
  style,
  ...rest
}: ToolbarProps) {
  // For six tools: 6 * 38 + 42 + 10 = 280 pixels. The shadow check compares the measured height
  // with this number, so the constants must agree with the styles, or the shadow shows with
  // nothing hidden.
  const fullHeight = tools.length * TOOL + FOLD_BUTTON + AIR;
  const { isOpened, slide, toggle } = useFold(defaultOpened, onOpenedChange);
  const { frame, list, hasShadow, onScroll } = useOverflowShadow(tools, fullHeight, isOpened);
  // The shadow is tied to isOpened as well, since a folded bar has no list that could run on
  // below.
  const own = classNames(
    'toolbar',
    !isOpened && 'toolbar-folded',
    slide && `toolbar-${slide}`,
    isOpened && hasShadow && 'toolbar-shadow',
    className,
  );
  return (
    <div {...rest} ref={frame} className={own} data-covers-board style={{ maxHeight: fullHeight, ...style }}>
      <div className="toolbar-fold">
        <IconButton
          icon={<Icon type={isOpened ? 'fold' : 'unfold'} />}
          label={transI18n('scaffold.toolbar')}
          placement="right"
          aria-expanded={isOpened}
          onClick={toggle}
        />
      </div>
      {isOpened && (
        <div ref={list} className="toolbar-list" onScroll={onScroll}>
          {tools.map((tool) => (
            <ToolItem
              key={tool.value}
              {...tool}
              isActive={tool.value === active || Boolean(activeMap[tool.value])}
              onClick={onClick}
            />
          ))}
        </div>
      )}
    </div>
  );
}
