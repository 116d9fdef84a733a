/*
 * Shows a section for camera, microphone and speaker, with a choice of device and, for the last
 * two, a volume slider. The sections are built from one table, and changes go to the caller
 * together with the kind of device. Errors follow below them.
 */
import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import type { DeviceProps } from './device-props';
import { DeviceErrors } from './DeviceErrors';
import { DeviceSelect } from './DeviceSelect';
import { VolumeSlider } from './VolumeSlider';

export interface SettingProps extends DeviceProps {
  /**
   * Both sliders are shown unless the caller passes false.
   */
  hasMicrophoneVolume?: boolean;
  hasSpeakerVolume?: boolean;
}

/** The devices, to be changed during the class. */
export function Setting({
  cameraList = [],
  microphoneList = [],
  speakerList = [],
  cameraId,
  microphoneId,
  speakerId,
  hasMicrophoneVolume = true,
  hasSpeakerVolume = true,
  microphoneVolume = 50,
  speakerVolume = 50,
  cameraError,
  microphoneError,
  cameraRefused,
  microphoneRefused,
  onChangeDevice,
  onChangeAudioVolume,
  onSelectDevice: _onSelectDevice,
  className,
  ...rest
}: SettingProps) {
  // The order here is the order on the page. `as const` keeps the kinds as literal types, so that
  // they can index `volumes` and complete the text keys, as in `device.camera`.
  const kinds = [
    { kind: 'camera', devices: cameraList, deviceId: cameraId },
    { kind: 'microphone', devices: microphoneList, deviceId: microphoneId },
    { kind: 'speaker', devices: speakerList, deviceId: speakerId },
  ] as const;
  // Has a key for each of the kinds above. The camera has no volume, and a slider that is switched
  // off leaves false, which React renders as nothing.
  const volumes = {
    camera: undefined,
    microphone: hasMicrophoneVolume && (
      <VolumeSlider
        label={transI18n('device.microphone_volume')}
        start={microphoneVolume}
        onChange={(volume) => onChangeAudioVolume?.('microphone', volume)}
      />
    ),
    speaker: hasSpeakerVolume && (
      <VolumeSlider
        label={transI18n('device.speaker_volume')}
        start={speakerVolume}
        onChange={(volume) => onChangeAudioVolume?.('speaker', volume)}
      />
    ),
  };
  // `rest` lands on this element, so a new prop of the component has to be taken out above, or it
  // ends up there too.
  return (
    <div {...rest} className={classNames('device-panel', className)}>
      {kinds.map(({ kind, devices, deviceId }) => (
        <section key={kind}>
          <div className="device-title">{transI18n(`device.${kind}`)}</div>
          <DeviceSelect
            label={transI18n(`device.${kind}`)}
            {...{ devices, deviceId }}
            onChange={(id) => onChangeDevice?.(kind, id)}
          />
          {volumes[kind]}
        </section>
      ))}
      <DeviceErrors {...{ cameraError, microphoneError, cameraRefused, microphoneRefused }} />
    </div>
  );
}
