import type { IncomingMessage, RequestListener, Server } from 'node:http';
import type { Socket } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';

/** For who shows no token. What a page asks without one is a tenth of it. */
export const STRANGER_BODY_BYTES = 16_000;

/** Of all larger bodies together that are on their way in. */
const MAX_HELD_BYTES = 32_000_000;

/** Between two pieces of a body that nobody wants, ms. */
const DISCARD_PAUSE_MS = 10;

/** Browsers ask one thing at a time on a connection. */
const MAX_UNANSWERED = 4;

/** Of one port. A school's computers may share an address. */
const MAX_CONNECTIONS_OF_ADDRESS = 5000;

const PARSE_ERROR = -1;

let heldBytes = 0;

/**
 * Null when it is too large. `limitFor` is asked when the body outgrows a stranger's, with what has come
 * by then.
 */
export async function readBody(
  request: IncomingMessage,
  limitFor: (beginning: Buffer) => number,
): Promise<Buffer | null> {
  let chunks: Buffer[] | null = [];
  let size = 0;
  let limit: number | undefined;
  try {
    for await (const chunk of request as AsyncIterable<Buffer>) {
      if (chunks) {
        chunks.push(chunk);
        size += chunk.length;
        heldBytes += chunk.length;
        if (size <= STRANGER_BODY_BYTES) continue;
        limit ??= limitFor(Buffer.concat(chunks, STRANGER_BODY_BYTES));
        if (size <= limit && heldBytes <= MAX_HELD_BYTES) continue;
        heldBytes -= size;
        [chunks, size] = [null, 0];
      }
      // Read on to the end, so that the caller gets the answer and not a broken connection.
      await sleep(DISCARD_PAUSE_MS);
    }
    return chunks && Buffer.concat(chunks);
  } finally {
    heldBytes -= size;
  }
}

/** Node would drop the rest of an answered request as fast as it comes, and do little else meanwhile. */
function discardSlowly(request: IncomingMessage): void {
  if (request.complete || request.destroyed || request.readableDidRead) return;
  request.read();
  request.on('data', () => {
    request.pause();
    setTimeout(() => request.resume(), DISCARD_PAUSE_MS).unref();
  });
}

/** Node would still make a request, and then an error, of each of the thousands that came in the same piece. */
function hangUp(socket: Socket): void {
  const { parser } = socket as { parser?: { onIncoming(): number } };
  if (parser) parser.onIncoming = () => PARSE_ERROR;
  socket.destroy();
}

/** Keeps one connection from taking the process for itself. */
export function inTurn(handler: RequestListener): RequestListener {
  const unanswered = new WeakMap<Socket, number>();
  const count = (socket: Socket, change: number) =>
    unanswered.set(socket, (unanswered.get(socket) ?? 0) + change).get(socket)!;
  return (request, response) => {
    const { socket } = request;
    if (count(socket, 1) > MAX_UNANSWERED) return hangUp(socket);
    response.prependOnceListener('finish', () => {
      // Not before the others have had their turn: what was sent in one piece counts together.
      setImmediate(count, socket, -1);
      discardSlowly(request);
    });
    handler(request, response);
  };
}

export function limitConnections(server: Server): void {
  const open = new Map<string | undefined, number>();
  server.on('connection', (socket) => {
    const address = socket.remoteAddress;
    const before = open.get(address) ?? 0;
    if (before >= MAX_CONNECTIONS_OF_ADDRESS) return void socket.destroy();
    open.set(address, before + 1);
    socket.once('close', () => {
      const left = open.get(address)! - 1;
      if (left) open.set(address, left);
      else open.delete(address);
    });
  });
}
