import { networkInterfaces } from 'node:os';
import { setImmediate as nextTurn } from 'node:timers/promises';
import {
  RTCPeerConnection,
  RTCRtpCodecParameters,
  useOPUS,
  useSdesMid,
  type PeerConfig,
  type RTCDtlsTransport,
  type RTCRtpTransceiver,
} from 'werift';
import { SettingError, type Settings } from '../../settings';
import { awaitFarewell } from './farewell';
import { checkSize } from './offer';
import { VIDEO_CODECS } from './key-frame';
import { followPath, isFromPage } from './path';
import { askAcrossWraps, countWraps } from './wrapping';

/** A page that gave up its offer says nothing. */
const UP_WITHIN_MS = 15_000;
/** Browsers renew their consent every few seconds; after this time without it nobody is there. */
const CONSENT_MS = 30_000;

const videoCodecs = VIDEO_CODECS.map(
  (name) => new RTCRtpCodecParameters({ mimeType: `video/${name}`, clockRate: 90_000 }),
);

/** Browsers reach this machine by its own addresses; loopback is for machines that have no other. */
function hasNetwork(): boolean {
  const addresses = Object.values(networkInterfaces()).flatMap((list) => list ?? []);
  return addresses.some(({ internal, family }) => !internal && family === 'IPv4');
}

const create = (
  settings: Settings,
  iceFilterStunResponse: PeerConfig['iceFilterStunResponse'],
): RTCPeerConnection =>
  new RTCPeerConnection({
    iceLite: true,
    iceUseIpv6: false,
    iceServers: [],
    iceFilterStunResponse,
    bundlePolicy: 'max-bundle',
    codecs: { audio: [useOPUS()], video: videoCodecs },
    headerExtensions: { audio: [useSdesMid()], video: [useSdesMid()] },
    ...(settings.rtcUdpPorts ? { icePortRange: settings.rtcUdpPorts } : {}),
    ...(settings.icePasswordPrefix ? { icePasswordPrefix: settings.icePasswordPrefix } : {}),
    ...(hasNetwork() ? {} : { iceAdditionalHostAddresses: ['127.0.0.1'] }),
  });

let lastTurn: Promise<void> = Promise.resolve();

/** One offer in each turn of the event loop: a page may send hundreds at once, and each is some ms of work. */
const ownTurn = (): Promise<void> => (lastTurn = lastTurn.then(() => nextTurn()));

let open = 0;

/** How many are open in this process; tests look whether all have gone. */
export const openConnections = (): number => open;

/** What happens to a connection, told at most once each. */
export interface ConnectionEvents {
  up(): void;
  /** The other side is gone, or has never come. */
  lost(wasUp: boolean): void;
}

/** The gateway's end of one connection of a page. The page offers, this side answers. */
export class MediaConnection {
  private readonly pc: RTCPeerConnection;
  private lastAnswer: Promise<unknown> = Promise.resolve();
  private transport: RTCDtlsTransport | null = null;
  private readonly deadline: NodeJS.Timeout;
  /** Runs once the connection is up. This side never asks by itself whether the other one is still there. */
  private consent: NodeJS.Timeout | undefined;
  /** When the other side last gave a sign of life, by `performance.now`. */
  heardAt = performance.now();
  private isClosed = false;

  constructor(
    settings: Settings,
    private readonly events: ConnectionEvents,
  ) {
    this.pc = create(settings, (...request) => {
      const [transport] = this.pc.iceTransports;
      if (!transport) return true;
      // Not by the counter of the chosen path: a later offer names the page's address, which makes a
      // second path to it, and the requests are counted on one of the two only.
      if (isFromPage(transport, request)) {
        this.heardAt = performance.now();
        this.consent?.refresh();
      }
      followPath(transport, request);
      return true;
    });
    this.pc.onTransceiverAdded.subscribe(({ receiver }) => askAcrossWraps(receiver));
    open++;
    this.deadline = setTimeout(() => this.lose(), UP_WITHIN_MS);
  }

  get transceivers(): RTCRtpTransceiver[] {
    return this.pc.getTransceivers();
  }

  /** `prepare` sets up each section before the answer is written. One offer after the other. */
  answer(offer: string, prepare: (transceiver: RTCRtpTransceiver) => void): Promise<string> {
    checkSize(offer);
    const answer = this.lastAnswer.then(ownTurn).then(async () => {
      await this.pc.setRemoteDescription({ type: 'offer', sdp: offer });
      this.transceivers.forEach(prepare);
      // The page begins the handshake at once; this side would wait for a moment first.
      for (const transport of this.pc.dtlsTransports) transport.role = 'server';
      await this.pc.setLocalDescription(await this.pc.createAnswer());
      this.follow(this.pc.dtlsTransports[0]!);
      const { sdp } = this.pc.localDescription!;
      if (!sdp.includes('a=candidate')) throw new SettingError('no UDP port is free (RTC_UDP_PORTS)');
      return sdp;
    });
    this.lastAnswer = answer.catch(() => {});
    return answer;
  }

  close(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    open--;
    clearTimeout(this.deadline);
    clearTimeout(this.consent);
    void this.pc.close();
  }

  private follow(transport: RTCDtlsTransport): void {
    if (this.transport) return;
    this.transport = transport;
    transport.onStateChange.subscribe((state) => {
      if (state === 'connected') this.rise();
      else if (state === 'closed' || state === 'failed') this.lose();
    });
  }

  private rise(): void {
    if (this.isClosed) return;
    clearTimeout(this.deadline);
    countWraps(this.transport!);
    awaitFarewell(this.transport!, () => this.lose());
    this.consent = setTimeout(() => this.lose(), CONSENT_MS);
    this.events.up();
  }

  private lose(): void {
    if (this.isClosed) return;
    this.close();
    this.events.lost(this.consent !== undefined);
  }
}
