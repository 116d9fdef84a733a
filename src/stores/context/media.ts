import { useCallback, useState } from 'react';
import { GenericErrorWrapper } from '../../session-core';
import type {
  DeviceTestError,
  MediaContext,
  PretestContext,
  ScreenShareContext,
  StreamContext,
  StreamListContext,
} from '../contract';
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
  const { streamList } = useSceneStore();
  return { streamList };
}

export function useStreamListContext(): StreamListContext {
  const { streamList, cameraEduStream, teacherStream, studentStreams, ...actions } = useStreams();
  const { grantUserPermission, revokeUserPermission } = useBoardStore();
  return {
    streamList,
    localStream: cameraEduStream,
    teacherStream,
    studentStreams,
    onPodiumStudentStreams: useSmallClassStore().studentStreams,
    ...actions,
    grantUserPermission,
    revokeUserPermission,
  };
}

function useStreams() {
  const { streamList, cameraEduStream, teacherStream, studentStreams } = useSceneStore();
  const { muteAudio, unmuteAudio, muteVideo, unmuteVideo } = useSceneStore();
  const actions = { muteAudio, unmuteAudio, muteVideo, unmuteVideo };
  return { streamList, cameraEduStream, teacherStream, studentStreams, ...actions };
}

export function useScreenShareContext(): ScreenShareContext {
  const { customScreenShareItems, screenShareStream, screenEduStream, startOrStopSharing } = useSceneStore();
  return {
    nativeAppWindowItems: customScreenShareItems,
    screenShareStream,
    screenEduStream,
    startOrStopSharing,
  };
}

/** The test reports its failures to the handler. */
const reported = (): void => {};

export function usePretestContext(): PretestContext {
  const store = usePretestStore();
  const [isMirror, setMirror] = useState(false);
  const [cameraError, setCameraError] = useState(false);
  const [microphoneError, setMicrophoneError] = useState(false);
  const installPretest = useCallback(() => {
    const unsubscribe = store.onDeviceTestError(({ type, error = false }: DeviceTestError) => {
      if (type === 'video') setCameraError(error);
      if (type === 'audio') setMicrophoneError(error);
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
  const { cameraList, microphoneList, speakerList, cameraId, microphoneId, speakerId } = store;
  const { changeTestCamera, changeTestMicrophone, changeTestMicrophoneVolume, changeTestSpeakerVolume } =
    store;
  return {
    cameraList,
    microphoneList,
    speakerList,
    cameraId,
    microphoneId,
    speakerId,
    microphoneLevel: store.microphoneLevel,
    changeTestCamera,
    changeTestMicrophone,
    changeTestMicrophoneVolume,
    changeTestSpeakerVolume,
    startPretestCamera: store.openTestCamera,
    stopPretestCamera: store.closeTestCamera,
    startPretestMicrophone: store.openTestMicrophone,
    stopPretestMicrophone: store.closeTestMicrophone,
    pretestCameraRenderer: store.cameraRenderer,
    isMirror,
    setMirror,
    cameraError,
    microphoneError,
    installPretest,
  };
}

export function useMediaContext(): MediaContext {
  const { isDesktopShell } = useAppStore();
  const { cpuUsage, networkQuality, delay, localPacketLostRate, enableMediaEncryption } = useMediaStore();
  const { removeDialog, fireToast } = useUIStore();
  const store = usePretestStore();
  const { cameraList, microphoneList, speakerList, cameraId, microphoneId, speakerId } = store;
  const changeDevice = useCallback(
    async (kind: string, deviceId: string) => {
      try {
        if (kind === 'camera') await store.changeCamera(deviceId);
        if (kind === 'microphone') await store.changeMicrophone(deviceId);
        if (kind === 'speaker') await store.changeTestSpeaker(deviceId);
      } catch (error) {
        fireToast('toast.switch_camera_failed', { reason: GenericErrorWrapper(error) });
      }
    },
    [store, fireToast],
  );
  const changeAudioVolume = useCallback(
    async (kind: string, volume: number) => {
      if (kind === 'speaker') await store.changeSpeakerVolume(volume);
      if (kind === 'microphone') await store.changeMicrophoneVolume(volume);
    },
    [store],
  );
  return {
    isNative: isDesktopShell,
    cpuUsage,
    networkQuality,
    networkLatency: delay,
    packetLostRate: localPacketLostRate,
    enableMediaEncryption,
    cameraList,
    microphoneList,
    speakerList,
    cameraId,
    microphoneId,
    speakerId,
    cameraRenderer: store.cameraRenderer,
    microphoneLevel: store.microphoneLevel,
    removeDialog,
    changeDevice,
    changeAudioVolume,
  };
}
