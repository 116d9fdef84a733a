import type { ComponentType } from 'react';
import type { Room } from '../../whiteboard/types';
import type {
  BoardResourceItem,
  DownloadItem,
  DynamicTaskItem,
  MaterialItem,
  CoursewareUpload,
  FileRequest,
} from './courseware';

/** An entry of the toolbar as the screens bring it; the store only reads `value`. */
export interface BoardTool {
  value: string;
  /** Key of its text. */
  label: string;
  icon?: string;
  component?: ComponentType<{
    isActive?: boolean;
    hover?: boolean;
    onClick?: (value: string) => void;
  }>;
  hover?: boolean;
}

/** What the check-in says of the room's board. */
export interface BoardAccess {
  boardId: string;
  boardToken: string;
  boardRegion: string;
}

interface BoardSession {
  /** Rejects when the board can't be joined. */
  init(access: BoardAccess): Promise<void>;
  leave(): Promise<void>;
  /** None before the join. */
  readonly room?: Room;
  readonly ready: boolean;
  mount(element: HTMLElement): void;
  unmount(): void;
}

interface BoardPermissions {
  /** Uuids of the students who may write. */
  readonly grantUsers: string[];
  /** The local user may write. */
  readonly hasPermission: boolean;
  checkUserPermission(userUuid: string): boolean;
  /** These two tell nobody ... */
  grantUserPermission(userUuid: string): Promise<void>;
  revokeUserPermission(userUuid: string): Promise<void>;
  /** ... and these two show a toast, also for a failure. */
  grantBoardPermission(userUuid: string): Promise<void>;
  revokeBoardPermission(userUuid: string): Promise<void>;
}

interface BoardTools {
  readonly tools: BoardTool[];
  readonly activeMap: Record<string, boolean>;
  readonly currentSelector: string;
  readonly lineSelector: string;
  readonly boardPenIsActive: boolean;
  /** "#rrggbb". */
  readonly currentColor: string;
  readonly currentStrokeWidth: number;
  installTools(tools: BoardTool[]): void;
  setTool(tool: string): void;
  setLaserPoint(): void;
  updatePen(pen: string): void;
  changeStroke(width: number): void;
  changeHexColor(color: string): void;
}

interface BoardView {
  readonly isFullScreen: boolean;
  /** In per cent. */
  readonly zoomValue: number;
  /** From 1; 0 before the join. */
  readonly currentPage: number;
  readonly totalPage: number;
  /** "fullscreen" or "fullscreenExit". */
  zoomBoard(mode: string): void;
  /** "out" zooms out, anything else in. */
  setZoomScale(direction: string): void;
  changeFooterMenu(item: string): void;
}

interface BoardCourseware {
  readonly courseWareList: DynamicTaskItem[];
  readonly resourcesList: BoardResourceItem[];
  readonly activeSceneName: string;
  readonly isSlideShown: boolean;
  readonly personalResources: MaterialItem[];
  readonly publicResources: MaterialItem[];
  readonly downloadList: DownloadItem[];
  readonly upload: CoursewareUpload;
  changeSceneItem(resourceUuid: string): void;
  closeMaterial(resourceUuid: string): void;
  putSceneByResourceUuid(resourceUuid: string): Promise<void>;
  handleUpload(request: FileRequest): Promise<void>;
  cancelUpload(): Promise<void>;
  removeMaterialList(resourceUuids: string[]): Promise<void>;
  refreshState(): Promise<void>;
  startDownload(taskUuid: string): Promise<void>;
  deleteSingle(taskUuid: string): Promise<void>;
}

/** Operations may be held and called without the store. */
export interface BoardStore extends BoardSession, BoardPermissions, BoardTools, BoardView, BoardCourseware {}
