import { useCallback, useState } from 'react';
import { pick } from '../../base/pick';
import type { PretestStore } from '../pretest';
import type { DeviceTestError } from '../pretest/device-test';
import { fireMediaToast } from '../ui/error-toast';
import {
  useAppStore,
  useBoardStore,
  useMediaStore,
  usePretestStore,
  useSceneStore,
  useSmallClassStore,
  useUIStore,
} from './core-context';

/** Streams, devices and the shared screen. */

export function useStreamContext() {
  return pick(useSceneStore(), 'streamList');
}

export function useStreamListContext() {
  const scene = useSceneStore();
  const { cameraEduStream } = scene;
  return {
    ...pick(scene, 'teacherStream', 'studentStreams'),
    ...pick(scene, 'muteAudio', 'unmuteAudio', 'muteVideo', 'unmuteVideo'),
    /** With what is really sent, also where a device is missing. */
    streamList: scene.sentStreams,
    localStream: cameraEduStream && scene.asSent(cameraEduStream),
    onPodiumStudentStreams: useSmallClassStore().studentStreams,
    ...pick(useBoardStore(), 'grantUserPermission', 'revokeUserPermission'),
  };
}

export function useScreenShareContext() {
  const scene = useSceneStore();
  return {
    nativeAppWindowItems: scene.customScreenShareItems,
    ...pick(scene, 'screenShareStream', 'screenEduStream', 'startOrStopSharing'),
  };
}

/** What there is to choose from, and what was chosen. */
const deviceLists = (store: PretestStore) => ({
  ...pick(store, 'cameraList', 'microphoneList', 'speakerList', 'microphoneLevel'),
  ...pick(store, 'cameraId', 'microphoneId', 'speakerId'),
});

/** The test reports its failures to the handler. */
const reported = (): void => {};

export function usePretestContext() {
  const store = usePretestStore();
  const [isMirror, setMirror] = useState(false);
  const [camera, setCamera] = useState<DeviceTestError>({});
  const [microphone, setMicrophone] = useState<DeviceTestError>({});
  const installPretest = useCallback(() => {
    const unsubscribe = store.onDeviceTestError((result) => {
      if (result.type === 'video') setCamera(result);
      if (result.type === 'audio') setMicrophone(result);
    });
    const stopFollowing = store.followDevices();
    store.init({ video: true, audio: true });
    store.openTestCamera().catch(reported);
    store.openTestMicrophone({ enableRecording: true }).catch(reported);
    return () => {
      store.closeTestCamera();
      store.closeTestMicrophone();
      stopFollowing();
      unsubscribe();
    };
  }, [store]);
  return {
    ...deviceLists(store),
    ...pick(store, 'changeTestCamera', 'changeTestMicrophone'),
    ...pick(store, 'changeTestMicrophoneVolume', 'changeTestSpeakerVolume'),
    startPretestCamera: store.openTestCamera,
    stopPretestCamera: store.closeTestCamera,
    startPretestMicrophone: store.openTestMicrophone,
    stopPretestMicrophone: store.closeTestMicrophone,
    pretestCameraRenderer: store.cameraRenderer,
    isMirror,
    setMirror,
    cameraError: Boolean(camera.error),
    microphoneError: Boolean(microphone.error),
    /** The error is that the browser's permission is missing. */
    cameraRefused: Boolean(camera.refused),
    microphoneRefused: Boolean(microphone.refused),
    /** Opens both devices; the result closes them. For an effect of the page. */
    installPretest,
  };
}

export function useMediaContext() {
  const media = useMediaStore();
  const ui = useUIStore();
  const store = usePretestStore();
  const changeDevice = useCallback(
    async (kind: string, deviceId: string) => {
      try {
        if (kind === 'camera') await store.changeCamera(deviceId);
        if (kind === 'microphone') await store.changeMicrophone(deviceId);
        if (kind === 'speaker') store.changeTestSpeaker(deviceId);
      } catch (error) {
        fireMediaToast(ui, error);
      }
    },
    [store, ui],
  );
  const changeAudioVolume = useCallback(
    async (kind: string, volume: number) => {
      if (kind === 'speaker') store.changeSpeakerVolume(volume);
      if (kind === 'microphone') store.changeMicrophoneVolume(volume);
    },
    [store],
  );
  const listDevices = useCallback(
    () => store.init({ video: !store.cameraList.length, audio: !store.microphoneList.length }),
    [store],
  );
  return {
    isNative: useAppStore().isDesktopShell,
    ...pick(media, 'cpuUsage', 'networkQuality', 'enableMediaEncryption'),
    networkLatency: media.delay,
    packetLostRate: media.localPacketLostRate,
    ...deviceLists(store),
    ...pick(store, 'cameraRenderer'),
    ...pick(ui, 'removeDialog'),
    /** Fills the lists that are still empty. The browser may ask for permission to name the devices. */
    listDevices,
    /** "camera", "microphone" or "speaker". */
    changeDevice,
    /** "speaker" or "microphone". */
    changeAudioVolume,
  };
}
