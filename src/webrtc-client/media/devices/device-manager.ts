import {
  DeviceManagerEvent,
  DeviceManagerState,
  ErrorCode,
  errorText,
  logger,
  OrvanaRTCError,
  SdkEventEmitter,
} from '../../foundation';
import { insecurePageError, isSecurePage, mediaDevices } from '../capture/media-devices';
import { enumerateDevices } from './enumerate-devices';

/** ms; not every browser tells of every change. */
const POLL_INTERVAL = 2500;

export interface DeviceChangeInfo {
  /** ms since the epoch: when the device was first seen since it was last plugged in. */
  initAt: number;
  /** ms since the epoch: when it was last seen. */
  updateAt: number;
  device: MediaDeviceInfo;
  state: 'ACTIVE' | 'INACTIVE';
}

interface DeviceManagerEvents {
  CAMERA_DEVICE_CHANGED: [change: DeviceChangeInfo];
  RECORDING_DEVICE_CHANGED: [change: DeviceChangeInfo];
  PLAYOUT_DEVICE_CHANGED: [change: DeviceChangeInfo];
  STATE_CHANGE: [state: DeviceManagerState];
}

const CHANGE_EVENTS = {
  videoinput: DeviceManagerEvent.CAMERA_DEVICE_CHANGED,
  audioinput: DeviceManagerEvent.RECORDING_DEVICE_CHANGED,
  audiooutput: DeviceManagerEvent.PLAYOUT_DEVICE_CHANGED,
} as const;

/** The client's one view of cameras, microphones and speakers, and of what is plugged in and out. */
export class DeviceManager extends SdkEventEmitter<DeviceManagerEvents> {
  private _state: DeviceManagerState = DeviceManagerState.IDLE;
  /** Devices that went away stay, so that a track finds its camera again by name. */
  private readonly deviceInfoMap = new Map<string, DeviceChangeInfo>();
  /** Whether named devices have been seen. Without names a list changes by permissions alone. */
  private readonly permission = { audio: false, video: false };

  constructor() {
    super();
    this.init().catch((error) => logger.error(errorText(error)));
  }

  get state(): DeviceManagerState {
    return this._state;
  }

  set state(state: DeviceManagerState) {
    if (state !== this._state) this.emit(DeviceManagerEvent.STATE_CHANGE, state);
    this._state = state;
  }

  enumerateDevices(
    audio: boolean,
    video: boolean,
    skipPermissionCheck?: boolean,
  ): Promise<MediaDeviceInfo[]> {
    return enumerateDevices(audio, video, skipPermissionCheck);
  }

  async getRecordingDevices(skipPermissionCheck?: boolean): Promise<MediaDeviceInfo[]> {
    const devices = await enumerateDevices(true, false, skipPermissionCheck);
    return devices.filter(({ kind }) => kind === 'audioinput');
  }

  async getCamerasDevices(skipPermissionCheck?: boolean): Promise<MediaDeviceInfo[]> {
    const devices = await enumerateDevices(false, true, skipPermissionCheck);
    return devices.filter(({ kind }) => kind === 'videoinput');
  }

  async getSpeakers(skipPermissionCheck?: boolean): Promise<MediaDeviceInfo[]> {
    const devices = await enumerateDevices(true, false, skipPermissionCheck);
    return devices.filter(({ kind }) => kind === 'audiooutput');
  }

  async getDeviceById(deviceId: string): Promise<MediaDeviceInfo> {
    const devices = await enumerateDevices(true, true, true);
    const found = devices.find((device) => device.deviceId === deviceId);
    if (!found) throw new OrvanaRTCError(ErrorCode.DEVICE_NOT_FOUND, `deviceId: ${deviceId}`);
    return found;
  }

  /** Also of a device that is gone. */
  searchDeviceIdByName(label: string): string | null {
    const named = [...this.deviceInfoMap.values()].filter(({ device }) => device.label === label);
    return named.at(-1)?.device.deviceId ?? null;
  }

  searchDeviceNameById(deviceId: string): string | null {
    const known = this.deviceInfoMap.get(deviceId);
    return known ? known.device.label || known.device.deviceId : null;
  }

  private async init(): Promise<void> {
    this.state = DeviceManagerState.INITING;
    try {
      await this.updateDevicesInfo();
    } catch (error) {
      logger.warning('Device Detection functionality cannot start properly.', errorText(error));
      this.state = DeviceManagerState.IDLE;
      throw isSecurePage() ? error : insecurePageError().print();
    }
    this.state = DeviceManagerState.INITEND;
    // The next pass makes good for one that failed.
    const lookAgain = () => void this.updateDevicesInfo().catch(() => {});
    mediaDevices().addEventListener?.('devicechange', lookAgain);
    setInterval(lookAgain, POLL_INTERVAL);
  }

  private async updateDevicesInfo(): Promise<void> {
    const devices = await enumerateDevices(true, true, true);
    const changes = this.takeIn(devices, Date.now());
    if (this._state === DeviceManagerState.INITEND) for (const change of changes) this.tell(change);
    this.permission.audio ||= isNamed(devices, 'audioinput');
    this.permission.video ||= isNamed(devices, 'videoinput');
  }

  private takeIn(devices: MediaDeviceInfo[], now: number): DeviceChangeInfo[] {
    const changes: DeviceChangeInfo[] = [];
    for (const device of devices) {
      if (!device.deviceId) continue;
      const known = this.deviceInfoMap.get(device.deviceId);
      if (known?.state === 'ACTIVE') {
        known.updateAt = now;
        // Some browsers tell a device's id before its name.
        if (!known.device.label && known.device.kind === device.kind) known.device = device;
        continue;
      }
      const added: DeviceChangeInfo = { initAt: now, updateAt: now, device, state: 'ACTIVE' };
      this.deviceInfoMap.set(device.deviceId, added);
      changes.push(added);
    }
    return [...changes, ...this.markGone(now)];
  }

  private markGone(now: number): DeviceChangeInfo[] {
    const gone = [...this.deviceInfoMap.values()].filter(
      (info) => info.state === 'ACTIVE' && info.updateAt !== now,
    );
    for (const info of gone) info.state = 'INACTIVE';
    return gone;
  }

  private tell(change: DeviceChangeInfo): void {
    const { kind } = change.device;
    const isAllowed = kind === 'videoinput' ? this.permission.video : this.permission.audio;
    if (isAllowed) this.emit(CHANGE_EVENTS[kind], change);
  }
}

const isNamed = (devices: MediaDeviceInfo[], kind: MediaDeviceKind) =>
  devices.some((device) => device.kind === kind && device.label && device.deviceId);

let manager: DeviceManager | undefined;

/** The page's one device manager; the first call starts the detection. */
export function getDeviceManager(): DeviceManager {
  manager ??= new DeviceManager();
  return manager;
}
