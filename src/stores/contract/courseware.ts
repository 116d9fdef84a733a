export type { FileType, MaterialItem } from '../../services/upload';
export type { CoursewareRecord } from '../../wire/resources';
export type { DownloadItem } from '../board/downloads';
export type { DynamicTaskItem } from '../board/room-courseware';
export type { BoardResourceItem } from '../board/tabs';
export type { ChosenFile, CoursewareUpload, FileRequest } from '../board/upload';
