import { Slot } from 'radix-ui';
import type { CSSProperties, ReactElement, ReactNode, Ref } from 'react';
import { classNames } from '../class-names';
import { Layer } from './Layer';
import type { Placement } from './placement';
import { transitionNameFor } from './transition';
import { type HoverOpenOptions, useHoverOpen } from './useHoverOpen';

export interface TooltipProps
  extends HoverOpenOptions, Omit<Slot.SlotProps, 'title' | 'content' | 'children'> {
  title?: ReactNode;
  /** Shown in place of the title. */
  overlay?: ReactNode;
  placement?: Placement;
  overlayClassName?: string;
  overlayStyle?: CSSProperties;
  transitionName?: string;
  /** Goes to the child, as all that isn't named here. */
  ref?: Ref<HTMLElement>;
  /** One element that takes a ref and handlers. */
  children: ReactElement;
}

/** A short text beside what the pointer or the keyboard focus rests on. */
export function Tooltip({
  title,
  overlay,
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
}: TooltipProps) {
  const text = overlay ?? title;
  const hover = useHoverOpen(
    { trigger, visible, onVisibleChange, mouseEnterDelay, mouseLeaveDelay },
    Boolean(text) || text === 0,
  );
  return (
    <Layer
      state={hover}
      placement={placement}
      role="tooltip"
      className={classNames(
        'tooltip',
        transitionNameFor('root-tooltip', 'zoom-big-fast', transitionName),
        overlayClassName,
      )}
      style={overlayStyle}
      anchorProps={rest}
      anchor={
        <Slot.Root
          // Who has clicked knows what it is for, and may look at what lies under the text.
          onClick={() => hover.setOpen(false)}
          // From nowhere comes the focus that a dialog or another window gives back: nobody asks for the text again.
          onFocus={({ currentTarget, relatedTarget }) =>
            relatedTarget && currentTarget.matches(':focus-visible') && hover.enter()
          }
          onBlur={hover.leave}
        >
          {children}
        </Slot.Root>
      }
    >
      {text}
    </Layer>
  );
}
