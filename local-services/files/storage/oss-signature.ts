import { createHmac, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { StorageFailure } from './failure';
import type { Grant } from './grant';
import { BUCKET } from './storage';

/** The parameters that say what is asked of an object, in the order in which they are signed. */
const SUB_RESOURCES = ['partNumber', 'uploadId', 'uploads'];

function signedText({ method, headers }: IncomingMessage, key: string, query: URLSearchParams): string {
  const own = Object.keys(headers)
    .filter((name) => name.startsWith('x-oss-'))
    .sort()
    .map((name) => `${name}:${String(headers[name]).trim()}`);
  const asked = SUB_RESOURCES.filter((name) => query.has(name))
    .map((name) => (query.get(name) ? `${name}=${query.get(name)}` : name))
    .join('&');
  const resource = `/${BUCKET}/storage/${key}${asked && `?${asked}`}`;
  const { 'content-md5': md5, 'content-type': type, 'x-oss-date': date } = headers;
  return [method, md5, type, date, ...own, resource].join('\n');
}

/** Version 1 of the interface's signature. The date is signed but not judged: the token expires by itself. */
export function checkSignature(request: IncomingMessage, query: URLSearchParams, grant: Grant): void {
  const signature = createHmac('sha1', grant.secret)
    .update(signedText(request, grant.key, query))
    .digest('base64');
  const wanted = Buffer.from(`OSS STS.${grant.key}:${signature}`);
  const given = Buffer.from(request.headers.authorization ?? '');
  if (given.length !== wanted.length || !timingSafeEqual(given, wanted))
    throw new StorageFailure(
      403,
      'SignatureDoesNotMatch',
      'The request is not signed with the key of this upload',
    );
}
