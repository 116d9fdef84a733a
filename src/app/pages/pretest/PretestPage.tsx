import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { useNavigate } from 'react-router';
import { useGlobalContext, usePretestContext } from '../../../stores';
import {
  Button,
  CameraPlaceHolder,
  type DeviceKind,
  Modal,
  Pretest,
  transI18n,
  useFocusHome,
} from '../../../ui-kit';
import { hosts } from '../../../wire/settings';
import { RendererView } from '../../containers/RendererView';
import { logFailure } from '../../log-failure';
import { PagePath } from '../../pages';

const speakerTestUrl = () => `${hosts.assets}/pretest_audio.mp3`;

/** Camera, microphone and speaker are tried out before the class. */
export const PretestPage = observer(function PretestPage() {
  const { params } = useGlobalContext();
  const { installPretest, ...pretest } = usePretestContext();
  const navigate = useNavigate();
  useEffect(() => installPretest(), [installPretest]);

  const changeDevice = { camera: pretest.changeTestCamera, microphone: pretest.changeTestMicrophone };
  const changeVolume = {
    speaker: pretest.changeTestSpeakerVolume,
    microphone: pretest.changeTestMicrophoneVolume,
  };
  const finish = async () => {
    pretest.stopPretestCamera();
    pretest.stopPretestMicrophone();
    await navigate(params.roomPath || PagePath.OneToOnePath);
  };
  const { cameraList, cameraId, microphoneList, microphoneId, speakerList, microphoneLevel } = pretest;
  const { isMirror, setMirror, cameraError, microphoneError, pretestCameraRenderer } = pretest;
  return (
    <div className="pretest-page">
      <Modal
        ref={useFocusHome()}
        title={transI18n('pretest.settingTitle')}
        width={720}
        closable={false}
        onOk={finish}
        footer={[
          <Button key="ok" action="ok">
            {transI18n('pretest.finishTest')}
          </Button>,
        ]}
      >
        <Pretest
          {...{ cameraList, cameraId, microphoneList, microphoneId, speakerList, microphoneLevel }}
          {...{ isMirror, cameraError, microphoneError }}
          cameraRefused={pretest.cameraRefused}
          microphoneRefused={pretest.microphoneRefused}
          speakerId={speakerList[0]?.deviceId}
          speakerTestUrl={speakerTestUrl()}
          onSelectMirror={() => setMirror(!isMirror)}
          onChangeDevice={(kind: DeviceKind, id) => kind !== 'speaker' && logFailure(changeDevice[kind](id))}
          onChangeAudioVolume={(kind, volume) => logFailure(changeVolume[kind](volume))}
          videoComponent={
            <RendererView
              // Each change plays the picture into a fresh element.
              key={`${cameraId} ${isMirror}`}
              id="stream-player"
              className="pretest-preview"
              track={pretestCameraRenderer}
              mirror={isMirror}
              preview
            >
              {!pretestCameraRenderer && <CameraPlaceHolder state={cameraError ? 'broken' : 'loading'} />}
            </RendererView>
          }
        />
      </Modal>
    </div>
  );
});
