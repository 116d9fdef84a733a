import { indexRange } from '../base/index-range';

/** The level of a voice, 0 to 1, as up to ten bars. */
export function VolumeIndicator({ volume = 0 }: { volume?: number }) {
  const bars = indexRange(volume * 10);
  if (!bars.length) return null;
  return (
    <span className="volume-indicator">
      {bars.map((bar) => (
        <i key={bar} />
      ))}
    </span>
  );
}
