import type { ReactNode } from 'react';
import { classNames } from '../class-names';
import { Icon, type IconType } from '../icon/Icon';

export interface CameraPlaceHolderProps {
  /**
   * In "none" and "noEnter" it is empty, and lets what lies under it be seen. In "stopped" that shines
   * through: it is the last picture.
   */
  state?: 'loading' | 'muted' | 'broken' | 'stopped' | 'none' | 'noEnter' | '';
  className?: string;
  children?: ReactNode;
}

const PICTURES: Record<string, IconType> = {
  loading: 'loading',
  muted: 'camera-off',
  broken: 'camera-broken',
  stopped: 'camera-stopped',
};

/** Lies over a tile's video and says why there is no picture. */
export function CameraPlaceHolder({ state = 'loading', className, children }: CameraPlaceHolderProps) {
  const picture = PICTURES[state];
  return (
    <div className={classNames('camera-placeholder', state && `camera-${state}-placeholder`, className)}>
      {picture && <Icon type={picture} size={32} fillsBox />}
      {children}
    </div>
  );
}
