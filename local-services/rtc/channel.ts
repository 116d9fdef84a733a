import type { Host } from '../host';
import { changes, introduction, peerState, type Push } from './announcements';
import { isUnreadable } from './cipher';
import { KINDS } from './kinds';
import type { Publications } from './media/subscription';
import type { Seat } from './seat';

/** The seats of one class, and what they are told about each other. */
export class Channel {
  /** In the order of joining. */
  readonly seats = new Map<number, Seat>();
  /** Never let in again; who comes back gets a new uid. */
  readonly removed = new Set<number>();

  constructor(
    readonly name: string,
    readonly host: Host,
    private readonly events: {
      empty(): void;
      /** This user has come or gone, or sends something else. */
      changed(uid: number): void;
      mayReceive(uid: number, publisher: number): boolean;
    },
  ) {}

  /** A page that comes anew starts without media: what it sent before ends. */
  enter(seat: Seat): void {
    const earlier = this.seats.get(seat.uid);
    this.seats.set(seat.uid, seat);
    if (!earlier) return;
    earlier.close();
    this.tellReceivers(earlier, changes(seat.uid, earlier.announced, null));
    this.connectSubscribers(seat);
  }

  /** The newcomer hears of everybody, everybody of him. */
  introduce(seat: Seat): void {
    const others = this.others(seat);
    for (const other of others) tell(seat, introduction(other.uid, other.announcedTo(seat)));
    seat.payer.payForFrame(0, others.length);
    this.tellOthers(seat, introduction(seat.uid, null));
    if (this.hasOtherCipher(seat)) seat.line?.push('ON_CRYPT_ERROR', {});
  }

  peersOf(seat: Seat) {
    return this.others(seat).map((other) => peerState(other.uid, other.announcedTo(seat)));
  }

  leave(seat: Seat, reason: 'LEAVE' | 'TIMEOUT'): void {
    if (this.seats.get(seat.uid) !== seat) return;
    this.seats.delete(seat.uid);
    seat.close();
    this.tellOthers(seat, [['ON_USER_OFFLINE', { uid: seat.uid, reason }]]);
    this.connectSubscribers(seat);
    if (!this.seats.size && !this.removed.size) this.events.empty();
  }

  /** Brings the others up to date with what this user publishes. `isNew` repeats what they may know. */
  announce(seat: Seat, isNew = false): void {
    if (this.seats.get(seat.uid) !== seat) return;
    const { high } = seat.publications;
    const sending = high?.isUp ? high.kinds : null;
    const before = seat.announced;
    seat.announced = sending;
    for (const kind of KINDS) {
      if (!sending?.[kind]) delete seat.since[kind];
      else if (!before?.[kind]) seat.since[kind] = this.host.now();
    }
    this.tellReceivers(seat, changes(seat.uid, before, sending, isNew));
    this.connectSubscribers(seat);
  }

  /** Lets everybody who receives this user take over what he publishes now. */
  connectSubscribers(publisher: Seat): void {
    const { uid } = publisher;
    for (const seat of this.seats.values())
      seat.subscriptions.get(uid)?.follow(this.publicationsFor(seat, uid));
    this.events.changed(uid);
  }

  review(): void {
    for (const seat of this.seats.values()) this.connectSubscribers(seat);
  }

  mayReceive(seat: Seat, uid: number): boolean {
    return this.events.mayReceive(seat.uid, uid);
  }

  /** What a seat may receive of the user `uid`. */
  publicationsFor(seat: Seat, uid: number): Publications {
    const publisher = this.seats.get(uid);
    return publisher?.understands(seat) && this.mayReceive(seat, uid) ? publisher.publications : {};
  }

  /** The settings of who has been here longest count. */
  private hasOtherCipher(seat: Seat): boolean {
    const first = this.others(seat).find(({ isRelayed }) => !isRelayed);
    return isUnreadable(seat.cipher) || (!!first && !first.understands(seat));
  }

  private others(seat: Seat): Seat[] {
    return [...this.seats.values()].filter(({ uid }) => uid !== seat.uid);
  }

  private tellOthers(seat: Seat, pushes: Push[]): void {
    this.tell(seat, this.others(seat), pushes);
  }

  private tellReceivers(seat: Seat, pushes: Push[]): void {
    const receivers = this.others(seat).filter((other) => other.understands(seat));
    this.tell(seat, receivers, pushes);
  }

  /** News of a seat is at its own expense. */
  private tell(of: Seat, listeners: Seat[], pushes: Push[]): void {
    of.payer.payForFrame(0, listeners.length * pushes.length);
    for (const listener of listeners) tell(listener, pushes);
  }
}

function tell(seat: Seat, pushes: Push[]): void {
  for (const [type, message] of pushes) seat.line?.push(type, message);
}
