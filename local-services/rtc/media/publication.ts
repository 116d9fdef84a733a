import {
  ReceiverEstimatedMaxBitrate,
  RtcpPayloadSpecificFeedback,
  RtcpSrPacket,
  type MediaStreamTrack,
  type RTCRtpTransceiver,
} from 'werift';
import { MAX_DEBT_MS, type Payer } from '../../limits/costs';
import type { Settings } from '../../settings';
import type { Kind, Kinds } from '../kinds';
import { MediaConnection, type ConnectionEvents } from './connection';
import { narrowOffer, sendingKinds } from './offer';
import { Source } from './source';

/**
 * More than any video of a class asks for. Without being told a limit, a browser feels its way up
 * from 300 kbit/s for half a minute.
 */
const BITRATE_LIMIT = { brMantissa: 250_000, brExp: 5 }; // 250,000 × 2⁵ = 8 Mbit/s
const BITRATE_INTERVAL_MS = 1000;

/** A page that sends is heard many times a second; with a still picture and no sound, once a second by its reports. */
const SILENCE_MS = 2000;

/** What one page sends on one connection. */
export class Publication {
  readonly sources: Partial<Record<Kind, Source>> = {};
  kinds: Kinds = { audio: false, video: false };
  isUp = false;
  private readonly connection: MediaConnection;
  private readonly known = new Set<MediaStreamTrack | RTCRtpTransceiver>();
  private bitrateTimer: NodeJS.Timeout | undefined;

  constructor(
    settings: Settings,
    /** The page's name for this connection. */
    readonly p2pId: unknown,
    private readonly codec: string,
    private readonly payer: Payer,
    private readonly events: ConnectionEvents,
  ) {
    this.connection = new MediaConnection(settings, {
      up: () => {
        this.isUp = true;
        this.bitrateTimer = setInterval(() => this.allowBitrate(), BITRATE_INTERVAL_MS);
        events.up();
      },
      lost: (wasUp) => {
        this.close();
        events.lost(wasUp);
      },
    });
  }

  /** The first offer and all later ones. */
  async negotiate(offer: string): Promise<string> {
    const narrowed = narrowOffer(offer, this.codec);
    // A browser gives up a section that is answered as inactive; the camera could not come back in it.
    const answer = await this.connection.answer(
      narrowed.replaceAll('a=inactive', 'a=sendrecv'),
      (transceiver) => transceiver.setDirection('recvonly'),
    );
    this.kinds = sendingKinds(offer);
    for (const transceiver of this.connection.transceivers) this.receive(transceiver);
    return answer;
  }

  /** The page's line is cut, or its computer sleeps. */
  get isSilent(): boolean {
    return performance.now() - this.connection.heardAt > SILENCE_MS;
  }

  /** Part of the packets that never arrived since the last call. */
  takeLoss(): number {
    return Math.max(0, ...Object.values(this.sources).map((source) => source.arrivals.takeLoss()));
  }

  close(): void {
    clearInterval(this.bitrateTimer);
    this.connection.close();
  }

  /** The most that a page sends for a class, a screen and a camera, costs half of its owner's income. */
  private giveUp(): void {
    this.close();
    this.events.lost(true);
  }

  /** Each negotiation reports the same tracks again; heard twice, every packet would go out twice. */
  private receive(transceiver: RTCRtpTransceiver): void {
    const source = this.sourceOf(transceiver);
    if (this.isNew(transceiver))
      transceiver.receiver.onRtcp.subscribe((packet) => {
        this.connection.heardAt = performance.now();
        if (packet.type === RtcpSrPacket.type) source.report((packet as RtcpSrPacket).senderInfo);
      });
    for (const track of transceiver.receiver.tracks)
      if (this.isNew(track))
        track.onReceiveRtp.subscribe((packet) => {
          this.connection.heardAt = performance.now();
          this.payer.payForFrame(0);
          if (this.payer.debt > MAX_DEBT_MS) this.giveUp();
          else source.packet(packet);
        });
  }

  private isNew(item: MediaStreamTrack | RTCRtpTransceiver): boolean {
    return !this.known.has(item) && !!this.known.add(item);
  }

  private sourceOf({ kind, receiver }: RTCRtpTransceiver): Source {
    const codec = kind === 'audio' ? 'opus' : this.codec;
    return (this.sources[kind as Kind] ??= new Source(codec, (ssrc) => void receiver.sendRtcpPLI(ssrc)));
  }

  private allowBitrate(): void {
    const [transceiver] = this.connection.transceivers;
    const ssrcs = this.connection.transceivers.flatMap(({ receiver }) =>
      receiver.tracks.flatMap(({ ssrc }) => ssrc ?? []),
    );
    const feedback = new ReceiverEstimatedMaxBitrate({
      ...BITRATE_LIMIT,
      senderSsrc: transceiver!.sender.ssrc,
      mediaSsrc: 0,
      ssrcNum: ssrcs.length,
      ssrcFeedbacks: ssrcs,
    });
    void transceiver!.dtlsTransport.sendRtcp([new RtcpPayloadSpecificFeedback({ feedback })]);
  }
}
