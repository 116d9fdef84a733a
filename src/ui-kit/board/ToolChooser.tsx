import type { ReactNode } from 'react';
import { classNames } from '../class-names';
import { Popover } from '../popover/Popover';
import { Tooltip } from '../popover/Tooltip';

interface ToolChooserProps {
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
export function ToolChooser(props: ToolChooserProps) {
  const { kind, label, isActive, isOpen, onOpenChange } = props;
  return (
    <Popover
      placement="right"
      visible={isOpen}
      onVisibleChange={onOpenChange}
      overlayClassName={`tool-panel ${kind}-panel`}
      content={props.panel}
    >
      <Tooltip title={isOpen ? undefined : label} placement="right">
        <button
          type="button"
          aria-label={label}
          aria-haspopup
          aria-expanded={isOpen}
          className={classNames('icon-btn tool', `${kind}-tool`, isActive && 'active')}
          onClick={props.onClick}
        >
          {props.children}
          <span className="tool-triangle" />
        </button>
      </Tooltip>
    </Popover>
  );
}
