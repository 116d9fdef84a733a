import type { WebSocket } from 'ws';
import {
  decodePacket,
  encodePacket,
  type RtmPacket,
  type RtmPacketName,
  type RtmPackets,
} from '../../src/wire/rtm';
import type { Control } from '../control';
import type { Payer } from '../limits/costs';
import { inOneWrite, onFrames, trust } from '../limits/sockets';

/** A client pings every 5 s: after three silent rounds its line is dead. */
const SILENCE_MS = 15_000;

/**
 * The timers of a hidden tab fire as seldom as once a minute, so its pings stay out. It still answers
 * at once: a client that has missed a round is asked.
 */
const PROBE_MS = 7000;

/** The client's own limit is 32 KB, for a payload and for all attributes. Their names come on top. */
const MAX_PACKET_BYTES = 100_000;

/** A client that pings and takes nothing would fill the memory. It comes back and starts from a snapshot. */
const MAX_BUFFERED_BYTES = 20_000_000;

/** Reasons of a close, as websocket codes. */
export const CloseCode = { normal: 1000, notBinary: 1003, notAPacket: 1007, refused: 1008, restart: 1012 };

/** One messaging socket: packets in and out. */
export class Connection {
  private payer: Payer | null = null;
  private readonly silence: NodeJS.Timeout;
  private readonly probe: NodeJS.Timeout;

  constructor(
    private readonly socket: WebSocket,
    private readonly control: Control,
    onPacket: (packet: RtmPacket) => void,
    onClose: () => void,
  ) {
    this.silence = setTimeout(() => socket.terminate(), SILENCE_MS);
    this.probe = setTimeout(() => this.send('Ping', {}), PROBE_MS);
    socket.on('close', () => {
      clearTimeout(this.probe);
      clearTimeout(this.silence);
      onClose();
    });
    onFrames(socket, (data, isBinary) => {
      this.silence.refresh();
      this.probe.refresh();
      const packet = this.read(data, isBinary);
      if (packet) onPacket(packet);
    });
  }

  send<N extends RtmPacketName>(name: N, body: Partial<RtmPackets[N]>): void {
    const bytes = encodePacket(name, body);
    this.payer?.pay(bytes.length);
    this.sendBytes(bytes);
  }

  /** Answers a packet, with `echo` of the request, unless a test wants something else. */
  answer<N extends RtmPacketName>(
    request: RtmPacketName,
    reply: N,
    echo: Partial<RtmPackets[N]>,
    real: () => Partial<RtmPackets[N]>,
  ): void {
    this.control.answer(
      `rtm ${request}`,
      () => this.send(reply, { ...echo, ...real() }),
      ({ body }) => this.send(reply, { ...echo, ...(body as Partial<RtmPackets[N]>) }),
    );
  }

  /** For packets that go to many: they are encoded once. False when the socket takes nothing any more. */
  sendBytes(bytes: Uint8Array): boolean {
    if (this.socket.readyState !== this.socket.OPEN) return false;
    const isStuck = this.socket.bufferedAmount > MAX_BUFFERED_BYTES;
    if (isStuck) this.socket.terminate();
    else this.socket.send(bytes);
    return !isStuck;
  }

  sendTogether(packets: Uint8Array[]): void {
    inOneWrite(this.socket, () => packets.forEach((packet) => this.sendBytes(packet)));
  }

  /** It has logged in. A packet that is somewhat too large is still told so. */
  trust(payer: Payer): void {
    this.payer = payer;
    trust(this.socket, { frameBytes: 2 * MAX_PACKET_BYTES, payer });
  }

  close(code: number, reason = ''): void {
    this.socket.close(code, reason);
  }

  private read(data: Buffer, isBinary: boolean): RtmPacket | null {
    if (!isBinary) this.close(CloseCode.notBinary, 'packets are binary');
    else if (data.length > MAX_PACKET_BYTES) this.close(CloseCode.refused, 'the packet is too large');
    else
      try {
        return decodePacket(data);
      } catch {
        this.close(CloseCode.notAPacket, 'not a packet');
      }
    return null;
  }
}
