/*
 * Shows an alert for the camera, the microphone or both, with one text for a refused device and
 * another for other errors.
 */
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import type { DeviceErrorProps } from './device-props';

/** Why a camera or a microphone can't be used. */
export function DeviceErrors({
  cameraError,
  microphoneError,
  cameraRefused,
  microphoneRefused,
}: DeviceErrorProps) {
  // The refused flags only choose the text: `cameraRefused` without `cameraError` shows nothing.
  // Leaving here also avoids an empty box.
  if (!cameraError && !microphoneError) return null;
  return (
    <div className="device-errors">
      {cameraError && (
        <div className="device-error" role="alert">
          <Icon type="camera-off" size={18} color="var(--danger)" />
          {transI18n(cameraRefused ? 'media.camera_refused' : 'media.camera_error')}
        </div>
      )}
      {microphoneError && (
        <div className="device-error" role="alert">
          <Icon type="microphone-off" size={18} color="var(--danger)" />
          {transI18n(microphoneRefused ? 'media.microphone_refused' : 'media.microphone_error')}
        </div>
      )}
    </div>
  );
}
