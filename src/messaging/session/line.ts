import {
  BehaviorSubject,
  EMPTY,
  filter,
  firstValueFrom,
  map,
  merge,
  NEVER,
  type Observable,
  Subject,
  switchMap,
  throwError,
  timeout,
  TimeoutError,
} from 'rxjs';
import type { RtmPacket, RtmPacketName, RtmPackets } from '../../wire/rtm';
import type { Slots } from '../connection/connection';
import type { LoginSocket } from '../connection/login-socket';
import { RtmFailureError, RtmTimeoutError } from '../foundation/errors';

/** How long a request waits for its answer. */
export const REQUEST_MS = 10_000;

/** Why a request that was still waiting has failed. */
export class SessionEnded extends Error {
  override message = 'The session has ended';
}

/** The packets that are paired with their answer by a number. */
export type Numbered = {
  [N in RtmPacketName]: RtmPackets[N] extends { seq: bigint } ? N : never;
}[RtmPacketName];

/** What a refused and an unanswered request are called in the table of the calling operation. */
interface FailureCodes {
  rejected: number;
  timeout: number;
  /** Refusals that have a code of their own, by the service's code. */
  byServerCode?: Record<number, number>;
}

/** The sockets of one login as one line: a packet goes out on all of them, and the first answer counts. */
export class Line {
  readonly slots: Slots = [0, 1].map(() => new BehaviorSubject<LoginSocket | null>(null));
  /** Fails when the session ends, and whoever listens with it. */
  readonly ended$ = new Subject<never>();
  private seq = 0n;

  constructor(onPacket: (packet: RtmPacket, socket: LoginSocket) => void) {
    for (const slot of this.slots)
      slot
        .pipe(switchMap((socket) => socket?.packets$.pipe(map((packet) => ({ socket, packet }))) ?? EMPTY))
        .subscribe(({ socket, packet }) => onPacket(packet, socket));
  }

  getLoginSockets(): LoginSocket[] {
    return this.slots.flatMap((slot) => slot.value ?? []);
  }

  /** The first value of something awaited. Fails when the session ends before it comes. */
  wait<T>(awaited$: Observable<T>): Promise<T> {
    return firstValueFrom(merge(awaited$, this.ended$));
  }

  /** Sends a packet on every logged-in socket and gives all answers; never ends by itself. */
  exchange$<Q extends RtmPacketName, A extends RtmPacketName>(
    name: Q,
    fields: Partial<RtmPackets[Q]>,
    answer: A,
  ): Observable<RtmPackets[A]> {
    const sockets = this.getLoginSockets();
    if (!sockets.length) return throwError(() => new Error('no logged-in sockets'));
    return merge(...sockets.map((socket) => socket.exchange$(name, fields, answer)), NEVER);
  }

  /** The first answer to a numbered request, from whichever socket it comes. */
  async request<Q extends Numbered, A extends Numbered>(
    name: Q,
    fields: Partial<RtmPackets[Q]>,
    answer: A,
    codes: FailureCodes,
  ): Promise<RtmPackets[A]> {
    const seq = this.incGetSeq();
    const answers$ = this.exchange$(name, { ...fields, seq }, answer);
    const reply = await this.wait(
      answers$.pipe(
        filter((reply) => reply.seq === seq),
        timeout({ first: REQUEST_MS }),
      ),
    ).catch((error: unknown) => {
      if (error instanceof TimeoutError)
        throw new RtmTimeoutError(['The request %s timed out', name], codes.timeout);
      const details = { code: codes.rejected, originalError: error };
      throw new RtmFailureError(['The request %s failed', name], details);
    });
    if ('code' in reply && reply.code !== 0)
      throw new RtmFailureError(['The request %s was refused, code %d', name, reply.code], {
        code: codes.byServerCode?.[reply.code] ?? codes.rejected,
        serverCode: reply.code,
      });
    return reply;
  }

  /** Sends a numbered packet on every logged-in socket and gives its number. */
  send<N extends Numbered>(name: N, fields: Partial<RtmPackets[N]>): bigint {
    const seq = this.incGetSeq();
    for (const socket of this.getLoginSockets()) socket.sendPacket(name, { ...fields, seq });
    return seq;
  }

  incGetSeq(): bigint {
    return ++this.seq;
  }

  end(): void {
    this.ended$.error(new SessionEnded());
  }
}
