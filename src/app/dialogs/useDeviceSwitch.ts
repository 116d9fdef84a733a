import { useVideoControlContext } from '../../stores';

/** Turns somebody's camera or microphone off or on, as the tiles do. */
export function useDeviceSwitch() {
  const { onCameraClick, onMicClick } = useVideoControlContext();
  return (device: 'camera' | 'mic', userUuid: string): Promise<void> =>
    (device === 'camera' ? onCameraClick : onMicClick)(userUuid);
}
