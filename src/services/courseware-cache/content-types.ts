/** Browsers guess most types by the content, but never that of a vector picture. */
const TYPES = new Map(
  Object.entries({
    css: 'text/css',
    js: 'application/javascript',
    html: 'text/html',
    htm: 'text/html',
    json: 'application/json',
    xml: 'application/xml',
    png: 'image/png',
    jpg: 'image/jpeg',
    jpeg: 'image/jpeg',
    gif: 'image/gif',
    bmp: 'image/bmp',
    webp: 'image/webp',
    svg: 'image/svg+xml',
    mp3: 'audio/mpeg',
    m4a: 'audio/mp4',
    aac: 'audio/aac',
    ogg: 'audio/ogg',
    flac: 'audio/flac',
    wav: 'audio/wav',
    mp4: 'video/mp4',
    m4v: 'video/mp4',
    mov: 'video/quicktime',
    webm: 'video/webm',
    flv: 'video/x-flv',
    avi: 'video/x-msvideo',
  }),
);

export const getContentType = (fileName: string): string =>
  TYPES.get(fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase()) ?? 'text/plain';
