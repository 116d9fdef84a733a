import type { BehaviorSubject } from 'rxjs';
import type { EduStream, EduUser } from '../../session-core/room/records';
import type { BoardStore } from './board';
import type { RoomInfo, UIStore } from './class';
import type { DialogEvent, ToastEvent } from './events';
import type { AppPlugin, AppStoreParams } from './launch';
import type { MediaStore, PretestStore } from './media';
import type {
  AddDialog,
  ChatHistory,
  ChatMessageInfo,
  ChatRecord,
  CoVideoUser,
  DialogEntry,
  HandsUpState,
  HistoryPage,
  LiveClassStatus,
  NavigationState,
  RoleName,
  RosterUserInfo,
  ToastEntry,
  ToastType,
} from './records';
import type { SceneStore, ShareWindowItem } from './scene';
import type { SceneVideoConfig, StreamInfo } from './tiles';

/** What each context hook hands to the screens. Every operation may be held and called by itself. */

type UserAction = (userUuid: string) => Promise<void>;

export interface ChatContext {
  isHost: boolean;
  messageList: ChatMessageInfo[];
  /** The room is entered: what was said in it can be asked for. */
  hasHistory: boolean;
  /** Adds what the list lacks of a page; resolves with nothing after a failure, which shows a toast. */
  getHistoryChatMessage(page: HistoryPage): Promise<ChatHistory | undefined>;
  /** Resolves with the record to add to the list; a failure shows a toast and rejects. */
  sendMessage(text: string): Promise<ChatRecord>;
  addChatMessage(record: ChatRecord): void;
  unreadMessageCount: number;
  muteChat(): Promise<void>;
  unmuteChat(): Promise<void>;
  canChatting: boolean;
  chatCollapse: boolean;
  toggleChatMinimize(): void;
}

type DeviceActions = Pick<SceneStore, 'muteAudio' | 'unmuteAudio' | 'muteVideo' | 'unmuteVideo'>;

export interface StreamListContext extends DeviceActions {
  streamList: EduStream[];
  localStream?: EduStream;
  teacherStream: StreamInfo;
  studentStreams: StreamInfo[];
  onPodiumStudentStreams: StreamInfo[];
  grantUserPermission: UserAction;
  revokeUserPermission: UserAction;
}

type DeviceLists = Pick<
  PretestStore,
  | 'cameraList'
  | 'microphoneList'
  | 'speakerList'
  | 'cameraId'
  | 'microphoneId'
  | 'speakerId'
  | 'microphoneLevel'
>;

type DeviceTests = Pick<
  PretestStore,
  'changeTestCamera' | 'changeTestMicrophone' | 'changeTestMicrophoneVolume' | 'changeTestSpeakerVolume'
>;

export interface PretestContext extends DeviceLists, DeviceTests {
  startPretestCamera: PretestStore['openTestCamera'];
  stopPretestCamera: PretestStore['closeTestCamera'];
  startPretestMicrophone: PretestStore['openTestMicrophone'];
  stopPretestMicrophone: PretestStore['closeTestMicrophone'];
  pretestCameraRenderer: PretestStore['cameraRenderer'];
  isMirror: boolean;
  setMirror(mirror: boolean): void;
  cameraError: boolean;
  microphoneError: boolean;
  /** The error is that the browser's permission is missing. */
  cameraRefused: boolean;
  microphoneRefused: boolean;
  /** Opens both devices; the result closes them. For an effect of the page. */
  installPretest(): () => void;
}

export interface ScreenShareContext {
  nativeAppWindowItems: ShareWindowItem[];
  screenShareStream?: StreamInfo;
  screenEduStream?: EduStream;
  startOrStopSharing(): Promise<void>;
}

export interface RoomContext extends DeviceActions {
  sceneType: number;
  roomInfo: RoomInfo;
  isCourseStart: boolean;
  /** Call it once, when the room page mounts. A failure opens a dialog and rejects. */
  joinRoom(): Promise<void>;
  destroyRoom(): Promise<void>;
  kickOutBan(userUuid: string, roomUuid: string): Promise<void>;
  kickOutOnce(userUuid: string, roomUuid: string): Promise<void>;
  liveClassStatus: LiveClassStatus;
  /** Which line is away, if one is. */
  outage?: 'reconnecting' | 'board_reconnecting' | 'board_ended';
  startNativeScreenShareBy: SceneStore['startNativeScreenShareBy'];
  removeDialog(id: string): void;
  teacherAcceptHandsUp: UserAction;
  teacherRejectHandsUp: UserAction;
  handsUpStudentList: CoVideoUser[];
  processUserCount: number;
}

export interface RoomDiagnosisContext {
  navigationState: NavigationState;
}

export interface GlobalContext {
  loading: boolean;
  addDialog: AddDialog;
  removeDialog(id: string): void;
  dialogQueue: DialogEntry[];
  addToast(desc: string, type: ToastType): string;
  removeToast(id: string): string;
  toastQueue: ToastEntry[];
  fireToast: UIStore['fireToast'];
  fireDialog: UIStore['fireDialog'];
  /** End only your own subscription: others listen as well. */
  toast$: BehaviorSubject<ToastEvent>;
  toastEventObserver: BehaviorSubject<ToastEvent>;
  dialogEventObserver: BehaviorSubject<DialogEvent>;
  checked: boolean;
  updateChecked(checked: boolean): void;
  isFullScreen: boolean;
  params: AppStoreParams;
  mainPath: string;
  language: AppStoreParams['language'];
}

export interface BoardContext extends Pick<
  BoardStore,
  | 'room'
  | 'zoomValue'
  | 'currentPage'
  | 'totalPage'
  | 'courseWareList'
  | 'currentColor'
  | 'currentStrokeWidth'
  | 'hasPermission'
  | 'currentSelector'
  | 'lineSelector'
  | 'activeMap'
  | 'ready'
  | 'tools'
  | 'changeStroke'
  | 'changeHexColor'
  | 'setTool'
  | 'zoomBoard'
  | 'setZoomScale'
  | 'changeFooterMenu'
  | 'changeSceneItem'
  | 'startDownload'
  | 'deleteSingle'
  | 'updatePen'
  | 'boardPenIsActive'
  | 'setLaserPoint'
  | 'resourcesList'
  | 'activeSceneName'
  | 'isSlideShown'
  | 'removeMaterialList'
  | 'upload'
  | 'cancelUpload'
  | 'closeMaterial'
  | 'installTools'
  | 'personalResources'
  | 'publicResources'
  | 'revokeBoardPermission'
  | 'grantBoardPermission'
  | 'downloadList'
> {
  /** A ref callback: an element mounts the board there, nothing takes it away. */
  mountToDOM(element: HTMLElement | null): void;
  openCloudResource: BoardStore['putSceneByResourceUuid'];
  refreshCloudResources: BoardStore['refreshState'];
  doUpload: BoardStore['handleUpload'];
  startOrStopSharing(): Promise<void>;
}

export interface StreamContext {
  streamList: EduStream[];
}

export interface UserListContext {
  localUserUuid: string;
  myRole: RoleName;
  rosterUserList: RosterUserInfo[];
  teacherName: string;
  handleRosterClick(action: string, userUuid: string): Promise<void>;
  revokeCoVideo: UserAction;
  teacherAcceptHandsUp: UserAction;
  acceptedUserList: { userUuid: string }[];
  userList: EduUser[];
}

/** Both reject when the service refuses. */
export interface RecordingContext {
  isRecording: boolean;
  startRecording(): Promise<void>;
  stopRecording(): Promise<void>;
}

export interface HandsUpContext {
  teacherUuid: string;
  handsUpState: HandsUpState;
  teacherHandsUpState: HandsUpState;
  studentHandsUp(teacherUuid: string): Promise<void>;
  studentCancelHandsUp(): Promise<void>;
  handsUpStudentList: CoVideoUser[];
  coVideoUsers: unknown[];
  onlineUserCount: number;
  processUserCount: number;
  teacherAcceptHandsUp: UserAction;
  teacherRejectHandsUp: UserAction;
}

interface TileActions {
  onCameraClick: UserAction;
  onMicClick: UserAction;
  onWhiteboardClick: UserAction;
  onOffPodiumClick: UserAction;
  onSendStar: UserAction;
}

export interface SmallClassVideoControlContext extends TileActions {
  teacherStream: StreamInfo;
  studentStreams: StreamInfo[];
  firstStudent?: StreamInfo;
  sceneVideoConfig: SceneVideoConfig;
}

export interface VideoControlContext extends SmallClassVideoControlContext {
  isHost: boolean;
  onOffAllPodiumClick(): Promise<void>;
  canHoverHideOffAllPodium: boolean;
}

export interface MediaContext extends DeviceLists, Pick<PretestStore, 'cameraRenderer'> {
  isNative: boolean;
  cpuUsage: number;
  networkQuality: MediaStore['networkQuality'];
  networkLatency: MediaStore['delay'];
  packetLostRate: number;
  enableMediaEncryption: MediaStore['enableMediaEncryption'];
  removeDialog(id: string): void;
  /** Fills the lists that are still empty. The browser may ask for permission to name the devices. */
  listDevices(): void;
  /** "camera", "microphone" or "speaker". */
  changeDevice(kind: string, deviceId: string): Promise<void>;
  /** "speaker" or "microphone". */
  changeAudioVolume(kind: string, volume: number): Promise<void>;
}

export interface PrivateChatContext {
  onStartPrivateChat: UserAction;
  onStopPrivateChat: UserAction;
  hasPrivateConversation: boolean;
  inPrivateConversation: boolean;
}

export interface AppPluginsContext {
  appPlugins: AppPlugin[];
  activeAppPlugins: Set<AppPlugin>;
  contextInfo: {
    roomName?: string;
    roomType?: number;
    roomUuid?: string;
    userName?: string;
    userRole?: number;
    userUuid?: string;
    language: string;
  };
  onLaunchAppPlugin(appIdentifier: string): void;
  onShutdownAppPlugin(appIdentifier: string): void;
  appPluginProperties(plugin: Pick<AppPlugin, 'appIdentifier'>): Record<string, unknown> | undefined;
}
