import type { CourseWareCacheState } from '../../services/enums';
import type { SceneDefinition } from '../../whiteboard/contract/records';

export interface ConvertedFile {
  name?: string;
  ppt?: { width: number; height: number; src: string };
  [field: string]: unknown;
}

export interface TaskProgress {
  totalPageSize: number;
  convertedPageSize: number;
  /** 100 when done. */
  convertedPercentage: number;
  convertedFileList: ConvertedFile[];
}

/** One file of the cloud disk, as launch options and services list it. */
export interface CoursewareRecord {
  resourceUuid: string;
  resourceName: string;
  /** File extension without its dot. */
  ext: string;
  /** In bytes. */
  size: number;
  url: string;
  updateTime: number;
  /** Of a converted document. */
  taskUuid?: string;
  taskToken?: string;
  taskProgress?: TaskProgress;
  scenes?: SceneDefinition[];
  convert?: boolean;
}

export type MaterialType = 'ppt' | 'word' | 'excel' | 'video' | 'audio' | 'image' | 'pdf';

/** The same file as the cloud disk shows it. */
export interface MaterialItem {
  id: string;
  name: string;
  ext: string;
  type: MaterialType;
  /** Readable, with its unit. */
  size: string;
  url: string;
  updateTime: number;
  /** Empty for a file that isn't converted. */
  taskUuid: string;
  taskProgress?: TaskProgress;
  convertedPercentage: number;
  scenes?: SceneDefinition[];
}

export interface DownloadItem extends MaterialItem {
  /** 0 to 100. */
  progress: number;
  status: CourseWareCacheState;
  /** A download of it has started. */
  download?: boolean;
}

/** One tab above the board. */
export interface BoardResourceItem {
  file: { name: string; type: 'board' | 'ppt' };
  resourceUuid: string;
  resourceName: string;
  taskUuid: string;
  currentPage: number;
  totalPage: number;
  scenePath: string;
  show: boolean;
}

/** The courseware shown last, for everybody to fetch. */
export interface DynamicTaskItem {
  resourceName: string;
  taskUuid: string;
  resourceUuid: string;
}

export interface UploadProgress {
  phase: 'finish';
  progress: number;
  /** On reports of the conversion. */
  isTransFile?: boolean;
  /** On reports of an upload's last phase. */
  isLastProgress?: boolean;
}

export interface UploadRequest {
  file: File;
  /** In bytes. */
  fileSize: number;
  ext: string;
  resourceName: string;
  resourceUuid: string;
  converting: boolean;
  /** The whiteboard's kind of conversion. */
  kind: string;
  onProgress: (progress: UploadProgress) => void;
}
