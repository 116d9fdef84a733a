import type { ComponentProps } from 'react';
import { classNames } from '../class-names';

type Align = 'start' | 'center' | 'end' | 'between';

export interface TableProps extends ComponentProps<'div'> {
  align?: Align;
}

export interface RowProps extends ComponentProps<'div'> {
  align?: Align;
  border?: 1;
  gap?: 10;
  height?: 10;
}

export interface ColProps extends ComponentProps<'div'> {
  align?: Align;
  width?: 9 | 20;
}

/** Holds its header and rows; when it is too high the rows scroll under the header. */
export function Table({ align, className, ...rest }: TableProps) {
  return (
    <div
      role="table"
      {...rest}
      className={classNames('table-flex-container', align && `justify-${align}`, className)}
    />
  );
}

/** Stands in a `Table` and holds nothing but `Col`s: that is how a screen reader finds its way. */
export function Row({ align, border, gap, height, className, ...rest }: RowProps) {
  const own = classNames(
    'table-row-item',
    align && `justify-${align}`,
    border && `border-bottom-width-${border}`,
    height && `table-row-x-${height}`,
    gap && `item-gap-${gap}`,
    className,
  );
  return <div role="row" {...rest} className={own} />;
}

export function TableHeader({ className: _className, ...rest }: RowProps) {
  return <Row {...rest} className="table-header" />;
}

export function Col({ align, width, className, ...rest }: ColProps) {
  const own = classNames(
    'table-col-item',
    align && `justify-${align}`,
    width && `flex-width-${width}`,
    className,
  );
  return <div role="cell" {...rest} className={own} />;
}
