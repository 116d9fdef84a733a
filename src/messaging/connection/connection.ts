import {
  type BehaviorSubject,
  ignoreElements,
  interval,
  map,
  merge,
  type Observable,
  retry,
  switchMap,
  take,
  tap,
  throwError,
  timeout,
  timer,
} from 'rxjs';
import { DropCode, LoginCode } from '../../wire/rtm';
import { getApEdgeInfo$ } from './access-point';
import type { RtmContext } from '../foundation/context';
import { LoginError } from '../foundation/error-codes';
import { RtmFailureError } from '../foundation/errors';
import { type LoginSocket, openSocket$ } from './login-socket';

/** A socket that isn't logged in by then gives way to a new one. */
const SOCKET_LOGIN_MS = 5000;
/** The service counts a socket as lost after three missing pings; so does the client with its answers. */
const PING_MS = 5000;
const SILENCE_MS = 3 * PING_MS;
/** A slot that fails again and again is asked less and less often: its neighbour does the work. */
const SLOT_RETRY_MS = 2000;
const MAX_SLOT_RETRY_MS = 30_000;

/** One for each slot: its logged-in socket, or null while it has none. */
export type Slots = readonly BehaviorSubject<LoginSocket | null>[];

/** The service has thrown this login out for good. */
export class Dropped extends RtmFailureError {
  constructor(readonly dropCode: number) {
    super(['The service has ended the session, code %d', dropCode], LoginError.LOGIN_ERR_REJECTED);
  }
}

const dropOf = (socket: LoginSocket): Observable<never> =>
  socket.fromReceived('UserDrop').pipe(
    map(({ code }) => {
      throw new Dropped(code);
    }),
  );

/**
 * In a hidden tab timers come to fire once a minute, but packets are still heard at once. So the service
 * pings a client that has fallen silent, and the answer keeps the socket alive.
 */
const keepAlive = (socket: LoginSocket): Observable<never> =>
  merge(
    interval(PING_MS).pipe(tap(() => socket.sendPacket('Ping', { ms: BigInt(Date.now()) }))),
    socket.fromReceived('Ping').pipe(tap(({ ms }) => socket.sendPacket('Pong', { ms }))),
    socket.packets$.pipe(timeout({ each: SILENCE_MS })),
  ).pipe(ignoreElements());

/**
 * Both sockets of one login. Each slot logs in again on its own as long as the other one carries
 * the traffic; when none does, the connection has failed and its owner builds a new one.
 */
export class RtmConnection {
  /** Taken for every further login of a socket; a renewed token brings a new one. */
  ticket = '';
  isAreaCN = false;
  /** Slots that are logged in or still at their first attempt. */
  private readonly hopeful = new Set<number>();

  constructor(
    private readonly context: RtmContext,
    private readonly instanceId: bigint,
    private readonly slots: Slots,
    /** Built in place of a lost connection. */
    private readonly rebuilt: boolean,
  ) {}

  /** Gives each socket that has logged in; fails when no socket is left. */
  sockets$(): Observable<LoginSocket> {
    return getApEdgeInfo$(this.context, this.instanceId).pipe(
      switchMap(({ ticket, edges, isAreaCN }) => {
        this.ticket = ticket;
        this.isAreaCN = isAreaCN;
        const used = edges.slice(0, this.slots.length);
        used.forEach((_edge, env) => this.hopeful.add(env));
        return merge(...used.map((edge, env) => this.keepSlot(edge, env)));
      }),
    );
  }

  private keepSlot(edge: string, env: number): Observable<LoginSocket> {
    const slot = this.slots[env]!;
    return openSocket$(edge, env).pipe(
      switchMap((socket) => merge(this.requestSocketLogin(socket), dropOf(socket), keepAlive(socket))),
      timeout({ first: SOCKET_LOGIN_MS }),
      tap({
        next: (socket) => {
          this.hopeful.add(env);
          slot.next(socket);
        },
        error: () => slot.next(null),
        unsubscribe: () => slot.next(null),
      }),
      retry({ delay: (error, count) => this.pauseAfter(error, env, count), resetOnSuccess: true }),
    );
  }

  private pauseAfter(error: unknown, env: number, count: number): Observable<unknown> {
    this.hopeful.delete(env);
    if (error instanceof Dropped || !this.hopeful.size) return throwError(() => error);
    return timer(Math.min(SLOT_RETRY_MS * 2 ** (count - 1), MAX_SLOT_RETRY_MS));
  }

  private requestSocketLogin(socket: LoginSocket): Observable<LoginSocket> {
    const { appId, uid } = this.context;
    const login = { appId, account: uid, ticket: this.ticket, instance: this.instanceId, env: socket.env };
    return socket.exchange$('UserLogin', { ...login, relogin: this.rebuilt }, 'UserLoginRet').pipe(
      take(1),
      map(({ code }) => {
        if (code === LoginCode.ok) return socket;
        // Somebody logged in elsewhere while this client was cut off and couldn't hear of it.
        if (code === LoginCode.instanceDropped) throw new Dropped(DropCode.remoteLogin);
        throw new RtmFailureError('The service refused the ticket', {
          code: LoginError.LOGIN_ERR_NOT_AUTHORIZED,
          serverCode: code,
        });
      }),
    );
  }
}
