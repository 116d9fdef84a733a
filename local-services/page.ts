import { createReadStream, statSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import path from 'node:path';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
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

function fileOf(folder: string, url: string): { file: string; size: number } | null {
  try {
    const pathname = decodeURIComponent(new URL(url, 'http://page').pathname);
    const file = path.join(folder, pathname === '/' ? 'index.html' : pathname);
    if (!file.startsWith(folder + path.sep)) return null;
    const stat = statSync(file);
    return stat.isFile() ? { file, size: stat.size } : null;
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
  response.writeHead(200, {
    'Content-Type': TYPES[path.extname(found.file)] ?? 'application/octet-stream',
    'Content-Length': found.size,
    'Cache-Control': fixed ? 'public, max-age=31536000, immutable' : 'no-cache',
    'Access-Control-Allow-Origin': '*',
    'Service-Worker-Allowed': '/',
  });
  if (request.method === 'HEAD') response.end();
  else
    createReadStream(found.file)
      .on('error', () => response.destroy())
      .pipe(response);
}
