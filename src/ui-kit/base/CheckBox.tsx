import { type ChangeEvent, type ComponentProps, useLayoutEffect, useRef } from 'react';
import { classNames } from '../class-names';

export interface CheckBoxProps extends Omit<ComponentProps<'input'>, 'type' | 'ref'> {
  /** Some of what it stands for is checked. */
  indeterminate?: boolean;
}

export function CheckBox({ indeterminate = false, onChange, className, ...rest }: CheckBoxProps) {
  const box = useRef<HTMLInputElement>(null);
  // The mixed state is no attribute, and the browser clears it with every click.
  useLayoutEffect(() => {
    if (box.current) box.current.indeterminate = indeterminate;
  });
  const change = (event: ChangeEvent<HTMLInputElement>) => {
    if (indeterminate) event.target.indeterminate = !event.target.checked;
    onChange?.(event);
  };
  return (
    <input
      {...rest}
      ref={box}
      type="checkbox"
      onChange={change}
      className={classNames('form-checkbox', indeterminate && 'indeterminate', className)}
    />
  );
}
