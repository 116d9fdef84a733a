/*
 * Lets the user choose and try out camera, microphone and speaker. Devices, volumes, levels and
 * errors all come in as props, and choices go out through callbacks named by the kind of device,
 * so the caller has to pass the new values back. The first panel holds the camera with its
 * preview, the second the microphone, the speaker and the errors of both camera and microphone.
 */
import type { ReactNode } from 'react';
import { CheckBox } from '../base/CheckBox';
import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import type { DeviceProps } from './device-props';
import { DeviceErrors } from './DeviceErrors';
import { DeviceSelect } from './DeviceSelect';
import { SpeakerTest } from './SpeakerTest';
import { VolumeBar } from './VolumeBar';
import { VolumeSlider } from './VolumeSlider';

/**
 * What is left out gets a default: empty device lists, volumes of 50, no lit segments and a
 * mirrored camera.
 */
export interface PretestProps extends DeviceProps {
  /**
   * Left out, it counts as true, so a caller that doesn't want the mirror has to pass false.
   */
  isMirror?: boolean;
  /** The desktop can choose the speaker and set volumes. */
  isNative?: boolean;
  /** Segments of the microphone's bar that are lit. */
  microphoneLevel?: number;
  /** Address of the test sound. */
  speakerTestUrl?: string;
  /** The speaker's bar moves by itself. */
  speakerLevel?: number;
  /** The camera's preview. */
  videoComponent?: ReactNode;
  /**
   * Gets the new state of the check box. The component doesn't store it, so the box follows only
   * when the caller passes it back as `isMirror`.
   */
  onSelectMirror?: (isMirror: boolean) => unknown;
}

/** The devices, to be tried out before the class. */
export function Pretest({
  isMirror = true,
  cameraList = [],
  microphoneList = [],
  speakerList = [],
  cameraId,
  microphoneId,
  speakerId,
  isNative = false,
  microphoneVolume = 50,
  speakerVolume = 50,
  microphoneLevel = 0,
  speakerTestUrl,
  cameraError,
  microphoneError,
  cameraRefused,
  microphoneRefused,
  videoComponent,
  onSelectMirror,
  onChangeDevice,
  onChangeAudioVolume,
  onSelectDevice: _onSelectDevice,
  speakerLevel: _speakerLevel,
  className,
  ...rest
}: PretestProps) {
  // `rest` goes onto the outer element, so props that don't belong there are taken out by name
  // above, even the unused `onSelectDevice` and `speakerLevel`. `className` comes after the spread
  // and is joined to the component's own. Without `isNative` the microphone can still be chosen
  // and its level is shown out of 48 segments, but both volume sliders and the choice of speaker
  // are gone; the speaker test stays.
  return (
    <div {...rest} className={classNames('pretest', className)}>
      <div className="device-panel">
        <section>
          <div className="device-title">
            {transI18n('media.camera')}
            <label className="device-mirror">
              <CheckBox checked={isMirror} onChange={(event) => onSelectMirror?.(event.target.checked)} />
              <span>{transI18n('media.mirror')}</span>
            </label>
          </div>
          <DeviceSelect
            label={transI18n('media.camera')}
            devices={cameraList}
            deviceId={cameraId}
            onChange={(id) => onChangeDevice?.('camera', id)}
          />
          {videoComponent}
        </section>
      </div>
      <div className="device-panel">
        <section>
          <div className="device-title">{transI18n('media.microphone')}</div>
          <DeviceSelect
            label={transI18n('media.microphone')}
            devices={microphoneList}
            deviceId={microphoneId}
            onChange={(id) => onChangeDevice?.('microphone', id)}
          />
          {isNative && (
            <VolumeSlider
              label={transI18n('media.microphone_volume')}
              start={microphoneVolume}
              onChange={(volume) => onChangeAudioVolume?.('microphone', volume)}
            />
          )}
          <div className="device-level">
            <Icon type="microphone-on" size={20} />
            <VolumeBar maxLength={48} currentVolume={microphoneLevel} />
          </div>
        </section>
        <section>
          <div className="device-title">{transI18n('media.speaker')}</div>
          {isNative && (
            <>
              <DeviceSelect
                label={transI18n('media.speaker')}
                devices={speakerList}
                deviceId={speakerId}
                onChange={(id) => onChangeDevice?.('speaker', id)}
              />
              <VolumeSlider
                label={transI18n('media.volume')}
                start={speakerVolume}
                onChange={(volume) => onChangeAudioVolume?.('speaker', volume)}
              />
            </>
          )}
          <SpeakerTest url={speakerTestUrl} />
        </section>
        <DeviceErrors {...{ cameraError, microphoneError, cameraRefused, microphoneRefused }} />
      </div>
    </div>
  );
}
