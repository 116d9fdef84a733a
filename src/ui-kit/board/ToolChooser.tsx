import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '../class-names';
import { Popover } from '../popover/Popover';
import { Tooltip } from '../popover/Tooltip';

/** What a chooser doesn't use itself goes to its button in the bar. */
export type ToolButtonProps = Omit<ComponentProps<'button'>, 'onClick' | 'children'>;

interface ToolChooserProps extends ToolButtonProps {
  /** The kind of choice: names its classes. */
  kind: 'pens' | 'colors' | 'cabinet';
  label?: string;
  isActive?: boolean;
  isOpen: boolean;
  onOpenChange: (open: boolean) => void;
  onClick?: () => void;
  panel: ReactNode;
  /** The picture of the tool itself. */
  children: ReactNode;
}

/** A tool that opens a panel of choices beside the toolbar, marked by a small triangle. */
export function ToolChooser({
  kind,
  label,
  isActive,
  isOpen,
  onOpenChange,
  panel,
  className,
  children,
  ...rest
}: ToolChooserProps) {
  return (
    <Popover
      placement="right"
      visible={isOpen}
      onVisibleChange={onOpenChange}
      overlayClassName={`tool-panel ${kind}-panel`}
      content={panel}
    >
      {/* Beside the bar, as below it would cover the next tool; so it gives way to the panel. */}
      <Tooltip title={isOpen ? undefined : label} placement="right">
        <button
          type="button"
          aria-label={label}
          aria-haspopup
          aria-expanded={isOpen}
          {...rest}
          className={classNames('icon-btn tool', `${kind}-tool`, isActive && 'active', className)}
        >
          {children}
          <span className="tool-triangle" />
        </button>
      </Tooltip>
    </Popover>
  );
}
