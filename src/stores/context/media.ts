import { useCallback, useState } from 'react';
import { within } from '../../base/within';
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
import { fields, together } from './fields';

/** Ms. Browsers list in no time, or ask the user first. */
const LIST_PATIENCE = 2000;

/** Streams, devices and the shared screen. */

export function useStreamContext() {
  return fields(useSceneStore(), 'streamList');
}

export function useStreamListContext() {
  const scene = useSceneStore();
  const small = useSmallClassStore();
  return together(
    fields(scene, 'teacherStream', 'studentStreams'),
    fields(scene, 'muteAudio', 'unmuteAudio', 'muteVideo', 'unmuteVideo'),
    fields(useBoardStore(), 'grantUserPermission', 'revokeUserPermission'),
    {
      /** With what is really sent, also where a device is missing. */
      get streamList() {
        return scene.sentStreams;
      },
      get localStream() {
        const { cameraEduStream } = scene;
        return cameraEduStream && scene.asSent(cameraEduStream);
      },
      get onPodiumStudentStreams() {
        return small.studentStreams;
      },
    },
  );
}

export function useScreenShareContext() {
  const scene = useSceneStore();
  return together(fields(scene, 'screenShareStream', 'screenEduStream', 'startOrStopSharing'), {
    /** From the first picture of the shared screen on, and as long as there is one. */
    get isBoardCovered() {
      return ['none', 'stopped'].includes(scene.screenShareStream?.holderState ?? '');
    },
    get nativeAppWindowItems() {
      return scene.customScreenShareItems;
    },
  });
}

/** What there is to choose from, and what was chosen. */
const deviceLists = (store: PretestStore) =>
  together(
    fields(store, 'cameraList', 'microphoneList', 'speakerList', 'microphoneLevel'),
    fields(store, 'cameraId', 'microphoneId', 'speakerId'),
  );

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
    const listing = store.init({ video: true, audio: true });
    let isOver = false;
    /** The choice of an earlier class is but a name until it is listed. */
    const open = async (label: string, start: () => Promise<void>) => {
      if (label) await within(LIST_PATIENCE, listing);
      if (!isOver) await start();
    };
    open(store.cameraLabel, () => store.openTestCamera()).catch(reported);
    open(store.microphoneLabel, () => store.openTestMicrophone({ enableRecording: true })).catch(reported);
    return () => {
      isOver = true;
      store.closeTestCamera();
      store.closeTestMicrophone();
      stopFollowing();
      unsubscribe();
    };
  }, [store]);
  return together(
    deviceLists(store),
    fields(store, 'changeTestCamera', 'changeTestMicrophone'),
    fields(store, 'changeTestMicrophoneVolume', 'changeTestSpeakerVolume'),
    {
      startPretestCamera: store.openTestCamera,
      stopPretestCamera: store.closeTestCamera,
      startPretestMicrophone: store.openTestMicrophone,
      stopPretestMicrophone: store.closeTestMicrophone,
      get pretestCameraRenderer() {
        return store.cameraRenderer;
      },
      isMirror,
      setMirror,
      cameraError: Boolean(camera.error),
      microphoneError: Boolean(microphone.error),
      /** The error is that the browser's permission is missing. */
      cameraRefused: Boolean(camera.refused),
      microphoneRefused: Boolean(microphone.refused),
      /** Opens both devices; the result closes them. For an effect of the page. */
      installPretest,
    },
  );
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
    () => store.loadDevices({ video: !store.cameraList.length, audio: !store.microphoneList.length }),
    [store],
  );
  return together(
    fields(media, 'cpuUsage', 'networkQuality', 'enableMediaEncryption'),
    deviceLists(store),
    fields(store, 'cameraRenderer'),
    fields(ui, 'removeDialog'),
    {
      isNative: useAppStore().isDesktopShell,
      get networkLatency() {
        return media.delay;
      },
      get packetLostRate() {
        return media.localPacketLostRate;
      },
      /** Fills the lists that are still empty. The browser may ask for permission to name the devices. */
      listDevices,
      /** "camera", "microphone" or "speaker". */
      changeDevice,
      /** "speaker" or "microphone". */
      changeAudioVolume,
    },
  );
}
