import type { CSSProperties } from 'react';
import { useAudioPlayer } from '../hooks/useAudioPlayer';
import { useTimeout } from '../hooks/useTimeout';
import { Icon } from '../icon/Icon';
import rewardSound from './reward.wav';

export interface RewardPlayerProps {
  width?: number;
  height?: number;
  /** Milliseconds until `onClose`. */
  duration?: number;
  onClose?: () => void;
}

/** A star that grows, with a sound, and fades when its time is up. */
export function RewardPlayer({ width, height, duration = 300, onClose }: RewardPlayerProps) {
  useAudioPlayer(rewardSound);
  useTimeout(onClose, duration);
  const time = { '--reward-time': `${duration}ms` } as CSSProperties;
  return (
    <div className="reward" style={{ width: width ?? 'auto', height: height ?? 'auto', ...time }}>
      <Icon type="star" size={120} fillsBox />
    </div>
  );
}
