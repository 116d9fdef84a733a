const UNITS = ['Bytes', 'KB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB'];

/** 1536 is "1.54 KB". The unit is chosen before rounding: a byte below a megabyte is "1000 KB". */
export function formatBytes(size: number, digits = 2): string {
  if (size === 0) return '0 Bytes';
  const unit = Math.floor(Math.log10(size) / 3);
  return `${Number((size / 1000 ** unit).toFixed(digits))} ${UNITS[unit]}`;
}
