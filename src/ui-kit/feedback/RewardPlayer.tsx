import type { ComponentProps, CSSProperties } from 'react';
import { classNames } from '../class-names';
import { useAudioPlayer } from '../hooks/useAudioPlayer';
import { useTimeout } from '../hooks/useTimeout';
import { Icon } from '../icon/Icon';
import rewardSound from './reward.wav';

export interface RewardPlayerProps extends Omit<ComponentProps<'div'>, 'children'> {
  width?: number;
  height?: number;
  /** Milliseconds until `onClose`. */
  duration?: number;
  onClose?: () => void;
  /** These four are taken, and change nothing: there is one picture and one sound. */
  type?: string;
  audio?: string;
  onStart?: () => void;
  onEnd?: () => void;
}

/** A star that grows, with a sound, and fades when its time is up. */
export function RewardPlayer({
  width,
  height,
  duration = 300,
  onClose,
  className,
  style,
  type: _type,
  audio: _audio,
  onStart: _onStart,
  onEnd: _onEnd,
  ...rest
}: RewardPlayerProps) {
  useAudioPlayer(rewardSound);
  useTimeout(onClose, duration);
  const time = { '--reward-time': `${duration}ms` } as CSSProperties;
  return (
    <div
      {...rest}
      className={classNames('reward', className)}
      style={{ width: width ?? 'auto', height: height ?? 'auto', ...time, ...style }}
    >
      <Icon type="star" size={120} fillsBox />
    </div>
  );
}
