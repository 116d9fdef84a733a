import type { Host } from '../host';
import { changes, introduction, peerState, type Push } from './announcements';
import { KINDS } from './kinds';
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
    private readonly onEmpty: () => void,
  ) {}

  /** A page that comes anew starts without media: what it sent before ends. */
  enter(seat: Seat): void {
    const earlier = this.seats.get(seat.uid);
    this.seats.set(seat.uid, seat);
    if (!earlier) return;
    earlier.close();
    this.tellOthers(seat, changes(seat.uid, earlier.announced, null));
  }

  /** The newcomer hears of everybody, everybody of him. */
  introduce(seat: Seat): void {
    for (const other of this.others(seat)) tell(seat, introduction(other.uid, other.announced));
    this.tellOthers(seat, introduction(seat.uid, null));
  }

  peersOf(seat: Seat) {
    return this.others(seat).map((other) => peerState(other.uid, other.announced));
  }

  leave(seat: Seat, reason: 'LEAVE' | 'TIMEOUT'): void {
    if (this.seats.get(seat.uid) !== seat) return;
    this.seats.delete(seat.uid);
    seat.close();
    this.tellOthers(seat, [['ON_USER_OFFLINE', { uid: seat.uid, reason }]]);
    this.connectSubscribers(seat);
    if (!this.seats.size && !this.removed.size) this.onEmpty();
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
    this.tellOthers(seat, changes(seat.uid, before, sending, isNew));
    this.connectSubscribers(seat);
  }

  /** Lets everybody who receives this user take over what he publishes now. */
  connectSubscribers(publisher: Seat): void {
    const publications = this.seats.get(publisher.uid)?.publications ?? {};
    for (const seat of this.seats.values()) seat.subscriptions.get(publisher.uid)?.follow(publications);
  }

  private others(seat: Seat): Seat[] {
    return [...this.seats.values()].filter(({ uid }) => uid !== seat.uid);
  }

  private tellOthers(seat: Seat, pushes: Push[]): void {
    for (const other of this.others(seat)) tell(other, pushes);
  }
}

function tell(seat: Seat, pushes: Push[]): void {
  for (const [type, message] of pushes) seat.line?.push(type, message);
}
