/*
 * Gives one tool its place in the bar, either as a plain icon button or as the tool's own
 * component. Both report through the same onClick, but only the plain button has its value bound
 * here.
 */
import type { ComponentType } from 'react';
import { IconButton } from '../base/IconButton';
import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import { Icon, type IconType } from '../icon/Icon';

export interface ToolProps {
  isActive?: boolean;
  hover?: boolean;
  /**
   * A component picks the string it reports. It is given neither the value nor the label of its
   * tool, so it must bring its own.
   */
  onClick?: (value: string) => void;
}

export interface Tool {
  /**
   * Toolbar uses it as React key and compares it with its active tool, so it must be unique among
   * the tools.
   */
  value: string;
  /** Key of its text. */
  label: string;
  icon?: IconType;
  /** Drawn in place of the plain tool. */
  component?: ComponentType<ToolProps>;
  /** Without it the tool is shown as not ready. */
  hover?: boolean;
}

interface ToolItemProps extends Tool {
  isActive: boolean;
  onClick: (value: string) => void;
}

export function ToolItem({
  value,
  label,
  icon,
  component: Component,
  isActive,
  hover,
  onClick,
}: ToolItemProps) {
  return (
    <div className={classNames('tool-place', !hover && 'tool-idle')}>
      {Component ? (
        <Component isActive={isActive} hover={hover} onClick={onClick} />
      ) : (
        <IconButton
          className="tool"
          icon={<Icon type={icon} />}
          label={transI18n(label)}
          placement="right"
          isActive={isActive}
          onClick={() => onClick(value)}
        />
      )}
    </div>
  );
}
