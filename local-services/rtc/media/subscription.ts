import type { Settings } from '../../settings';
import { KINDS, type Kind, type Kinds, type Level } from '../kinds';
import { MediaConnection, type ConnectionEvents } from './connection';
import { narrowOffer } from './offer';
import type { Publication } from './publication';
import { Sink } from './sink';

export type Publications = Partial<Record<Level, Publication>>;

/** What one page receives from one publisher. */
export class Subscription {
  level: Level = 'high';
  private readonly sinks: Partial<Record<Kind, Sink>> = {};
  private readonly connection: MediaConnection;
  private publications: Publications = {};
  private isUp = false;

  constructor(
    settings: Settings,
    public wanted: Kinds,
    events: Pick<ConnectionEvents, 'lost'>,
  ) {
    this.connection = new MediaConnection(settings, {
      up: () => {
        this.isUp = true;
        this.follow(this.publications);
      },
      lost: (wasUp) => {
        this.close();
        events.lost(wasUp);
      },
    });
  }

  /**
   * Both kinds get their section and stream, whatever is wanted or sent now: later changes come
   * without a new offer.
   */
  negotiate(offer: string, codec: string, publisher: number): Promise<string> {
    return this.connection.answer(narrowOffer(offer, codec), (transceiver) => {
      transceiver.sender.streamIds = [`s${publisher}`];
      transceiver.setDirection('sendonly');
      this.sinks[transceiver.kind as Kind] = new Sink(transceiver);
    });
  }

  /** Takes over what the publisher sends now; again after each change of his, or of what is wanted. */
  follow(publications: Publications): void {
    this.publications = publications;
    if (!this.isUp) return;
    for (const kind of KINDS) this.sinks[kind]?.follow(this.wanted[kind] ? this.source(kind) : null);
  }

  /** Part of the packets that the receiver lately missed. */
  get loss(): number {
    return Math.max(0, ...Object.values(this.sinks).map((sink) => sink.loss));
  }

  close(): void {
    this.isUp = false;
    for (const kind of KINDS) this.sinks[kind]?.follow(null);
    this.connection.close();
  }

  /** The low copy has no sound and may be missing. */
  private source(kind: Kind) {
    return this.publications[this.level]?.sources[kind] ?? this.publications.high?.sources[kind] ?? null;
  }
}
