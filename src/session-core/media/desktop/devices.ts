/*
 * Gives the two kinds of engine one set of device calls, so that a caller need not know which it
 * has. moduleDevices passes each call to the engine itself, managedDevices to the engine's video
 * and audio managers, whose records it renames to the same deviceid and devicename. Neither keeps
 * a list or a choice: each call asks the engine anew, and the numbers from choosing a device or
 * stopping the test are handed on as they come.
 */
import type { DeviceManagers, NativeDevice, NativeEngine } from './engine';

/** The engine's devices, whichever of its two kinds it is. */
export interface NativeDevices {
  cameras(): NativeDevice[];
  microphones(): NativeDevice[];
  currentCamera(): string;
  currentMicrophone(): string;
  speakerLabel(): string;
  chooseCamera(id: string): number;
  chooseMicrophone(id: string): number;
  stopRecordingTest(): number;
}

export const moduleDevices = (engine: NativeEngine): NativeDevices => ({
  cameras: () => engine.getVideoDevices(),
  microphones: () => engine.getAudioRecordingDevices(),
  currentCamera: () => engine.getCurrentVideoDevice(),
  currentMicrophone: () => engine.getCurrentAudioRecordingDevice(),
  // The first playback entry counts; an empty list gives an empty label.
  speakerLabel: () => engine.getPlaybackDeviceInfo()[0]?.devicename ?? '',
  chooseCamera: (id) => engine.setVideoDevice(id),
  chooseMicrophone: (id) => engine.setAudioRecordingDevice(id),
  stopRecordingTest: () => engine.stopAudioRecordingDeviceTest(),
});

/**
 * Takes the kind first, so that the result can go straight to map.
 */
const asNative =
  (kind: MediaDeviceKind) =>
  ({ deviceId, deviceName }: { deviceId: string; deviceName: string }) => ({
    deviceid: deviceId,
    devicename: deviceName,
    kind,
  });

/** Of an embedded-browser client. */
export const managedDevices = (engine: DeviceManagers): NativeDevices => ({
  cameras: () => engine.videoDeviceManager.enumerateVideoDevices().map(asNative('videoinput')),
  microphones: () => engine.audioDeviceManager.enumerateRecordingDevices().map(asNative('audioinput')),
  currentCamera: () => engine.videoDeviceManager.getDevice(),
  currentMicrophone: () => engine.audioDeviceManager.getRecordingDevice(),
  speakerLabel: () => engine.audioDeviceManager.getPlaybackDeviceInfo().deviceName,
  chooseCamera: (id) => engine.videoDeviceManager.setDevice(id),
  chooseMicrophone: (id) => engine.audioDeviceManager.setRecordingDevice(id),
  stopRecordingTest: () => engine.audioDeviceManager.stopRecordingDeviceTest(),
});
