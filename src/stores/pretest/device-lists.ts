import { computed, makeObservable, observable, observableRef, reaction, runInAction } from 'mobx';
import { v4 as uuid } from 'uuid';
import { BizLogger } from '../../services/biz-logger';
import { DeviceDefault } from '../../services/enums';
import { globalStorage, readDeviceLabel } from '../../services/storage';
import { GenericErrorWrapper } from '../../session-core';
import type { MediaService } from '../../session-core/media/media-service';
import type { MediaDevice } from '../../session-core/media/options';
import type { AppStore } from '../root/app-store';
import { isUserRefusal } from '../scene/device-error';

export type DeviceRecord = Pick<MediaDevice, 'deviceId' | 'label'>;

export interface RefusedLists {
  cameraRefused: boolean;
  microphoneRefused: boolean;
}

const STORAGE_KEY = 'mediaDevice';

/** A page can't choose where it plays. */
const BROWSER_SPEAKER: DeviceRecord = { label: 'browser default', deviceId: 'web_default' };

/** Stands for a name while nothing is listed. */
const NAMELESS = 'default';

interface Lookup {
  type: keyof DeviceRecord;
  value: string;
  targetField: keyof DeviceRecord;
}

/** A device that isn't listed gives the first one that is. */
export function getDeviceItem(list: DeviceRecord[], { type, value, targetField }: Lookup): string {
  const device = list.find((item) => item[type] === value) ?? list[0];
  return device?.[targetField] ?? (targetField === 'label' ? NAMELESS : DeviceDefault.Default);
}

const idOf = (list: DeviceRecord[], label: string): string =>
  list.find((device) => device.label === label)?.deviceId ?? DeviceDefault.Default;

/**
 * Which cameras and microphones there are, and which the user has chosen. The choice is kept by
 * label: ids change with every visit.
 */
export abstract class DeviceLists {
  readonly id = uuid();
  cameraLabel = readDeviceLabel('cameraLabel') ?? '';
  microphoneLabel = readDeviceLabel('microphoneLabel') ?? '';
  /** Of the device opened or switched to last. */
  _cameraId = '';
  _microphoneId = '';
  _cameraList: MediaDevice[] = [];
  _microphoneList: MediaDevice[] = [];
  readonly speakerList: DeviceRecord[] = [BROWSER_SPEAKER];
  readonly speakerId = BROWSER_SPEAKER.deviceId;

  constructor(readonly appStore: AppStore) {
    console.log('[ID] pretestStore ### ', this.id);
    makeObservable(this, {
      cameraLabel: observable,
      microphoneLabel: observable,
      _cameraId: observable,
      _microphoneId: observable,
      _cameraList: observableRef,
      _microphoneList: observableRef,
      cameraId: computed,
      microphoneId: computed,
    });
    const read = (): string =>
      JSON.stringify([this.cameraList, this.microphoneList, this.cameraLabel, this.microphoneLabel]);
    reaction(read, () => this.handleDeviceChange());
    this.findRemembered();
  }

  get mediaService(): MediaService {
    return this.appStore.eduManager.mediaService;
  }

  get isWeb(): boolean {
    return this.mediaService.isWeb;
  }

  get isDesktopShell(): boolean {
    return this.mediaService.isDesktopShell;
  }

  get isNative(): boolean {
    return this.isDesktopShell;
  }

  /** The media service's wrapper, whichever it is. */
  get web(): MediaService['sdkWrapper'] {
    return this.mediaService.sdkWrapper;
  }

  get cameraList(): MediaDevice[] {
    return this._cameraList;
  }

  get microphoneList(): MediaDevice[] {
    return this._microphoneList;
  }

  /** Empty: the browser chooses. */
  get cameraId(): string {
    return idOf(this.cameraList, this.cameraLabel);
  }

  get microphoneId(): string {
    return idOf(this.microphoneList, this.microphoneLabel);
  }

  get speakerLabel(): string {
    return this.appStore.uiStore.isDesktopShell ? this.mediaService.getSpeakerLabel() : '默认';
  }

  getDeviceItem(list: DeviceRecord[], lookup: Lookup): string {
    return getDeviceItem(list, lookup);
  }

  getVideoDeviceLabelBy(deviceId: string): string {
    return getDeviceItem(this.cameraList, { type: 'deviceId', value: deviceId, targetField: 'label' });
  }

  getAudioDeviceLabelBy(deviceId: string): string {
    return getDeviceItem(this.microphoneList, { type: 'deviceId', value: deviceId, targetField: 'label' });
  }

  /** The lists follow; it never fails. */
  init(parts = { video: true, audio: true } as { video?: boolean; audio?: boolean }): Promise<unknown> {
    return this.loadDevices(parts);
  }

  /** A list that can't be had leaves the one from before. Says where the browser's permission is missing. */
  async loadDevices({ video, audio }: { video?: boolean; audio?: boolean }): Promise<RefusedLists> {
    const take = (key: '_cameraList' | '_microphoneList') => (list: MediaDevice[]) => {
      runInAction(() => (this[key] = list));
      return false;
    };
    const fail = (error: unknown): boolean => {
      BizLogger.warn(GenericErrorWrapper(error).message);
      return isUserRefusal(error);
    };
    const [cameraRefused = false, microphoneRefused = false] = await Promise.all([
      video && this.mediaService.getCameras().then(take('_cameraList')).catch(fail),
      audio && this.mediaService.getMicrophones().then(take('_microphoneList')).catch(fail),
    ]);
    return { cameraRefused, microphoneRefused };
  }

  updateCameraLabel(label: string): void {
    runInAction(() => {
      this.cameraLabel = label;
      this._cameraId = this.cameraId;
    });
  }

  updateMicrophoneLabel(label: string): void {
    runInAction(() => {
      this.microphoneLabel = label;
      this._microphoneId = this.microphoneId;
    });
  }

  /** The ids of an earlier choice. Who has once been told a name isn't asked for permission again. */
  private findRemembered(): void {
    const isName = (label: string): boolean => Boolean(label) && label !== NAMELESS;
    void this.init({ video: isName(this.cameraLabel), audio: isName(this.microphoneLabel) });
  }

  /** The choice outlives this classroom. */
  private handleDeviceChange(): void {
    const labelOf = (list: DeviceRecord[], value: string): string =>
      getDeviceItem(list, { type: 'label', value, targetField: 'label' });
    globalStorage.save(STORAGE_KEY, {
      ...(globalStorage.read(STORAGE_KEY) as object | null),
      cameraLabel: labelOf(this.cameraList, this.cameraLabel),
      microphoneLabel: labelOf(this.microphoneList, this.microphoneLabel),
    });
  }
}
