import {
  defaultIfEmpty,
  filter,
  map,
  merge,
  type Observable,
  Subject,
  type Subscription,
  switchMap,
  take,
} from 'rxjs';
import type { Slots } from '../connection/connection';
import type { LoginSocket } from '../connection/login-socket';

/**
 * Keeps one channel entered: now on both sockets, and again on every socket that logs in later,
 * until the channel is left.
 */
export class ChannelEntry {
  private readonly codes = new Subject<number>();
  private pipelines?: Subscription;

  /** The code of the next answer from either socket, or nothing when the channel is left before. */
  readonly answer$: Observable<number | undefined> = this.codes.pipe(take(1), defaultIfEmpty(undefined));

  constructor(
    private readonly channelId: string,
    private readonly nextSeq: () => bigint,
  ) {}

  /** Sends at once, so listen to `answer$` first. */
  enter(slots: Slots): void {
    const first = this.nextSeq();
    const pipelines = slots.map((slot) =>
      slot.pipe(
        filter((socket) => socket !== null),
        switchMap((socket, index) => this.enterOn(socket, index ? this.nextSeq() : first)),
      ),
    );
    this.pipelines = merge(...pipelines).subscribe((code) => this.codes.next(code));
  }

  stop(): void {
    this.pipelines?.unsubscribe();
    this.codes.complete();
  }

  private enterOn(socket: LoginSocket, seq: bigint): Observable<number> {
    return socket.exchange$('GroupEnter', { account: this.channelId, seq }, 'GroupReply').pipe(
      filter((reply) => reply.seq === seq),
      take(1),
      map((reply) => reply.code),
    );
  }
}
