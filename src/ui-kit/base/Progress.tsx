import type { ComponentProps } from 'react';
import { classNames } from '../class-names';

export interface ProgressProps extends Omit<ComponentProps<'div'>, 'children'> {
  /** Per cent. */
  progress: number;
  width: number;
  type: 'download';
}

/** The bar alone: whoever shows it writes the number beside it. */
export function Progress({ progress, width, type, className, style, ...rest }: ProgressProps) {
  return (
    <div {...rest} className={classNames('progress', className)} style={{ width, ...style }}>
      <div className={`progress-track bg-${type}-bg`}>
        <div className={`progress-fill bg-${type}-fg`} style={{ width: `${progress}%` }} />
      </div>
    </div>
  );
}
