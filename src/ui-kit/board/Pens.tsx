/*
 * Draws the pen tool of the toolbar and hands ToolChooser a panel with one button for each shape.
 * The open state lives here, while the chosen pen belongs to the owner and comes back as
 * activePen. A press on a tool that isn't active both picks the present pen and opens the panel;
 * on an active tool it reports nothing.
 */
import { useState } from 'react';
import { IconButton } from '../base/IconButton';
import { transI18n } from '../i18n/translator';
import { Icon, type IconType } from '../icon/Icon';
import { type ToolButtonProps, ToolChooser } from './ToolChooser';

const SHAPES: IconType[] = ['pen', 'square', 'circle', 'line'];
/**
 * A pen without an entry here has its own type handed to transI18n as the key.
 */
const LABELS: Partial<Record<IconType, string>> = {
  pen: 'scaffold.pencil',
  square: 'scaffold.rectangle',
  circle: 'scaffold.circle',
  line: 'scaffold.straight',
};

export interface PensProps extends ToolButtonProps {
  /** Already translated. */
  label?: string;
  pens?: IconType[];
  activePen?: IconType;
  /** The pen is the board's present tool. */
  isActive?: boolean;
  hover?: boolean;
  onClick?: (pen: IconType) => void;
}

export function Pens({
  label,
  pens = SHAPES,
  activePen = 'pen',
  isActive = false,
  hover,
  onClick,
  ...rest
}: PensProps) {
  const [isOpen, setOpen] = useState(false);
  const choose = (pen: IconType) => {
    // Closes the panel after a choice in it, and opens it when the tool itself is picked. The
    // target comes from this render, so a second call with the same target in one click doesn't
    // flip it back.
    setOpen(!isOpen);
    onClick?.(pen);
  };
  const panel = pens.map((pen) => (
    <IconButton
      key={pen}
      className="pen-choice"
      icon={<Icon type={pen} hover />}
      label={transI18n(LABELS[pen] ?? pen)}
      isActive={pen === activePen}
      onClick={() => choose(pen)}
    />
  ));
  return (
    <ToolChooser
      {...rest}
      kind="pens"
      {...{ label, isActive, isOpen, panel }}
      onOpenChange={setOpen}
      onClick={() => !isActive && choose(activePen)}
    >
      <Icon type={activePen} hover={hover} />
    </ToolChooser>
  );
}
