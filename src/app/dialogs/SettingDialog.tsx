import { observer } from 'mobx-react-lite';
import { useMediaContext } from '../../stores';
import type { DialogIdentity } from '../../stores/contract';
import { Modal, Setting, transI18n } from '../../ui-kit';
import { logFailure } from '../containers/log-failure';
import { confirmButton } from './buttons';

/** Changes a device in the middle of the class, at once. */
export const SettingDialog = observer(function SettingDialog({ id }: DialogIdentity) {
  const { cameraList, microphoneList, speakerList, cameraId, microphoneId, speakerId, ...media } =
    useMediaContext();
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
        {...{ cameraList, microphoneList, speakerList, cameraId, microphoneId, speakerId }}
        hasMicrophoneVolume={false}
        hasSpeakerVolume={false}
        onChangeDevice={(kind, deviceId) => logFailure(media.changeDevice(kind, deviceId))}
        onChangeAudioVolume={(kind, volume) => logFailure(media.changeAudioVolume(kind, volume))}
      />
    </Modal>
  );
});
