import type { ComponentProps } from 'react';
import { classNames } from '../class-names';
import { useAnswer } from '../hooks/useAnswer';

export interface ButtonProps extends Omit<ComponentProps<'button'>, 'type'> {
  type?: 'primary' | 'secondary' | 'ghost' | 'danger';
  size?: 'sm' | 'lg';
  /** What a dialog does when this button of its footer is clicked. */
  action?: 'ok' | 'cancel';
  /** The enter key in a field of its form clicks it. */
  submits?: boolean;
}

export function Button({
  type = 'primary',
  size = 'sm',
  action: _action,
  submits = false,
  className,
  onClick,
  ...rest
}: ButtonProps) {
  return (
    <button
      type={submits ? 'submit' : 'button'}
      {...rest}
      {...useAnswer(onClick)}
      className={classNames('btn', `btn-${size}`, `btn-${type}`, className)}
    />
  );
}
