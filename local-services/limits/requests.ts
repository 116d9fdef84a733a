import type { IncomingMessage, RequestListener, Server } from 'node:http';
import type { Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';

/** For who shows no token. What a page asks without one is a tenth of it. */
export const STRANGER_BODY_BYTES = 16_000;

/** Of the bodies of one user that are on their way in; strangers count as one. */
const MAX_HELD_BYTES = 16_000_000;

/**
 * A request that doesn't move on is given up, and so is its answer. Uploads may rest longer, on a line that comes and
 * goes.
 */
export const REQUEST_SILENCE_MS = 10_000;
const UPLOAD_SILENCE_MS = 60_000;

/** Between two pieces of a body that nobody wants, ms. */
const DISCARD_PAUSE_MS = 10;

/** Browsers ask one thing at a time on a connection. */
const MAX_UNANSWERED = 4;

/**
 * Of one port and address, on which nobody has shown a token yet. A school's computers may share an address,
 * but a page shows its token within moments, so it is never the oldest of so many.
 */
const MAX_STRANGE_CONNECTIONS = 5000;

/** Of one user. A page has about ten, a host's server that asks for a whole school some more. */
const MAX_OWN_CONNECTIONS = 200;

const PARSE_ERROR = -1;

/** By user, '' for strangers. */
const heldBytes = new Map<string, number>();

function hold(user: string, bytes: number): number {
  const held = (heldBytes.get(user) ?? 0) + bytes;
  if (held) heldBytes.set(user, held);
  else heldBytes.delete(user);
  return held;
}

/** By user: his requests that wait for their turn. */
const waiting = new Map<string, (() => void)[]>();

function callNext(user: string): void {
  const next = waiting.get(user)!.shift();
  if (!next) return void waiting.delete(user);
  next();
  setImmediate(callNext, user);
}

/** Of one user a single request in each turn of the event loop: on a hundred connections he would have it for himself. */
async function ownTurn(user: string): Promise<void> {
  const others = waiting.get(user);
  if (others) return new Promise((resolve) => others.push(resolve));
  waiting.set(user, []);
  setImmediate(callNext, user);
}

/**
 * Null when it is too large. `limitFor` is asked when the body outgrows a stranger's, with what has come
 * by then.
 */
export async function readBody(
  request: IncomingMessage,
  limitFor: (beginning: Buffer) => number,
  user = '',
): Promise<Buffer | null> {
  request.socket.setTimeout(REQUEST_SILENCE_MS);
  let chunks: Buffer[] | null = [];
  let size = 0;
  let limit: number | undefined;
  try {
    for await (const chunk of request as AsyncIterable<Buffer>) {
      if (chunks) {
        chunks.push(chunk);
        size += chunk.length;
        const held = hold(user, chunk.length);
        if (size <= STRANGER_BODY_BYTES) continue;
        limit ??= limitFor(Buffer.concat(chunks, STRANGER_BODY_BYTES));
        if (size <= limit && held <= MAX_HELD_BYTES) continue;
        hold(user, -size);
        [chunks, size] = [null, 0];
      }
      // Read on to the end, so that the caller gets the answer and not a broken connection.
      await sleep(DISCARD_PAUSE_MS);
    }
    if (user) await ownTurn(user);
    return chunks && Buffer.concat(chunks);
  } finally {
    hold(user, -size);
  }
}

/**
 * For a request whose body its route reads itself. Node looks at the whole time that it takes, which for a film on a
 * slow line is long.
 */
export const readsUpload = ({ socket }: IncomingMessage): void => void socket.setTimeout(UPLOAD_SILENCE_MS);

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
    // The line rests while the answer is made, too. Once it is out, Node has its own time for the connection.
    response.on('timeout', () => (!request.complete || socket.writableLength) && socket.destroy());
    response.prependOnceListener('finish', () => {
      // Not before the others have had their turn: what was sent in one piece counts together.
      setImmediate(count, socket, -1);
      discardSlowly(request);
    });
    handler(request, response);
  };
}

/** Connections by whose they are. When somebody has too many, the oldest of his gives way. */
class Connections {
  private readonly open = new Map<string | undefined, Set<Duplex>>();

  constructor(private readonly most: number) {}

  /** Counts it until it closes, or until the function that comes back is called. */
  add(owner: string | undefined, socket: Duplex): () => void {
    const others = this.open.get(owner) ?? new Set();
    const [oldest] = others;
    if (oldest && others.size >= this.most) {
      others.delete(oldest);
      oldest.destroy();
    }
    this.open.set(owner, others.add(socket));
    const forget = () => {
      if (others.delete(socket) && !others.size) this.open.delete(owner);
    };
    socket.once('close', forget);
    return forget;
  }
}

/** Under TLS a request knows another object for the same connection. */
const nameOf = ({ remoteAddress, remotePort, localPort }: Socket): string =>
  `${remoteAddress} ${remotePort} ${localPort}`;

const strangers = new Map<string, () => void>();
const ofUsers = new Connections(MAX_OWN_CONNECTIONS);

/** This user has shown his token on the connection. It stays his, whoever uses it later. */
export function recognise(socket: Duplex, user: string): void {
  const name = nameOf(socket as Socket);
  const forget = strangers.get(name);
  if (!forget) return;
  strangers.delete(name);
  forget();
  ofUsers.add(user, socket);
}

/** Who has no token can't take the places of those who have one. */
export function limitConnections(server: Server): void {
  const ofStrangers = new Connections(MAX_STRANGE_CONNECTIONS);
  server.on('connection', (socket) => {
    const name = nameOf(socket);
    strangers.set(name, ofStrangers.add(socket.remoteAddress, socket));
    socket.once('close', () => strangers.delete(name));
  });
}
