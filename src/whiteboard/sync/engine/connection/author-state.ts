import type { VennorSession } from '../playout/vennor-session';
import type { WebSocketConnection, Written } from './web-socket-connection';

interface Request {
  q: number;
  on: boolean;
  device: string;
  settled: Promise<void>;
  resolve(): void;
  reject(error: Error): void;
}

function newRequest(q: number, on: boolean, device: string): Request {
  const request = { q, on, device } as Request;
  request.settled = new Promise((resolve, reject) => Object.assign(request, { resolve, reject }));
  return request;
}

/** Asks the service to let this client write, or not to, and knows its member number. */
export class VennorAuthorState {
  selfUserId: number | undefined;
  private current: { session: VennorSession; connection: WebSocketConnection } | null = null;
  /** Only the answer to the newest request counts. */
  private request: Request | null = null;
  private count = 0;

  constructor(private readonly onSelfUserIdUpdate: (id: number | undefined) => void) {}

  /** Resolves when the service has answered and the answer's frame is applied, after a reconnection if need be. */
  setWritable(on: boolean, device = ''): Promise<void> {
    // What is written after giving writing back would stay on this board alone.
    if (!on) {
      this.current?.session.removeAllocatedUser();
      this.setSelfUserId(undefined);
    }
    const replaced = this.request;
    const request = newRequest(++this.count, on, device);
    if (replaced) request.settled.then(replaced.resolve, replaced.reject);
    this.request = request;
    this.ask();
    return request.settled;
  }

  /** A request without an answer is sent again: after the waiting actions, which need their member. */
  setConnectedVennorSession(session: VennorSession | null, connection?: WebSocketConnection): void {
    this.current = session && connection ? { session, connection } : null;
    if (this.request?.on === false) session?.removeAllocatedUser();
    this.ask();
  }

  receivedAnswer({ q, member, f }: Written): void {
    const { request, current } = this;
    if (!request || !current || request.q !== q) return;
    current.session.after(f, () => {
      if (this.request !== request) return;
      this.request = null;
      if (member !== null) current.session.setAllocatedUser(member);
      this.setSelfUserId(member ?? undefined);
      request.resolve();
    });
  }

  /** The connection has ended for good. */
  fail(error: Error): void {
    this.current = null;
    this.selfUserId = undefined;
    this.request?.reject(error);
    this.request = null;
  }

  private ask(): void {
    const { request, current } = this;
    if (!request || !current) return;
    try {
      current.connection.askForWriting(request.q, request.on, request.device);
    } catch {
      // The line is lost; the next connection asks again.
    }
  }

  private setSelfUserId(id: number | undefined): void {
    if (id === this.selfUserId) return;
    this.selfUserId = id;
    this.onSelfUserIdUpdate(id);
  }
}
