import { Slot } from 'radix-ui';
import type { ReactNode } from 'react';
import { classNames } from '../class-names';
import { Layer } from './Layer';
import type { TooltipProps } from './Tooltip';
import { transitionNameFor } from './transition';
import { useHoverOpen } from './useHoverOpen';
import { usePanelKeys } from './usePanelKeys';

type Drawn = ReactNode | (() => ReactNode);

export interface PopoverProps extends Omit<TooltipProps, 'title' | 'overlay'> {
  prefixCls?: string;
  title?: Drawn;
  content?: Drawn;
}

const draw = (part: Drawn) => (typeof part === 'function' ? part() : part);

/** A panel beside its anchor, with things to use in it. Other properties go to the anchor. */
export function Popover({
  prefixCls = 'popover',
  title,
  content,
  placement = 'top',
  overlayClassName,
  overlayStyle,
  transitionName,
  trigger,
  visible,
  onVisibleChange,
  mouseEnterDelay,
  mouseLeaveDelay,
  children,
  ...rest
}: PopoverProps) {
  const hover = useHoverOpen({ trigger, visible, onVisibleChange, mouseEnterDelay, mouseLeaveDelay });
  const keys = usePanelKeys(hover, trigger === 'click');
  const motion = transitionNameFor('root-popover', 'zoom-big', transitionName);
  const heading = draw(title);
  return (
    <Layer
      state={hover}
      placement={placement}
      className={classNames(prefixCls, motion, overlayClassName)}
      style={overlayStyle}
      anchorProps={rest}
      anchor={<Slot.Root {...keys.anchor}>{children}</Slot.Root>}
      onPlaced={keys.onPlaced}
    >
      {heading && <div className={`${prefixCls}-title`}>{heading}</div>}
      <div className={`${prefixCls}-inner-content`}>{draw(content)}</div>
    </Layer>
  );
}
