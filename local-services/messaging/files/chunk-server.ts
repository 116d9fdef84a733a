/*
 * Runs an HTTP server of its own through which clients upload and download files chunk by chunk. A
 * request is read into a `ChunkRequest`, then `answer` checks its ticket and passes the chunk to
 * or from the `files` of messaging. The ticket is looked for twice: in the raw bytes, to decide
 * how much body to take and whether to parse it, and in the parsed parameter, to learn the user.
 * Whatever can't be read becomes null and ends as a 400.
 */
import { createHash } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { chunkBytes, ChunkPath } from '../../../src/wire/rtm';
import type { Host } from '../../host';
import { CORS } from '../../http';
import { readBody } from '../../limits/requests';
import { listen, type Listener } from '../../listen';
import type { Messaging } from '../messaging';
import { UNIT } from './file-store';

interface ChunkRequest {
  parameter: Record<string, unknown>;
  payload: Uint8Array;
}

type Answer = [status: number, body?: string | Buffer];

/** A chunk, and the form around it. */
const MAX_BODY_BYTES = chunkBytes(UNIT) + 16_000;

const MAX_TICKET_BYTES = 2100;
/**
 * Used for a form whose ticket doesn't open. Unlike null it gets past the 400, on to the ticket
 * check in `answer`.
 */
const NO_TICKET: ChunkRequest = { parameter: {}, payload: new Uint8Array() };

type Direction = keyof typeof ChunkPath;

/** Takes and gives the chunks of file messages. Unlike on the main port, the HTTP status is the answer. */
export class ChunkServer {
  private listener?: Listener;

  constructor(
    private readonly host: Host,
    private readonly messaging: Messaging,
  ) {}

  /** For this machine only: others would need a certificate for every name below the edge domain. */
  async open(): Promise<void> {
    const { settings } = this.host;
    try {
      this.listener = await listen({ tls: null }, settings.chunkPort, (request, response) =>
        this.handle(request, response),
      );
      settings.chunkPort = this.listener.port;
    } catch (error) {
      // The failure is logged and not thrown, so the caller goes on without chunks. `close` then
      // finds no listener and does nothing.
      this.host.log(
        `no file messages: port ${settings.chunkPort} can't be used (${(error as Error).message})`,
      );
    }
  }

  async close(): Promise<void> {
    await this.listener?.close();
  }

  private handle(request: IncomingMessage, response: ServerResponse): void {
    const send = ([status, body]: Answer) => void response.writeHead(status, CORS).end(body);
    const direction = (['upload', 'download'] as const).find((name) => ChunkPath[name] === request.url);
    if (request.method === 'OPTIONS') return send([204]);
    if (request.method !== 'POST' || !direction) return send([404, 'No such path']);
    const fail = (error: unknown) => {
      this.host.log(`a chunk ${direction} failed`, error);
      send([500, 'The service failed']);
    };
    // `readRequest` catches its own errors and gives null, so only `answer` needs the `fail`
    // branch.
    void readRequest(this.host, request).then((chunk) =>
      this.host.control.answer(
        `chunk ${direction} ${request.headers.host}`,
        () => void this.answer(direction, chunk).then(send, fail),
        ({ status = 500 }) => send([status]),
      ),
    );
  }

  private async answer(direction: Direction, chunk: ChunkRequest | null): Promise<Answer> {
    if (!chunk) return [400, 'Not a form with a parameter, or too large'];
    const { ticket, instance, hash: base64, index, unit, sha1 } = chunk.parameter;
    const user = this.messaging.holderOf(ticket, instance);
    if (user === null) return [401, 'The ticket is not good'];
    // A negative index or a fraction passes here. The store has no chunk of such a number and
    // gives null or false, which becomes a 404 or a 409.
    if (typeof base64 !== 'string' || typeof index !== 'number' || unit !== UNIT)
      return [400, 'No such chunk'];
    const hash = Buffer.from(base64, 'base64').toString('hex');
    const { files } = this.messaging;
    if (direction === 'download') {
      const bytes = await files.read(hash, index);
      return bytes ? [200, bytes] : [404, 'No such file'];
    }
    if (sha1 !== sha1Of(chunk.payload)) return [400, 'The chunk is damaged'];
    return (await files.write(user, hash, index, chunk.payload))
      ? [201]
      : [409, 'No upload waits for this chunk'];
  }
}

/**
 * The padding goes because the digest is compared as text without it: the 20 bytes of a SHA-1 make
 * 28 characters, the last of them `=`, so 27 remain.
 */
const sha1Of = (bytes: Uint8Array) => createHash('sha1').update(bytes).digest('base64').replace(/=+$/, '');

/** Taking a form apart is slow work, and none to be done for a stranger. */
function showsTicket({ tokens }: Host, form: Buffer): boolean {
  // Cut at its quotes, `"ticket":"abc"` gives an empty text, `ticket`, `:` and `abc`, so the
  // fourth piece is the ticket. One that is longer than the window is cut short and doesn't open.
  const at = form.indexOf('"ticket":"');
  const [, , , ticket] = form.toString('latin1', at, at + MAX_TICKET_BYTES).split('"');
  return at >= 0 && 'claims' in tokens.open('ticket', ticket);
}

/** All chunks on their way in count together, and not with what strangers hold elsewhere. */
const HOLDER = 'chunks of files';

/** Null for whatever can't be read. */
async function readRequest(host: Host, request: IncomingMessage): Promise<ChunkRequest | null> {
  try {
    const limitFor = (beginning: Buffer) => (showsTicket(host, beginning) ? MAX_BODY_BYTES : 0);
    const body = (await readBody(request, limitFor, HOLDER)) as Buffer<ArrayBuffer> | null;
    if (!body?.includes('name="parameter"')) return null;
    if (!showsTicket(host, body)) return NO_TICKET;
    const form = await new Response(body, {
      headers: { 'Content-Type': request.headers['content-type'] ?? '' },
    }).formData();
    const parameter: unknown = JSON.parse(form.get('parameter') as string);
    // Without a payload the chunk is empty. A download never looks at it, and for an upload the
    // store takes no empty chunk.
    const payload = form.get('payload');
    if (typeof parameter !== 'object' || parameter === null) return null;
    return {
      parameter: parameter as Record<string, unknown>,
      payload: new Uint8Array(payload instanceof Blob ? await payload.arrayBuffer() : new ArrayBuffer(0)),
    };
  } catch {
    return null;
  }
}
