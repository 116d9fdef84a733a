import type { ComponentProps } from 'react';
import { indexRange } from '../base/index-range';
import { classNames } from '../class-names';

export interface VolumeBarProps extends Omit<ComponentProps<'div'>, 'children'> {
  backgroundColor?: string;
  activeColor?: string;
  /** Pixels of one segment. */
  width?: number;
  height?: number;
  /** Segments that are lit. */
  currentVolume?: number;
  /** Segments in all. */
  maxLength?: number;
}

export function VolumeBar({
  backgroundColor = 'var(--level-off)',
  activeColor = 'var(--accent)',
  width = 3,
  height = 12,
  currentVolume = 0,
  maxLength = 20,
  className,
  ...rest
}: VolumeBarProps) {
  return (
    <div {...rest} className={classNames('volume-bar', className)}>
      {indexRange(maxLength).map((segment) => (
        <i
          key={segment}
          style={{ width, height, background: segment < currentVolume ? activeColor : backgroundColor }}
        />
      ))}
    </div>
  );
}
