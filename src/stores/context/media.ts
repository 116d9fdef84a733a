import { useCallback, useState } from 'react';
import { pick } from '../../base/pick';
import type {
  DeviceTestError,
  MediaContext,
  PretestContext,
  PretestStore,
  ScreenShareContext,
  StreamContext,
  StreamListContext,
} from '../contract';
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

export function useStreamContext(): StreamContext {
  return pick(useSceneStore(), 'streamList');
}

export function useStreamListContext(): StreamListContext {
  const scene = useSceneStore();
  return {
    ...pick(scene, 'streamList', 'teacherStream', 'studentStreams'),
    ...pick(scene, 'muteAudio', 'unmuteAudio', 'muteVideo', 'unmuteVideo'),
    localStream: scene.cameraEduStream,
    onPodiumStudentStreams: useSmallClassStore().studentStreams,
    ...pick(useBoardStore(), 'grantUserPermission', 'revokeUserPermission'),
  };
}

export function useScreenShareContext(): ScreenShareContext {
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

export function usePretestContext(): PretestContext {
  const store = usePretestStore();
  const [isMirror, setMirror] = useState(false);
  const [camera, setCamera] = useState<DeviceTestError>({});
  const [microphone, setMicrophone] = useState<DeviceTestError>({});
  const installPretest = useCallback(() => {
    const unsubscribe = store.onDeviceTestError((result) => {
      if (result.type === 'video') setCamera(result);
      if (result.type === 'audio') setMicrophone(result);
    });
    store.init({ video: true, audio: true });
    store.openTestCamera().catch(reported);
    store.openTestMicrophone({ enableRecording: true }).catch(reported);
    return () => {
      store.closeTestCamera();
      store.closeTestMicrophone();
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
    cameraRefused: Boolean(camera.refused),
    microphoneRefused: Boolean(microphone.refused),
    installPretest,
  };
}

export function useMediaContext(): MediaContext {
  const media = useMediaStore();
  const ui = useUIStore();
  const store = usePretestStore();
  const changeDevice = useCallback(
    async (kind: string, deviceId: string) => {
      try {
        if (kind === 'camera') await store.changeCamera(deviceId);
        if (kind === 'microphone') await store.changeMicrophone(deviceId);
        if (kind === 'speaker') await store.changeTestSpeaker(deviceId);
      } catch (error) {
        fireMediaToast(ui, error);
      }
    },
    [store, ui],
  );
  const changeAudioVolume = useCallback(
    async (kind: string, volume: number) => {
      if (kind === 'speaker') await store.changeSpeakerVolume(volume);
      if (kind === 'microphone') await store.changeMicrophoneVolume(volume);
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
    listDevices,
    changeDevice,
    changeAudioVolume,
  };
}
