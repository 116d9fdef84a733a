import type { EncryptionConfig, MediaDevice } from '../../session-core/media/options';
import type { LocalUserRenderer } from '../../session-core/media/renderers';

export type NetworkQualityLabel = 'unknown' | 'excellent' | 'good' | 'bad';

export interface MediaStore {
  resetRoomState(): void;
  /** Throws when mode or key can't be used. */
  enableMediaEncryption(enabled: boolean, config: EncryptionConfig): void;
  readonly cpuUsage: number;
  readonly networkQuality: NetworkQualityLabel;
  /** Round trip in ms. */
  readonly delay: number;
  /** In per cent. */
  readonly localPacketLostRate: number;
}

export type DeviceRecord = Pick<MediaDevice, 'deviceId' | 'label'>;

/** The first one a handler gets is empty. */
export interface DeviceTestError {
  type?: 'video' | 'audio';
  error?: boolean;
  /** The browser's permission is missing. */
  refused?: boolean;
}

interface DeviceLists {
  readonly cameraList: DeviceRecord[];
  readonly microphoneList: DeviceRecord[];
  readonly speakerList: DeviceRecord[];
  readonly cameraId: string;
  readonly microphoneId: string;
  readonly speakerId: string;
  /** 0 to 100. */
  readonly microphoneLevel: number;
}

interface DeviceTest {
  openTestCamera(): Promise<void>;
  closeTestCamera(): void;
  changeTestCamera(deviceId: string): Promise<void>;
  openTestMicrophone(options?: { enableRecording?: boolean }): Promise<void>;
  closeTestMicrophone(): void;
  changeTestMicrophone(deviceId: string): Promise<void>;
  changeTestMicrophoneVolume(volume: number): Promise<void>;
  changeTestSpeakerVolume(volume: number): Promise<void>;
  changeTestSpeaker(deviceId: string): void | Promise<void>;
}

/** Devices: the lists, the test before the room, and the change of a device in the room. */
export interface PretestStore extends DeviceLists, DeviceTest {
  readonly cameraRenderer?: LocalUserRenderer;
  init(options?: { video?: boolean; audio?: boolean }): void;
  /** Returns the end of the registration. */
  onDeviceTestError(handler: (error: DeviceTestError) => void): () => void;
  changeCamera(deviceId: string): Promise<void>;
  changeMicrophone(deviceId: string): Promise<void>;
  changeSpeakerVolume(volume: number): void | Promise<void>;
  changeMicrophoneVolume(volume: number): void | Promise<void>;
}
