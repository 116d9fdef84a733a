import type { RelayFailure } from '../../../src/wire/rtc-workers';
import type { Channels, Presence } from '../channels';
import type { Admission } from '../entrance';
import type { Seat } from '../seat';
import { timeLeft } from '../token-life';
import { RelayedSeat } from './relayed-seat';

/** Whose media is taken, and by which right. */
export interface RelaySource {
  admission: Admission;
  uid: number;
}

/** One user's media on its way into other channels. Nothing is recoded: receivers take his packets. */
export class Relay {
  private readonly seats = new Set<RelayedSeat>();
  private readonly stopWatching: () => void;

  constructor(
    private readonly channels: Channels,
    private readonly source: RelaySource,
    private readonly onFailure: (failure: RelayFailure) => void,
  ) {
    this.stopWatching = channels.watch({
      changed: (presence) => this.follow(presence),
      // The next class of that name gives the source's uid to somebody else.
      ended: (channel) => {
        if (channel === source.admission.channel) this.fail('SRC_CHANNEL_LOST');
      },
    });
  }

  holds(seat: Seat): boolean {
    return this.seats.has(seat as RelayedSeat);
  }

  /** Who stays among the destinations notices nothing. */
  sendTo(destinations: Admission[]): void {
    for (const seat of this.seats) if (!destinations.some((wanted) => isAt(seat, wanted))) this.leave(seat);
    for (const destination of destinations) {
      const seat = [...this.seats].find((own) => isAt(own, destination)) ?? this.enter(destination);
      this.endWith(seat, this.source.admission, 'SRC_TOKEN_EXPIRED');
      this.endWith(seat, destination, 'DEST_TOKEN_EXPIRED');
    }
    this.mirror();
  }

  stop(): void {
    this.stopWatching();
    for (const seat of this.seats) this.leave(seat);
  }

  private enter({ channel: name, uid }: Admission): RelayedSeat {
    const channel = this.channels.open(name);
    const seat: RelayedSeat = new RelayedSeat(
      channel,
      uid,
      this.channels.payerOf(this.source.admission),
      () => {
        // Thrown out, replaced by the uid's owner, or the class there is over.
        if (this.seats.delete(seat)) this.fail('DEST_CHANNEL_LOST');
      },
    );
    this.seats.add(seat);
    channel.enter(seat);
    channel.introduce(seat);
    return seat;
  }

  private leave(seat: RelayedSeat): void {
    this.seats.delete(seat);
    seat.channel.leave(seat, 'LEAVE');
  }

  private endWith(seat: RelayedSeat, { expires }: Admission, failure: RelayFailure): void {
    seat.later(failure, timeLeft(seat.channel.host, expires), () => this.fail(failure));
  }

  private follow({ channel, uid }: Presence): void {
    const { admission } = this.source;
    if (channel !== admission.channel) return;
    if (this.channels.isOut(admission)) this.fail('SRC_CHANNEL_LOST');
    else if (uid === this.source.uid) this.mirror();
  }

  private mirror(): void {
    const source = this.channels.find(this.source.admission.channel)?.seats.get(this.source.uid);
    // What is relayed is not relayed again: two relays could feed each other.
    if (source?.isRelayed) return;
    for (const seat of this.seats) seat.mirror(source);
  }

  private fail(failure: RelayFailure): void {
    this.stop();
    this.onFailure(failure);
  }
}

const isAt = (seat: RelayedSeat, { channel, uid }: Presence): boolean =>
  seat.channel.name === channel && seat.uid === uid;
