import { open, type FileHandle } from 'node:fs/promises';
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';

/** What people brought is never run, whatever a browser takes it for. */
export const INERT = { 'X-Content-Type-Options': 'nosniff', 'Content-Security-Policy': 'sandbox' };

/** Null: the whole file, which is also the answer to several ranges or a header that makes no sense. */
function rangeOf(header: string | undefined, size: number): { start: number; end: number } | null {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!from) return to ? { start: Math.max(0, size - Number(to)), end: size - 1 } : null;
  if (to && Number(to) < Number(from)) return null;
  return { start: Number(from), end: Math.min(to ? Number(to) : size, size - 1) };
}

export function sendNotFound(response: ServerResponse): void {
  response.writeHead(404, { 'Content-Type': 'text/plain', 'Cache-Control': 'no-store' }).end('not found');
}

async function sendOpened(
  request: IncomingMessage,
  response: ServerResponse,
  handle: FileHandle,
  headers: OutgoingHttpHeaders,
): Promise<void> {
  const stat = await handle.stat();
  if (!stat.isFile()) return sendNotFound(response);
  const { size } = stat;
  const range = rangeOf(request.headers.range, size);
  if (range && range.start >= size)
    return void response.writeHead(416, { 'Content-Range': `bytes */${size}`, 'Content-Length': 0 }).end();
  response.writeHead(range ? 206 : 200, {
    ...INERT,
    ...headers,
    'Accept-Ranges': 'bytes',
    'Content-Length': range ? range.end - range.start + 1 : size,
    ...(range && { 'Content-Range': `bytes ${range.start}-${range.end}/${size}` }),
  });
  if (request.method === 'HEAD') return void response.end();
  // A player that seeks hangs up all the time.
  await pipeline(handle.createReadStream({ ...range }), response).catch(() => response.destroy());
}

/** Streams a file, or the range asked for: 200, 206, 416, and 404 when it isn't there. */
export async function sendFile(
  request: IncomingMessage,
  response: ServerResponse,
  file: string,
  headers: OutgoingHttpHeaders,
): Promise<void> {
  const handle = await open(file).catch(() => null);
  if (!handle) return sendNotFound(response);
  try {
    await sendOpened(request, response, handle, headers);
  } finally {
    await handle.close();
  }
}
