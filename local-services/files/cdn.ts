import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http';
import path from 'node:path';
import type { Host } from '../host';
import { CORS } from '../http';
import { publicFile } from './cdn-public';
import { PUBLISHED_TYPES } from './conversion/file-kinds';
import { INERT, sendFile, sendNotFound } from './send-file';

/** The converter names every file itself, so nothing else can be one: no "..", nothing encoded. */
const CONVERTED = /^\/(?:dynamic|static)Convert\/((?:[\w-]+\/)*[\w-]+\.(\w+))$/;

const TYPES = new Map([
  ...Object.entries(PUBLISHED_TYPES),
  ['xml', 'application/xml; charset=utf-8'],
  ['json', 'application/json'],
  ['zip', 'application/zip'],
]);

/** A task's files never change. Its package is kept by whoever downloads it, not by the browser too. */
const keeping = (ending: string) => (ending === 'zip' ? 'no-store' : 'public, max-age=31536000, immutable');

async function answer(packages: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
  response.setHeaders(new Map(Object.entries({ ...CORS, ...INERT })));
  if (request.method === 'OPTIONS') return void response.writeHead(204).end();
  if (request.method !== 'GET' && request.method !== 'HEAD')
    return void response.writeHead(405, { Allow: 'GET, HEAD' }).end();
  const pathname = (request.url ?? '/').split('?')[0]!;
  const [, name, ending = ''] = CONVERTED.exec(pathname) ?? [];
  const type = TYPES.get(ending);
  if (name && type) {
    const headers = { 'Content-Type': type, 'Cache-Control': keeping(ending) };
    return sendFile(request, response, path.join(packages, name), headers);
  }
  const body = await publicFile(pathname);
  if (!body) return sendNotFound(response);
  response.writeHead(200, {
    'Content-Type': TYPES.get(path.extname(pathname).slice(1)),
    'Content-Length': body.length,
    'Cache-Control': 'public, max-age=86400',
  });
  response.end(body);
}

/** Converted files, and what all decks share. On a port of its own: it must not be the page's origin. */
export function createCdn(host: Host, packages: string): RequestListener {
  return (request, response) =>
    void answer(packages, request, response).catch((error: unknown) => {
      host.log('a request for a converted file broke off', error);
      response.destroy();
    });
}
