import { createReadStream, statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import path from 'node:path';
import { pipeline } from 'node:stream';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.ts': 'text/plain; charset=utf-8',
  '.md': 'text/plain; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.woff2': 'font/woff2',
  '.map': 'application/json',
  // The script for host pages, and the courseware worker, which has no ending.
  '.bundle': 'text/javascript',
  '': 'text/javascript',
};

/** Pictures, sound and fonts are packed already. */
const PACKABLE = /^text\/|json|svg/;

interface Found {
  file: string;
  size: number;
  changedAt: number;
}

/** Each file is packed once, and again when a new build has replaced it. */
const packedFiles = new Map<string, { changedAt: number; bytes: Promise<Buffer> }>();

function packed({ file, changedAt }: Found): Promise<Buffer> {
  const known = packedFiles.get(file);
  if (known?.changedAt === changedAt) return known.bytes;
  const bytes = readFile(file).then((plain) => promisify(gzip)(plain));
  packedFiles.set(file, { changedAt, bytes });
  bytes.catch(() => packedFiles.delete(file));
  return bytes;
}

const takesGzip = ({ headers }: IncomingMessage): boolean =>
  /\bgzip\b(?!\s*;\s*q=0(\.0*)?\s*(,|$))/.test(String(headers['accept-encoding']));

function fileOf(folder: string, url: string): Found | null {
  try {
    const pathname = decodeURIComponent(new URL(url, 'http://page').pathname);
    const file = path.join(folder, pathname === '/' ? 'index.html' : pathname);
    if (!file.startsWith(folder + path.sep)) return null;
    const stat = statSync(file);
    return stat.isFile() ? { file, size: stat.size, changedAt: stat.mtimeMs } : null;
  } catch {
    return null;
  }
}

/** The files of the built page; where none fits and a page is wanted, the index page. */
export function servePage(folder: string, request: IncomingMessage, response: ServerResponse): void {
  const wantsPage = String(request.headers.accept).includes('text/html');
  const found = fileOf(folder, request.url ?? '/') ?? (wantsPage ? fileOf(folder, '/') : null);
  if (!found || (request.method !== 'GET' && request.method !== 'HEAD')) {
    response
      .writeHead(found ? 405 : 404, { 'Content-Type': 'text/plain' })
      .end(found ? 'GET only' : 'not found');
    return;
  }
  // Files with a hash in their name never change; the rest is asked for anew.
  const fixed = found.file.includes(`${path.sep}assets${path.sep}`);
  const type = TYPES[path.extname(found.file)] ?? 'application/octet-stream';
  const headers = {
    'Content-Type': type,
    Vary: 'Accept-Encoding',
    'Cache-Control': fixed ? 'public, max-age=31536000, immutable' : 'no-cache',
    'Access-Control-Allow-Origin': '*',
    'Cross-Origin-Resource-Policy': 'cross-origin',
    'Service-Worker-Allowed': '/',
  };
  if (PACKABLE.test(type) && takesGzip(request)) {
    packed(found).then(
      (bytes) =>
        response
          .writeHead(200, { ...headers, 'Content-Encoding': 'gzip', 'Content-Length': bytes.length })
          .end(bytes),
      () => response.destroy(),
    );
    return;
  }
  response.writeHead(200, { ...headers, 'Content-Length': found.size });
  if (request.method === 'HEAD') response.end();
  // Closes the file, too, when the reader hangs up.
  else pipeline(createReadStream(found.file), response, () => {});
}
