import { formatBytes } from '../../base/format-bytes';
import type { ConvertedFile, CoursewareRecord, TaskProgress } from '../../wire/resources';

export type FileType = 'ppt' | 'word' | 'excel' | 'video' | 'audio' | 'image' | 'pdf';

/** A resource as the cloud disk shows it. */
export interface MaterialItem {
  id: string;
  name: string;
  ext: string;
  type: FileType;
  /** As "1.5 MB". */
  size: string;
  url: string;
  updateTime: number;
  /** Empty unless it is a converted document. */
  taskUuid: string;
  taskProgress?: TaskProgress;
  convertedPercentage?: number;
  scenes?: ConvertedFile[];
}

const FILE_TYPES: [RegExp, FileType][] = [
  [/ppt/i, 'ppt'],
  [/doc/i, 'word'],
  [/xls/i, 'excel'],
  [/mp4/i, 'video'],
  [/mp3/i, 'audio'],
  [/gif|png|jpe?g|bmp/i, 'image'],
  [/pdf/i, 'pdf'],
];

/** What is unknown counts as a sheet: the one type that the board doesn't open. */
export const mapFileType = (ext: string): FileType =>
  FILE_TYPES.find(([pattern]) => pattern.test(ext))?.[1] ?? 'excel';

export function toMaterialItem(record: CoursewareRecord): MaterialItem {
  const { ext, url, updateTime, taskUuid, taskProgress, scenes } = record;
  return {
    id: record.resourceUuid,
    name: record.resourceName,
    ext,
    type: mapFileType(ext),
    size: formatBytes(record.size),
    url,
    updateTime,
    ...(taskUuid
      ? { taskUuid, taskProgress, convertedPercentage: taskProgress?.convertedPercentage, scenes }
      : { taskUuid: '', convertedPercentage: 100 }),
  };
}
