import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '../class-names';
import { useAnswer } from '../hooks/useAnswer';
import { Tooltip, type TooltipProps } from '../popover/Tooltip';

export interface IconButtonProps extends Omit<ComponentProps<'button'>, 'type' | 'children'> {
  icon: ReactNode;
  buttonText?: string;
  buttonTextColor?: string;
  /** Tooltip and accessible name. A button without text needs one. */
  label?: string;
  /** Side on which the tooltip opens. */
  placement?: TooltipProps['placement'];
  /** Chosen, or on. */
  isActive?: boolean;
}

export function IconButton({
  icon,
  buttonText = '',
  buttonTextColor,
  label,
  placement = 'bottom',
  isActive,
  className,
  onClick,
  ...rest
}: IconButtonProps) {
  return (
    <Tooltip title={label} placement={placement}>
      <button
        type="button"
        aria-label={label}
        aria-pressed={isActive}
        {...rest}
        {...useAnswer(onClick)}
        className={classNames('icon-btn', isActive && 'active', className)}
      >
        {icon}
        {buttonText && (
          <span className="icon-btn-text" style={{ color: buttonTextColor }}>
            {buttonText}
          </span>
        )}
      </button>
    </Tooltip>
  );
}
