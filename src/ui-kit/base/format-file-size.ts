import { formatBytes } from '../../base/format-bytes';

/** As `formatBytes`, but no decimals means the usual two. */
export const formatFileSize = (size: number | string, decimals?: number): string =>
  formatBytes(Number(size), decimals || 2);
