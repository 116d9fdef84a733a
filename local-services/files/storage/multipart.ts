import { randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { text } from 'node:stream/consumers';
import { invalid, StorageFailure } from './failure';
import type { Grant } from './grant';
import { chunksOf, receive, type Received } from './receive';

/** The interface's own limit, and the size of a list that names so many. */
const MAX_PARTS = 10_000;
const MAX_LIST_BYTES = 2_000_000;

const LISTED_PART = /<PartNumber>(\d+)<\/PartNumber>\s*<ETag>([^<]*)<\/ETag>/g;

function partsOf({ multipart }: Grant, id: string | null): Map<number, Received> {
  if (multipart?.id !== id) throw new StorageFailure(404, 'NoSuchUpload', 'The upload has ended');
  return multipart.parts;
}

/** Gives the upload's id. A permission has one upload at a time. */
export async function beginParts(grant: Grant): Promise<string> {
  if (grant.multipart) await abortParts(grant, grant.multipart.id);
  grant.multipart = { id: randomUUID(), parts: new Map() };
  return grant.multipart.id;
}

export async function takePart(
  grant: Grant,
  query: URLSearchParams,
  request: IncomingMessage,
): Promise<Received> {
  const id = query.get('uploadId');
  const number = Number(query.get('partNumber'));
  if (!Number.isInteger(number) || number < 1 || number > MAX_PARTS) throw invalid('No such part number');
  const parts = partsOf(grant, id);
  const dropEarlierTry = async () => {
    const earlier = parts.get(number);
    parts.delete(number);
    if (earlier) await grant.discard(earlier);
  };
  await dropEarlierTry();
  const part = await grant.receive(request);
  // The upload may have been aborted while this part was on its way.
  if (grant.multipart?.id !== id) await grant.discard(part);
  partsOf(grant, id).set(number, part);
  return part;
}

export async function abortParts(grant: Grant, id: string | null): Promise<void> {
  const parts = [...partsOf(grant, id).values()];
  grant.multipart = undefined;
  await Promise.all(parts.map((part) => grant.discard(part)));
}

async function* contentOf(parts: Received[]): AsyncIterable<Buffer> {
  for (const { file } of parts) yield* createReadStream(file);
}

/** Makes one file of the parts that the request lists. */
export async function joinParts(
  grant: Grant,
  id: string | null,
  request: IncomingMessage,
): Promise<Received> {
  let room = MAX_LIST_BYTES;
  const list = await text(chunksOf(request, (bytes) => (room -= bytes) >= 0));
  const parts = partsOf(grant, id);
  let last = 0;
  const listed = [...list.matchAll(LISTED_PART)].map(([, number, etag]) => {
    const part = parts.get(Number(number));
    // Rising numbers also keep a part from being named a thousand times.
    if (!part || part.etag !== etag || Number(number) <= last)
      throw invalid(`Part ${number} is not as listed`);
    last = Number(number);
    return part;
  });
  if (!listed.length) throw invalid('The list names no part');
  grant.multipart = undefined;
  return receive(contentOf(listed), grant.newFile());
}
