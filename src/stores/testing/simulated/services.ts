/*
 * Runs the classroom's services inside the caller's process and reaches them without a network.
 * `answer` dresses a fetch-style call up as a Node request and response and gives it to the
 * router, while `accept` hands a socket object straight to the classroom. All parts share one
 * host, with its tokens and costs. `close` comes last and shuts the classroom down.
 */
import { PassThrough, Readable } from 'node:stream';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { WebSocket } from 'ws';
import { createClassroom } from '../../../../local-services/classroom';
import { Control } from '../../../../local-services/control';
import type { Host } from '../../../../local-services/host';
import { Router } from '../../../../local-services/http';
import { Costs } from '../../../../local-services/limits/costs';
import { Strangers } from '../../../../local-services/limits/sockets';
import { reportRoutes } from '../../../../local-services/rest/reports';
import { readSettings } from '../../../../local-services/settings';
import { Tokens } from '../../../../local-services/tokens';
import type { Reply, Services } from './line';

const nothing = (): void => {};

function createHost(): Host {
  return {
    settings: { ...readSettings(), appId: 'app' },
    tokens: new Tokens(Buffer.from('secret')),
    // Looks `Date.now` up at each call, so a clock faked later still counts.
    now: () => Date.now(),
    shiftClock: nothing,
    rsa: { publicKey: '', privateKey: '' },
    log: (line, error) => console.error(line, error),
    control: new Control(false),
    costs: new Costs(),
  };
}

/** The real services of a classroom without ports and files; media and boards have tests of their own. */
export class ClassroomServices implements Services {
  /**
   * Stands first because the fields below use it while they are initialised.
   */
  readonly host = createHost();
  private readonly classroom = createClassroom(
    this.host,
    { remove: nothing, attend: nothing, review: nothing, release: nothing, end: nothing },
    { idOf: (room) => room, remove: nothing, forget: nothing },
  );
  private readonly router = new Router(this.host);
  private readonly strangers = new Strangers(this.host.costs);

  constructor() {
    this.classroom.routes!(this.router);
    reportRoutes(this.host)(this.router);
  }

  room(uuid: string) {
    return this.classroom.classrooms.find(uuid)!;
  }

  answer(url: URL, { method = 'GET', headers, body }: RequestInit): Promise<Reply> {
    const request = Object.assign(Readable.from(body ? [Buffer.from(body as string)] : []), {
      method,
      headers,
      url: url.pathname + url.search,
      complete: true,
      socket: { setTimeout: nothing },
    });
    return new Promise((resolve, reject) => {
      const response = {
        status: 200,
        setHeaders: nothing,
        setHeader: nothing,
        // `end` reads the status from this same object, so it must be changed in place; headers
        // are dropped, as the reply carries only status and body.
        writeHead: (status: number) => Object.assign(response, { status }),
        end: (content: unknown = '') => resolve({ status: response.status, body: String(content) }),
      };
      // A handler answers through `end`; if the router finds no path the promise resolves with
      // 404, and a failure in it rejects.
      this.router
        .handle(request as unknown as IncomingMessage, response as unknown as ServerResponse)
        .then((found) => found || resolve({ status: 404, body: 'no such path' }), reject);
    });
  }

  accept(path: string, socket: object): void {
    // The empty stream takes the place of the connection beneath a real socket.
    this.strangers.add(socket as WebSocket, new PassThrough());
    this.classroom.socket!(path, socket as WebSocket, new URLSearchParams());
  }

  async close(): Promise<void> {
    await this.classroom.close!();
  }
}
