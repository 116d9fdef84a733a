import type { ComponentProps } from 'react';
import { classNames } from '../class-names';

export interface CardProps extends ComponentProps<'div'> {
  width?: number;
  height?: number;
  borderRadius?: number;
}

export function Card({ width = 90, height = 90, borderRadius = 12, className, style, ...rest }: CardProps) {
  return (
    <div
      {...rest}
      className={classNames('card', className)}
      style={{ width, height, borderRadius, ...style }}
    />
  );
}
