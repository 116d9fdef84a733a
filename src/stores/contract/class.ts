import type { UploadService } from '../../services/upload';
import type { EduManager } from '../../session-core';
import type { MediaService } from '../../session-core/media/media-service';
import type { BoardStore } from './board';
import type { DialogEvents, PropsOf, ToastEvents } from './events';
import type { AppStoreParams, RoomInfoParams } from './launch';
import type { MediaStore, PretestStore } from './media';
import type { SceneStore } from './scene';

/** Who is where, in this page. */
export interface RoomInfo extends RoomInfoParams {
  rtmUid: string;
  rtmToken: string;
}

export interface DeviceInfo {
  cameraName: string;
  microphoneName: string;
}

/** What other stores use of the UI store: the one way to tell the user something. */
export interface UIStore {
  /** The room is being joined. */
  readonly loading: boolean;
  readonly isDesktopShell: boolean;
  fireToast<K extends keyof ToastEvents>(eventName: K, ...props: PropsOf<ToastEvents[K]>): void;
  fireDialog<K extends keyof DialogEvents>(eventName: K, ...props: PropsOf<DialogEvents[K]>): void;
  showAutoplayNotification(): void;
}

/** What other stores use of the room store. */
export interface RoomStore {
  readonly roomInfo: RoomInfo;
  readonly isAssistant: boolean;
  /** The class was joined, media included. */
  readonly roomJoined: boolean;
}

/** What the scene, media, pretest and board stores use of their owner. */
export interface AppStore {
  readonly eduManager: EduManager;
  readonly mediaService: MediaService;
  /** None until the class is joined. */
  readonly uploadService?: UploadService;
  readonly params: AppStoreParams;
  readonly roomInfo: RoomInfo;
  readonly userRole: number;
  readonly roomType: number;
  readonly userUuid: string;
  readonly isWeb: boolean;
  readonly isDesktopShell: boolean;
  /** False for an observer. */
  readonly isNotInvisible: boolean;
  readonly uiStore: UIStore;
  readonly roomStore: RoomStore;
  readonly pretestStore: PretestStore;
  readonly boardStore: BoardStore;
  readonly sceneStore: SceneStore;
  readonly mediaStore: MediaStore;
  readonly deviceInfo: DeviceInfo;
  updateDeviceInfo(info: DeviceInfo): void;
  updateCpuRate(rate: number): void;
  /** Forgets the services of the room that was joined. */
  reset(): void;
}
