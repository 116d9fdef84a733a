import type { Payer } from '../../limits/costs';
import type { Channel } from '../channel';
import { NO_CIPHER } from '../cipher';
import { Seat } from '../seat';

/** Somebody of another channel, as the members of this one meet him. No page sits here. */
export class RelayedSeat extends Seat {
  override readonly isRelayed = true;

  constructor(
    readonly channel: Channel,
    uid: number,
    payer: Payer,
    private readonly onClose: () => void,
  ) {
    super(uid, null, 'vp8', NO_CIPHER, payer);
  }

  /** Sends what the source sends now. It keeps its cipher: who hasn't the key sees nothing here either. */
  mirror(source: Seat | undefined): void {
    if (source && !this.announced) {
      this.codec = source.codec;
      this.cipher = source.cipher;
    }
    this.publications = { ...source?.publications };
    this.channel.announce(this);
  }

  /** The publications are borrowed and go on. */
  override close(): void {
    this.publications = {};
    super.close();
    this.onClose();
  }
}
