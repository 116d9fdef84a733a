import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { type DeviceRecord, type DialogIdentity, useMediaContext } from '../../stores';
import { Modal, Setting, transI18n } from '../../ui-kit';
import { logFailure } from '../log-failure';
import { confirmButton } from './buttons';

/** Whoever chose none uses the first one. */
const inUse = (devices: DeviceRecord[], chosen: string) => chosen || devices[0]?.deviceId;

/** Changes a device in the middle of the class, at once. */
export const SettingDialog = observer(function SettingDialog({ id }: DialogIdentity) {
  const { cameraList, microphoneList, speakerList, cameraId, microphoneId, speakerId, ...media } =
    useMediaContext();
  // Who came without the device test and isn't on the podium has never opened a device.
  const { listDevices } = media;
  const [refused, setRefused] = useState<Awaited<ReturnType<typeof listDevices>>>();
  useEffect(() => void listDevices().then(setRefused), [listDevices]);
  // There is but one, which the store names in English.
  const speakers = speakerList.map((speaker) => ({ ...speaker, label: transI18n('device.browser_default') }));
  const close = () => media.removeDialog(id);
  return (
    <Modal
      title={transI18n('pretest.settingTitle')}
      width={360}
      onOk={close}
      onCancel={close}
      footer={[confirmButton()]}
    >
      <Setting
        {...{ cameraList, microphoneList, speakerId }}
        speakerList={speakers}
        {...refused}
        cameraError={refused && !cameraList.length}
        microphoneError={refused && !microphoneList.length}
        cameraId={inUse(cameraList, cameraId)}
        microphoneId={inUse(microphoneList, microphoneId)}
        hasMicrophoneVolume={false}
        hasSpeakerVolume={false}
        onChangeDevice={(kind, deviceId) => logFailure(media.changeDevice(kind, deviceId))}
        onChangeAudioVolume={(kind, volume) => logFailure(media.changeAudioVolume(kind, volume))}
      />
    </Modal>
  );
});
