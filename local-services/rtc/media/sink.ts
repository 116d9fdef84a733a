import {
  GenericNack,
  PictureLossIndication,
  RtcpRrPacket,
  RtcpSenderInfo,
  RtcpSrPacket,
  RtpHeader,
  type RTCRtpTransceiver,
  type RtcpPacket,
  type RtcpPayloadSpecificFeedback,
  type RtcpTransportLayerFeedback,
  type RtpPacket,
} from 'werift';
import { Continuity } from './continuity';
import { startsPicture } from './key-frame';
import type { Source, Taker } from './source';

/** Sent packets that can be sent again: some seconds of video. */
const KEPT_PACKETS = 512;

/** Its number among the payload-specific feedbacks. */
const FULL_INTRA_REQUEST = 4;

interface Sent {
  header: RtpHeader;
  payload: Buffer;
}

/**
 * One sound or picture on its way to one receiver: always the same stream there, whichever source it
 * comes from. A new source takes over with the first packet that a decoder can begin with; until then
 * the old one goes on.
 */
export class Sink implements Taker {
  /** Part of the packets that the receiver missed, by his last report. */
  loss = 0;
  private current: Source | null = null;
  private next: Source | null = null;
  private ssrc = 0;
  private readonly line: Continuity;
  private readonly sent: Sent[] = [];
  private packets = 0;
  private octets = 0;

  constructor(private readonly transceiver: RTCRtpTransceiver) {
    this.line = new Continuity(transceiver.codecs[0]!.clockRate);
    transceiver.sender.onRtcp.subscribe((packet) => this.feedback(packet));
  }

  follow(source: Source | null): void {
    if (source === (this.next ?? this.current)) return;
    this.next?.leave(this);
    this.next = null;
    if (source === this.current) return;
    if (source) {
      this.next = source;
      source.join(this);
      source.requestKeyFrame();
    } else {
      this.current?.leave(this);
      this.current = null;
    }
  }

  packet(source: Source, packet: RtpPacket): void {
    if (source === this.current && packet.header.ssrc === this.ssrc) return this.forward(packet);
    if (!this.begin(source, packet)) return;
    this.forward(packet);
    // When the first packet of a picture had to be sent again, others of it are here already.
    for (const later of source.arrivals.after(packet)) this.forward(later);
  }

  /** The publisher's own clock, so that the receiver can play sound and picture together. */
  report(source: Source, info: RtcpSenderInfo): void {
    if (source !== this.current) return;
    const senderInfo = new RtcpSenderInfo({
      ntpTimestamp: info.ntpTimestamp,
      rtpTimestamp: this.line.timestampOf(info.rtpTimestamp),
      packetCount: this.packets,
      octetCount: this.octets >>> 0,
    });
    const report = new RtcpSrPacket({ ssrc: this.transceiver.sender.ssrc, senderInfo });
    void this.transceiver.dtlsTransport.sendRtcp([report]);
  }

  private forward({ header, payload }: RtpPacket): void {
    const place = this.line.place(header, performance.now());
    if (!place) return;
    this.packets++;
    this.octets += payload.length;
    this.send({
      header: new RtpHeader({
        ...place,
        payloadType: this.transceiver.codecs[0]!.payloadType,
        marker: header.marker,
        ssrc: this.transceiver.sender.ssrc,
      }),
      payload,
    });
  }

  private begin(source: Source, { header, payload }: RtpPacket): boolean {
    if (source !== (this.next ?? this.current)) return false;
    if (this.transceiver.kind === 'video' && !startsPicture(source.codec, payload)) {
      source.requestKeyFrame();
      return false;
    }
    if (source === this.next) {
      this.current?.leave(this);
      this.current = source;
      this.next = null;
    }
    this.ssrc = header.ssrc;
    this.line.start(header, performance.now());
    return true;
  }

  private send(packet: Sent): void {
    if (this.transceiver.kind === 'video') this.sent[packet.header.sequenceNumber % KEPT_PACKETS] = packet;
    void this.transceiver.dtlsTransport.sendRtp(packet.payload, packet.header);
  }

  private feedback(packet: RtcpPacket): void {
    if (packet.type === RtcpRrPacket.type) return this.readReport(packet as RtcpRrPacket);
    const { feedback } = packet as RtcpPayloadSpecificFeedback | RtcpTransportLayerFeedback;
    if (feedback instanceof PictureLossIndication || feedback?.count === FULL_INTRA_REQUEST)
      this.current?.requestKeyFrame();
    if (feedback instanceof GenericNack) for (const number of feedback.lost) this.sendAgain(number);
  }

  private readReport({ reports }: RtcpRrPacket): void {
    const report = reports.find(({ ssrc }) => ssrc === this.transceiver.sender.ssrc);
    if (report) this.loss = report.fractionLost / 256;
  }

  private sendAgain(number: number): void {
    const packet = this.sent[number % KEPT_PACKETS];
    if (packet?.header.sequenceNumber === number) this.send(packet);
  }
}
