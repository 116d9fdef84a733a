import { formatBytes } from '../../base/format-bytes';

/** As `formatBytes`, but no decimals means the usual two. */
export const formatFileSize = (size: number, decimals?: number): string => formatBytes(size, decimals || 2);
