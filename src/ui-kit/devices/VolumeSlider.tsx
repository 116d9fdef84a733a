import { Slider } from '../inputs/Slider';

interface VolumeSliderProps {
  label: string;
  start: number;
  onChange: (volume: number) => void;
}

export function VolumeSlider({ label, start, onChange }: VolumeSliderProps) {
  return (
    <div className="device-volume">
      <span>{label}</span>
      <Slider aria-label={label} defaultValue={start} onChange={onChange} />
    </div>
  );
}
