/*
 * Shows a tool whose panel lists further tools by icon and name. Choosing an entry flips the local
 * open state and reports the entry's id; the owner answers through activeItem, which marks the
 * entry.
 */
import { type ReactNode, useState } from 'react';
import { classNames } from '../class-names';
import { Icon } from '../icon/Icon';
import { type ToolButtonProps, ToolChooser } from './ToolChooser';

export interface CabinetItem {
  /**
   * Both the React key and what onClick reports, so no two entries may share it.
   */
  id: string;
  icon: ReactNode;
  name: string;
}

export interface ToolCabinetProps extends ToolButtonProps {
  /** Already translated. */
  label?: string;
  cabinetList?: CabinetItem[];
  /** The `id` of the entry that is on. */
  activeItem?: string;
  hover?: boolean;
  onClick?: (id: string) => void;
}

/** A drawer of further tools. */
export function ToolCabinet({
  label,
  cabinetList = [],
  activeItem = '',
  hover = false,
  onClick,
  ...rest
}: ToolCabinetProps) {
  const [isOpen, setOpen] = useState(false);
  const choose = (id: string) => {
    setOpen(!isOpen);
    onClick?.(id);
  };
  const panel = cabinetList.map(({ id, icon, name }) => (
    <button
      key={id}
      type="button"
      aria-pressed={id === activeItem}
      className={classNames('cabinet-item', id === activeItem && 'active')}
      onClick={() => choose(id)}
    >
      {icon}
      {name}
    </button>
  ));
  // No onClick is passed on: pressing the tool itself reports nothing to the owner, and opening
  // comes only through onOpenChange. Nor is isActive, so an active entry is marked in the panel
  // alone.
  return (
    <ToolChooser {...rest} kind="cabinet" {...{ label, isOpen, panel }} onOpenChange={setOpen}>
      <Icon type="tools" hover={hover} />
    </ToolChooser>
  );
}
