import type { IncomingMessage, ServerResponse } from 'node:http';
import { ReplyCode } from '../src/wire/rest';
import { isDiskFull } from './data-folder';
import type { Host } from './host';
import type { Payer } from './limits/costs';
import { isTangled } from './limits/nesting';
import { readBody, readsUpload, recognise, STRANGER_BODY_BYTES } from './limits/requests';
import { isOwnPage } from './own-pages';

/** A refusal that the caller is told with its code. Anything else that is thrown is a fault of ours. */
export class Refusal extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message);
  }
}

export interface Call {
  method: string;
  /** Values of the route's ":name" segments, decoded. */
  params: Record<string, string>;
  query: URLSearchParams;
  headers: IncomingMessage['headers'];
  /** The JSON body; an empty record when there is none. */
  body: Record<string, unknown>;
  raw: Buffer;
}

/** What a route answers: `data` of the envelope, or a reply of its own with `reply`. */
export type Route = (call: Call) => unknown;

/** Reads the request and writes the answer itself: for bodies that don't fit in memory. */
export type StreamRoute = (
  call: Pick<Call, 'params' | 'query'>,
  request: IncomingMessage,
  response: ServerResponse,
) => Promise<void>;

/** Sent as it stands, without the envelope. */
export class Bare {
  constructor(
    readonly body: string | Buffer | object,
    readonly type = 'application/json',
    readonly status = 200,
  ) {}
}

/** `data` of the envelope that is JSON already. */
export class JsonText {
  constructor(readonly text: string) {}
}

interface Buffered {
  reads: 'json' | 'bytes';
  route: Route;
}

type Entry = { method: string; segments: string[] } & (Buffered | { reads: 'stream'; route: StreamRoute });

type Found = Entry & Pick<Call, 'params'>;

const MAX_BODY_BYTES = 2_000_000;

/** For pages of any origin, those with an embedder policy too. */
export const CORS = {
  'Access-Control-Allow-Origin': '*',
  'Cross-Origin-Resource-Policy': 'cross-origin',
  'Access-Control-Allow-Methods': 'GET, HEAD, POST, PUT, DELETE',
  'Access-Control-Allow-Headers':
    'content-type, x-orvana-token, x-orvana-uid, token, region, authorization, sign, timestamp, range, x-packet-service-type, x-packet-uri, ' +
    'content-md5, x-oss-date, x-oss-user-agent, x-oss-security-token, x-oss-callback',
  'Access-Control-Expose-Headers': 'Content-Length, Content-Range, Accept-Ranges, ETag',
};

/** The raw path is split first and decoded after, so an id may hold "/" and stay one segment. */
function splitPath(pathname: string): string[] | null {
  try {
    const segments = pathname.split('/').slice(1).map(decodeURIComponent);
    return segments.some((s) => s === '.' || s === '..') ? null : segments;
  } catch {
    return null;
  }
}

const isFromHere = ({ socket }: IncomingMessage): boolean =>
  /^(::1|(::ffff:)?127\.\d+\.\d+\.\d+)$/.test(socket.remoteAddress ?? '');

function parseBody(raw: Buffer | null): Record<string, unknown> {
  if (!raw) throw new Refusal(ReplyCode.malformed, 'The request is too large');
  if (!raw.length) return {};
  try {
    const body: unknown = isTangled(raw) ? null : JSON.parse(raw.toString());
    if (typeof body === 'object' && body !== null && !Array.isArray(body))
      return body as Record<string, unknown>;
  } catch {
    // Answered below.
  }
  throw new Refusal(ReplyCode.malformed, 'The body must be a JSON record');
}

export class Router {
  private readonly entries: Entry[] = [];

  constructor(private readonly host: Host) {}

  /**
   * `path` like "/:region/edu/apps/:app/v2/rooms/:room". A route that reads bytes takes any body, in
   * `raw` unless it is too large; for the others a body that is no JSON record is refused.
   */
  on(method: string, path: string, route: Route, reads: Buffered['reads'] = 'json'): this {
    this.entries.push({ method, segments: path.split('/').slice(1), reads, route });
    return this;
  }

  stream(method: string, path: string, route: StreamRoute): this {
    this.entries.push({ method, segments: path.split('/').slice(1), reads: 'stream', route });
    return this;
  }

  /** Each as "GET /edu/…/:room". */
  get routes(): string[] {
    return this.entries.map(({ method, segments }) => `${method} /${segments.join('/')}`);
  }

  /** False when no route has this path: then it may be a file of the page. */
  async handle(request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    const [, pathname = '/', query = ''] = /^([^?]*)\??(.*)$/s.exec(request.url ?? '/') ?? [];
    const path = splitPath(pathname);
    // Pages of other origins may use everything but the tests' control.
    if (path?.[0] !== 'test') response.setHeaders(new Map(Object.entries(CORS)));
    if (request.method === 'OPTIONS') {
      response.writeHead(204).end();
      return true;
    }
    if (path?.[0] === 'test' && !(isFromHere(request) && isOwnPage(this.host.settings, request.headers))) {
      this.refuse(response, ReplyCode.notAllowed, 'Only from this machine');
      return true;
    }
    const found = path && this.find(request.method ?? 'GET', path);
    if (!found) return false;
    response.setHeader('Cache-Control', 'no-store');
    const call = { params: found.params, query: new URLSearchParams(query) };
    if (found.reads === 'stream') {
      readsUpload(request);
      await this.stageable(`${request.method} ${pathname}`, response, () =>
        found.route(call, request, response),
      );
    } else await this.answer(request, response, found, call.query);
    return true;
  }

  /** What the route of another path answers to a call. */
  handOver(pathname: string, call: Call): unknown {
    const found = this.find(call.method, splitPath(pathname) ?? []);
    if (!found || found.reads === 'stream') throw new Refusal(ReplyCode.notFound, 'No such path');
    return found.route({ ...call, params: found.params });
  }

  /** For a path that belongs to the services but has no route. */
  refuse(response: ServerResponse, code: number, msg: string): void {
    this.send(response, { code, msg, ts: this.host.now(), data: {} });
  }

  private find(method: string, path: string[]): Found | null {
    for (const entry of this.entries) {
      if (entry.method !== method || entry.segments.length !== path.length) continue;
      if (!entry.segments.every((s, i) => s.startsWith(':') || s === path[i])) continue;
      const named = entry.segments.flatMap((s, i) => (s.startsWith(':') ? [[s.slice(1), path[i]!]] : []));
      return { ...entry, params: Object.fromEntries(named) as Record<string, string> };
    }
    return null;
  }

  private async answer(
    request: IncomingMessage,
    response: ServerResponse,
    { route, reads, params }: Found & Buffered,
    query: URLSearchParams,
  ): Promise<void> {
    const { method = 'GET', url = '/', headers } = request;
    try {
      const payer = this.payerOf(request);
      const raw = await readBody(request, () => this.maxBodyOf(payer), payer?.user);
      if (payer?.debt) throw new Refusal(ReplyCode.tooManyRequests, 'Too many requests');
      payer?.payForRequest(raw?.length ?? MAX_BODY_BYTES);
      const body = reads === 'json' ? this.host.costs.serve(payer, () => parseBody(raw)) : {};
      const call: Call = { method, params, query, headers, body, raw: raw ?? Buffer.alloc(0) };
      if (!url.startsWith('/test/')) this.host.control.note('rest', { method, url, body });
      await this.stageable(`${method} ${url}`, response, async () => {
        const result = await this.host.costs.serve(payer, () => route(call));
        const length = this.reply(response, result);
        payer?.pay(length);
      });
    } catch (error) {
      if (request.destroyed && !request.complete) return;
      if (error instanceof Refusal) return this.refuse(response, error.code, error.message);
      this.host.log(`${method} ${url.split('?')[0]} failed`, error);
      if (isDiskFull(error)) this.refuse(response, ReplyCode.diskFull, "The server's disk is full.");
      else this.refuse(response, ReplyCode.failed, 'The service failed');
    }
  }

  /** Null for a stranger. */
  private payerOf({ headers, socket }: IncomingMessage): Payer | null {
    const opened = this.host.tokens.open('rtm', headers['x-orvana-token']);
    if ('error' in opened) return null;
    recognise(socket, opened.claims.user);
    return this.host.costs.payerNamed(opened.claims.user);
  }

  /** Tests stage large answers, and read the reports and logs that pages send without a token. */
  private maxBodyOf(payer: Payer | null): number {
    return payer || this.host.settings.test ? MAX_BODY_BYTES : STRANGER_BODY_BYTES;
  }

  /** Runs the real answer unless a test wants something else for this request. */
  private stageable(request: string, response: ServerResponse, real: () => Promise<void>): Promise<void> {
    return new Promise((resolve, reject) => {
      this.host.control.answer(
        request,
        () => void real().then(resolve, reject),
        ({ body, status }) => {
          this.send(response, (body ?? {}) as object, undefined, status);
          resolve();
        },
      );
    });
  }

  private reply(response: ServerResponse, result: unknown): number {
    if (result instanceof Bare) return this.send(response, result.body, result.type, result.status);
    const envelope = { code: ReplyCode.ok, msg: 'Success', ts: this.host.now() };
    if (!(result instanceof JsonText)) return this.send(response, { ...envelope, data: result ?? {} });
    return this.send(response, `${JSON.stringify(envelope).slice(0, -1)},"data":${result.text}}`);
  }

  /** Gives the length. An envelope goes with 200: the client reads the code in it and nothing else. */
  private send(
    response: ServerResponse,
    body: string | Buffer | object,
    type = 'application/json',
    status = 200,
  ): number {
    const content = typeof body === 'string' || Buffer.isBuffer(body) ? body : JSON.stringify(body);
    const length = Buffer.byteLength(content);
    if (response.destroyed) return length;
    response.writeHead(status, { 'Content-Type': type, 'Content-Length': length });
    response.end(content);
    return length;
  }
}
