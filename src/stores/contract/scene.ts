import type { ClassState } from '../../services/enums';
import type { EncoderConfig } from '../../session-core/media/options';
import type { LocalUserRenderer, RemoteUserRenderer } from '../../session-core/media/renderers';
import type { EduClassroomManager } from '../../session-core/room/classroom-manager';
import type { EduStream, EduUser } from '../../session-core/room/records';
import type { AsyncMutex } from '../async-mutex';
import type { RoomInfo } from './class';
import type { PlaceHolderProps, SceneVideoConfig, StreamInfo } from './tiles';

/** A window that the desktop setting can share. */
export interface ShareWindowItem {
  title: string;
  id: number | string;
  /** Base64 text. */
  image: string;
}

/** What the service knows of the class; the room store writes it, the scene store's views read it. */
interface SceneRecords {
  classState: ClassState;
  /** Whether students may chat. */
  canChatting: boolean;
  recordState: boolean;
  readonly isRecording: boolean;
  /** In ms. */
  startTime: number;
  /** Somebody shares a screen; for a teacher, the teacher does. */
  sharing: boolean;
  userList: EduUser[];
  /** Without screens. */
  readonly streamList: EduStream[];
  readonly screenShareStreamList: EduStream[];
  updateStreamList(streams: EduStream[]): void;
  /** True while the local user is in the media channel. */
  joiningRTC: boolean;
  _cameraEduStream?: EduStream;
  _screenEduStream?: EduStream;
  readonly cameraEduStream?: EduStream;
  readonly screenEduStream?: EduStream;
  _roomManager?: EduClassroomManager;
  readonly roomManager?: EduClassroomManager;
}

interface SceneIdentity {
  readonly userUuid: string;
  readonly localUser: RoomInfo;
  readonly roomInfo: RoomInfo;
  readonly roomUuid: string;
  readonly sceneType: number;
  readonly isHost: boolean;
}

/** What the room store does to camera, microphone and media channel. */
interface SceneDevices {
  readonly videoEncoderConfiguration: EncoderConfig;
  prepareRTC(): void;
  joinRTC(options: { uid: number; channel: string; token: string }): Promise<void>;
  /** Never rejects. */
  leaveRtc(): Promise<void>;
  openCamera(config: EncoderConfig): Promise<void>;
  closeCamera(): Promise<void>;
  openMicrophone(): Promise<void>;
  closeMicrophone(): Promise<void>;
  setOpeningCamera(opening: boolean, userUuid: string): void;
  /** A camera or microphone that is open already stays as it is. */
  readonly cameraRenderer?: LocalUserRenderer;
}

interface SceneTiles {
  readonly sceneVideoConfig: SceneVideoConfig;
  readonly teacherStream: StreamInfo;
  readonly studentStreams: StreamInfo[];
  readonly screenShareStream?: StreamInfo;
  readonly remoteUsersRenderer: RemoteUserRenderer[];
  readonly localVolume: number;
  /** The number is -1 for a user without a stream. */
  getFixAudioVolume(streamUuid: number): number;
  hideControl(userUuid: string): boolean;
  getLocalPlaceHolderProps(): PlaceHolderProps;
  getRemotePlaceHolderProps(userUuid: string, role: 'teacher' | 'student'): PlaceHolderProps;
}

/** What screens call; all of it may be held and called without the store. */
interface SceneActions {
  muteChat(): Promise<void>;
  unmuteChat(): Promise<void>;
  muteVideo(userUuid: string, isLocal: boolean): Promise<void>;
  unmuteVideo(userUuid: string, isLocal: boolean): Promise<void>;
  muteAudio(userUuid: string, isLocal: boolean): Promise<void>;
  unmuteAudio(userUuid: string, isLocal: boolean): Promise<void>;
  startOrStopSharing(): Promise<void>;
  startNativeScreenShareBy(windowId: number | string): Promise<void>;
  readonly customScreenShareItems: ShareWindowItem[];
  /** Both resolve after a failure, which becomes a toast. */
  revokeCoVideo(userUuid: string): Promise<void>;
  revokeAllCoVideo(): Promise<void>;
}

export interface SceneStore extends SceneRecords, SceneIdentity, SceneDevices, SceneTiles, SceneActions {
  /** Each device follows the room's changes one at a time. None waits for the other. */
  readonly mutex: { readonly camera: AsyncMutex; readonly microphone: AsyncMutex };
  reset(): void;
}
