export { digestFile } from './digest-file';
export { isUploadCancelled } from './failures';
export { getImageSize } from './image-size';
export { mapFileType, toMaterialItem, type FileType, type MaterialItem } from './material';
export type { MaterialAnswer } from './resources-api';
export { UploadService, UploadStep, type UploadProgress, type UploadRequest } from './upload-service';
