import type { NativeDevice } from '../../src/session-core/media/desktop/engine';

/** The browser lists devices when it gets to it, and the engine has to answer at once: so it keeps the list. */
export class DeviceList {
  /** Resolves once the first list is there. */
  readonly listed: Promise<void>;
  private devices: MediaDeviceInfo[] = [];

  constructor(changed: () => void) {
    this.listed = this.refresh();
    navigator.mediaDevices?.addEventListener('devicechange', () => void this.refresh().then(changed));
  }

  of(kind: MediaDeviceKind): NativeDevice[] {
    return this.devices
      .filter((device) => device.kind === kind && device.deviceId)
      .map(({ deviceId, label }) => ({ deviceid: deviceId, devicename: label }));
  }

  /** A list that can't be had leaves the one from before. */
  private async refresh(): Promise<void> {
    this.devices = (await navigator.mediaDevices?.enumerateDevices().catch(() => {})) ?? this.devices;
  }
}
