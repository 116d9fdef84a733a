import type { ComponentProps } from 'react';
import { classNames } from '../class-names';

export interface LayoutProps extends ComponentProps<'div'> {
  direction?: 'row' | 'col';
}

export function Layout({ direction = 'row', className, ...rest }: LayoutProps) {
  return <div {...rest} className={classNames('layout', `layout-${direction}`, className)} />;
}

export function LayoutHeader({ className, ...rest }: ComponentProps<'header'>) {
  return <header {...rest} className={classNames('layout-header', className)} />;
}

/** A column at the side, as high as the layout. */
export function LayoutAside({ className, ...rest }: ComponentProps<'aside'>) {
  return <aside {...rest} className={classNames('layout-aside', className)} />;
}

/** Takes the space that the others leave. */
export function LayoutContent({ className, ...rest }: ComponentProps<'section'>) {
  return <section {...rest} className={classNames('layout-content', className)} />;
}
