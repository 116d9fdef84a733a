/**
 * The native media engine, as far as the classroom calls it. The desktop shell brings one, an
 * embedded-browser client another. Calls return at once; a negative number is a failure.
 */

export interface NativeDevice {
  deviceid: string;
  devicename: string;
}

export interface NativeWindow {
  ownerName: string;
  name: string;
  windowId: number | string;
  /** A PNG picture; missing where the system keeps screens from being captured. */
  image?: Uint8Array;
}

export interface CaptureRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** A size of 0 is the window's own. */
export interface CaptureParameters {
  width: number;
  height: number;
  /** Kbps. */
  bitrate: number;
  frameRate: number;
}

type Size = { width: number; height: number };

/** The engine takes the size beside the other fields, or as a record of its own. */
export type EngineEncoding = (Size | { dimensions: Size }) & { frameRate: number; bitrate?: number };

/** 1 sends, 2 only receives. */
export type EngineRole = 1 | 2;

/** Each listener knows the arguments of its event. */
export type EngineListener = (...args: never[]) => void;

interface Listening {
  on(event: string, listener: EngineListener): unknown;
  off(event: string, listener: EngineListener): unknown;
  removeAllListeners(): unknown;
}

export interface NativeChannel extends Listening {
  setClientRole(role: EngineRole): number;
  joinChannel(token: string, info: unknown, uid: number, options: object): number;
  leaveChannel(): number;
}

interface ManagedDevice {
  deviceId: string;
  deviceName: string;
}

/** What the engine of an embedded-browser client has in place of the device calls. */
export interface DeviceManagers {
  videoDeviceManager: {
    enumerateVideoDevices(): ManagedDevice[];
    setDevice(id: string): number;
    getDevice(): string;
  };
  audioDeviceManager: {
    enumerateRecordingDevices(): ManagedDevice[];
    setRecordingDevice(id: string): number;
    getRecordingDevice(): string;
    stopRecordingDeviceTest(): number;
    getPlaybackDeviceInfo(): ManagedDevice;
  };
}

export interface NativeEngine extends Listening {
  /** An app id and an area code, or an embedded-browser client. */
  initialize(appIdOrClient: unknown, areaCode?: number): number;
  release(): number;
  getVersion(): { version: string };
  setLogFile(path: string): number;
  setParameters(json: string): number;
  setChannelProfile(profile: number): number;
  enableVideo(): number;
  enableAudio(): number;
  enableWebSdkInteroperability(enabled: boolean): number;
  enableAudioVolumeIndication(interval: number, smooth: number, reportsVoice: boolean): number;
  setVideoEncoderConfiguration(encoding: EngineEncoding): number;
  setClientRole(role: EngineRole): number;
  enableEncryption(enabled: boolean, config: { encryptionMode: number; encryptionKey: string }): number;

  joinChannel(token: string, channel: string, info: unknown, uid: number): number;
  leaveChannel(): number;
  createChannel(name: string): NativeChannel;

  enableLocalVideo(enabled: boolean): number;
  enableLocalAudio(enabled: boolean): number;
  muteLocalVideoStream(mute: boolean): number;
  muteLocalAudioStream(mute: boolean): number;
  muteRemoteVideoStream(uid: number, mute: boolean): number;
  muteRemoteAudioStream(uid: number, mute: boolean): number;
  /** From 0 to 255. */
  setAudioPlaybackVolume(volume: number): number;
  getAudioPlaybackVolume(): number;
  /** In per cent. */
  adjustPlaybackSignalVolume(volume: number): number;
  adjustRecordingSignalVolume(volume: number): number;

  /** Of an engine that needs a moment after its start to know the devices. */
  readonly devicesListed?: Promise<void>;
  getVideoDevices(): NativeDevice[];
  getAudioRecordingDevices(): NativeDevice[];
  getCurrentVideoDevice(): string;
  getCurrentAudioRecordingDevice(): string;
  getPlaybackDeviceInfo(): NativeDevice[];
  setVideoDevice(id: string): number;
  setAudioRecordingDevice(id: string): number;
  startAudioRecordingDeviceTest(interval: number): number;
  stopAudioRecordingDeviceTest(): number;

  setupLocalVideo(element: HTMLElement): number;
  setupLocalVideoSource(element: HTMLElement): number;
  setupRemoteVideo(uid: number, element: HTMLElement, channel?: string | number): number;
  /** Mode 0 fills the element, 1 shows the whole picture. */
  setupViewContentMode(view: number | 'videosource', mode: 0 | 1, channel?: string | number): number;
  startPreview(): number;
  stopPreview(): number;
  destroyRender?(uid: number, channel: string | null): number;

  /** An engine that has to ask the shell for them answers later. */
  getScreenWindowsInfo(): NativeWindow[] | Promise<NativeWindow[]>;
  getScreenDisplaysInfo(): unknown;
  videoSourceInitialize(appId: string, areaCode: number): number;
  videoSourceSetChannelProfile(profile: number): number;
  videoSourceEnableWebSdkInteroperability(enabled: boolean): number;
  videoSourceSetVideoProfile(profile: number, swapsSides: boolean): number;
  videoSourceSetLogFile(path: string): number;
  videoSourceJoin(token: string, channel: string, info: unknown, uid: number): number;
  videoSourceStartScreenCaptureByWindow(
    windowId: number | string,
    rect: CaptureRect,
    param: CaptureParameters,
  ): number;
  startScreenCapturePreview(): number;
  videoSourceLeave(): number;
  videoSourceRelease(): number;
}
