/*
 * Answers the OSS requests that an upload consists of. Each call first has to find its grant by
 * key and token and pass the signature check; then method and query decide what is done. A whole
 * file and a completed multipart upload both end in `finish`, which stores the file and, if asked,
 * runs the callback. Errors are thrown to the caller, which answers them.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { ReplyCode } from '../../../src/wire/rest';
import { Refusal } from '../../http';
import { invalid } from './failure';
import type { Grant } from './grant';
import { abortParts, beginParts, joinParts, takePart } from './multipart';
import { checkSignature } from './oss-signature';
import type { Received } from './receive';
import { BUCKET, type Storage } from './storage';

/** As much of the OSS interface as an upload needs: put, upload in parts, abort, and the callback. */

export interface OssCall {
  key: string;
  query: URLSearchParams;
  request: IncomingMessage;
  response: ServerResponse;
}

type Body = Record<string, unknown>;

/** The values are ours, and hold no markup. */
export function sendXml(response: ServerResponse, status: number, root: string, fields: object): void {
  const content = Object.entries(fields).map(([name, value]) => `<${name}>${value}</${name}>`);
  response
    .writeHead(status, { 'Content-Type': 'application/xml' })
    .end(`<?xml version="1.0" encoding="UTF-8"?><${root}>${content.join('')}</${root}>`);
}

/** Null when none is wanted. The sender names the address, so it has to be the one of the permission. */
function callbackBodyOf({ headers }: IncomingMessage, { terms }: Grant): Body | null {
  const header = headers['x-oss-callback'];
  if (!header) return null;
  try {
    // The header is Base64 of a JSON object, whose `callbackBody` is itself a string of JSON,
    // hence the second parse.
    const { callbackUrl, callbackBody } = JSON.parse(
      Buffer.from(String(header), 'base64').toString(),
    ) as Body;
    // The client encodes the address once more before sending it: a `%2F` in it arrives as
    // `%252F`. Compared without `encodeURI`, such an address would not match.
    if (callbackUrl === encodeURI(terms.callback.url))
      return { ...(JSON.parse(String(callbackBody)) as Body) };
  } catch {
    // Answered below.
  }
  throw invalid('This is not the callback of this upload');
}

/** The service that is called lives in this process; its answer is passed on as it would have sent it. */
async function callBack({ terms }: Grant, body: Body): Promise<object> {
  try {
    return { code: ReplyCode.ok, msg: 'Success', data: await terms.callback.answer(body) };
  } catch (error) {
    // A `Refusal` is an answer of the called service, so the client gets it with status 200 and
    // finds the code in the body. Other errors go on to the route.
    if (!(error instanceof Refusal)) throw error;
    return { code: error.code, msg: error.message, data: {} };
  }
}

async function finish(storage: Storage, grant: Grant, call: OssCall, take: () => Promise<Received>) {
  const { request, response } = call;
  // Checked before the body is taken, so that a wrong callback doesn't use up the permission.
  const body = callbackBodyOf(request, grant);
  const { file, etag } = await take();
  // Has to come before the callback, which looks for the stored file under its key.
  await storage.store(grant, file);
  response.setHeader('ETag', etag);
  if (body) {
    // Awaited before the status is written, so that an error in the callback can still be answered
    // as one.
    const answer = JSON.stringify(await callBack(grant, body));
    response.writeHead(200, { 'Content-Type': 'application/json' }).end(answer);
  } else if (request.method === 'PUT') response.end();
  else sendXml(response, 200, 'CompleteMultipartUploadResult', { ...nameOf(grant), ETag: etag });
}

const nameOf = ({ key }: Grant) => ({ Bucket: BUCKET, Key: `storage/${key}` });

export async function answerOss(storage: Storage, call: OssCall): Promise<void> {
  const { key, query, request, response } = call;
  const grant = storage.grantFor(key, request.headers['x-oss-security-token']);
  checkSignature(request, query, grant);
  const id = query.get('uploadId');

  if (request.method === 'DELETE') {
    await abortParts(grant, id);
    response.writeHead(204).end();
  } else if (request.method === 'POST' && query.has('uploads')) {
    // `uploads` marks the start of an upload in parts. The POST without it, in the next branch,
    // completes one.
    const UploadId = await beginParts(grant);
    sendXml(response, 200, 'InitiateMultipartUploadResult', { ...nameOf(grant), UploadId });
  } else if (request.method === 'POST') {
    await finish(storage, grant, call, () => joinParts(grant, id, request));
  } else if (id !== null) {
    const { etag } = await takePart(grant, query, request);
    response.writeHead(200, { ETag: etag }).end();
  } else {
    // The routes pass on PUT, POST and DELETE only, so this is a PUT without an upload id: the
    // whole file at once.
    await finish(storage, grant, call, () => grant.receive(request));
  }
}
