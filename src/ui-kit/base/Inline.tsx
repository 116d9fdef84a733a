import type { ComponentProps } from 'react';
import { classNames } from '../class-names';

export interface InlineProps extends ComponentProps<'span'> {
  color?: string;
  width?: number | string;
}

export function Inline({ color, width, className, style, ...rest }: InlineProps) {
  return <span {...rest} className={classNames('inline', className)} style={{ color, width, ...style }} />;
}
