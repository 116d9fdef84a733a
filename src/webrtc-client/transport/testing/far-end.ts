/** What the tests of this folder share: the other end of a connection, in the same page. */
import { vi } from 'vitest';
import { CapabilityFlags, ConnectionEvent, logger, LogLevel, type JoinInfo } from '../../foundation';
import type { ReceivedUser } from '../core/subscription';
import type { LocalTrackPublisher, RemoteTrackSubscriber } from '..';

// What the capability probe of the factory finds in every browser that the tests run in.
Object.assign(CapabilityFlags, {
  supportUnifiedPlan: true,
  supportReplaceTrack: true,
  supportMinBitrate: true,
  supportSetRtpSenderParameters: true,
  webAudioMediaStreamDest: true,
});
logger.setLogLevel(LogLevel.NONE);

export const joinInfo: JoinInfo = {
  clientId: 'client-1',
  appId: 'app',
  sid: 'S',
  cname: 'room',
  uid: 11,
  token: 'token',
  turnServer: { mode: 'off', servers: [] },
  cloudProxyServer: 'disabled',
};

export const makeUser = (): ReceivedUser => ({
  uid: 22,
  _uintid: 22,
  get audioTrack() {
    return this._audioTrack;
  },
  get videoTrack() {
    return this._videoTrack;
  },
});

/** Answers as the gateway does: all its candidates stand in the answer, and none come for the offer. */
async function answerTo(peer: RTCPeerConnection, sdp: string): Promise<string> {
  await peer.setRemoteDescription({ type: 'offer', sdp });
  await peer.setLocalDescription();
  await vi.waitUntil(() => peer.iceGatheringState === 'complete', { interval: 10 });
  return peer.localDescription?.sdp ?? '';
}

/** The other end of publishers: takes what they send. */
export class Receiver {
  peer = new RTCPeerConnection();
  readonly offers: string[] = [];
  /** Set: the next question is refused with it. */
  refusal?: Error;
  /** Answer to "unpublish": the gateway is away. */
  isAway = false;
  unpublished = 0;

  attach(publisher: LocalTrackPublisher): void {
    publisher.on(ConnectionEvent.NEED_ANSWER, ({ sdp }, answer, fail) => {
      this.peer.close();
      this.peer = new RTCPeerConnection();
      void this.take(sdp).then(answer, fail);
    });
    publisher.on(
      ConnectionEvent.NEED_RENEGOTIATE,
      (sdp, answer, fail) => void this.take(sdp).then(answer, fail),
    );
    publisher.on(ConnectionEvent.NEED_UNPUB, (answer) => {
      this.unpublished++;
      answer(this.isAway);
    });
  }

  private async take(sdp: string): Promise<{ sdp: string }> {
    this.offers.push(sdp);
    const { refusal } = this;
    this.refusal = undefined;
    if (refusal) throw refusal;
    const answer = await answerTo(this.peer, sdp);
    return { sdp: answer.replace(/a=inactive/g, 'a=recvonly') };
  }
}

/** The other end of subscribers: always sends both kinds. */
export class Sender {
  peer = new RTCPeerConnection();
  offers = 0;
  refusal?: Error;
  isAway = false;
  unsubscribed = 0;

  constructor(private readonly tracks: MediaStreamTrack[]) {}

  attach(subscriber: RemoteTrackSubscriber): void {
    subscriber.on(ConnectionEvent.NEED_ANSWER, ({ sdp }, answer, fail) => {
      this.offers++;
      if (this.refusal) return fail(this.refusal);
      void this.give(sdp).then(answer, fail);
    });
    subscriber.on(ConnectionEvent.NEED_UNSUB, (answer) => {
      this.unsubscribed++;
      answer(this.isAway);
    });
  }

  private async give(sdp: string): Promise<{ sdp: string }> {
    this.peer.close();
    this.peer = new RTCPeerConnection();
    for (const track of this.tracks) this.peer.addTrack(track, new MediaStream([track]));
    return { sdp: await answerTo(this.peer, sdp) };
  }
}

/** Frames that a peer connection has decoded, or sound packets that it has received. */
export async function received(peer: RTCPeerConnection, kind: 'audio' | 'video'): Promise<number> {
  let count = 0;
  for (const report of (await peer.getStats()).values())
    if (report.type === 'inbound-rtp' && report.kind === kind)
      count = kind === 'video' ? (report.framesDecoded ?? 0) : report.packetsReceived;
  return count;
}

/**
 * Everything that connections hold while they live: connections of the browser and repeating timers
 * that were opened since and haven't ended.
 */
export function watchLeftovers() {
  const peers: RTCPeerConnection[] = [];
  const timers = new Set<unknown>();
  const { RTCPeerConnection: Original, setInterval: start, clearInterval: end } = globalThis;
  class Watched extends Original {
    constructor(...args: ConstructorParameters<typeof Original>) {
      super(...args);
      peers.push(this);
    }
  }
  vi.stubGlobal('RTCPeerConnection', Watched);
  vi.stubGlobal('setInterval', (...args: Parameters<typeof start>) => {
    const timer = start(...args);
    timers.add(timer);
    return timer;
  });
  vi.stubGlobal('clearInterval', (timer: number) => {
    timers.delete(timer);
    end(timer);
  });
  return () => ({
    peers: peers.filter(({ connectionState }) => connectionState !== 'closed').length,
    timers: timers.size,
  });
}
