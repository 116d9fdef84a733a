import { ErrorCode, errorText, logger, OrvanaRTCError } from '../../foundation';

const aecError = (cause: unknown) => new OrvanaRTCError(ErrorCode.LOCAL_AEC_ERROR, errorText(cause)).print();

/** An element that plays nothing but this track. */
export function playerOf(track: MediaStreamTrack): HTMLAudioElement {
  const player = new Audio();
  player.srcObject = new MediaStream([track]);
  // Refused before the user's first gesture; whoever owns the player sees that it is paused.
  player.play().catch(() => {});
  return player;
}

/** The candidates travel inside the description. A closed connection says nothing: hence the signal. */
async function describe(peer: RTCPeerConnection, draft: RTCSessionDescriptionInit, signal: AbortSignal) {
  await peer.setLocalDescription(draft);
  await new Promise<void>((resolve, reject) => {
    const look = () => peer.iceGatheringState === 'complete' && resolve();
    signal.throwIfAborted();
    signal.addEventListener('abort', () => reject(signal.reason));
    peer.addEventListener('icegatheringstatechange', look, { signal });
    look();
  });
  return peer.localDescription!;
}

/**
 * Browsers take out of the microphone what came over a peer connection, not what a page plays by itself.
 * So the sound of a media element is sent from one connection of this page to another, and heard there.
 */
export class LocalEchoCancellation {
  private static count = 0;
  readonly id = ++LocalEchoCancellation.count;
  peerPair?: [sender: RTCPeerConnection, receiver: RTCPeerConnection];
  audioPlayerElement?: HTMLAudioElement;
  /** Made once: an element can be led into the audio graph a single time, and never out of it. */
  audioTrack?: MediaStreamTrack;
  private closing = new AbortController();

  constructor(
    private readonly element: HTMLMediaElement,
    private readonly context: AudioContext,
  ) {}

  getElement(): HTMLMediaElement {
    return this.element;
  }

  /** A running loop is built anew. */
  async startEchoCancellation(): Promise<void> {
    this.context.resume().catch(() => {});
    if (this.peerPair) this.close();
    const [sender] = this.initPeers();
    const track = await this.getTracksFromMediaElement(this.element);
    // Closed or started again meanwhile.
    if (sender !== this.peerPair?.[0]) return;
    sender.addTrack(track);
    await this.switchSdp();
  }

  initPeers(): [RTCPeerConnection, RTCPeerConnection] {
    this.peerPair = [new RTCPeerConnection(), new RTCPeerConnection()];
    this.peerPair[1].ontrack = ({ track }) => (this.audioPlayerElement = playerOf(track));
    return this.peerPair;
  }

  async getTracksFromMediaElement(element: HTMLMediaElement): Promise<MediaStreamTrack> {
    if (this.audioTrack) return this.audioTrack;
    try {
      const destination = this.context.createMediaStreamDestination();
      this.context.createMediaElementSource(element).connect(destination);
      this.audioTrack = destination.stream.getAudioTracks()[0]!;
      return this.audioTrack;
    } catch (error) {
      throw aecError(error);
    }
  }

  async switchSdp(): Promise<void> {
    if (!this.peerPair) return;
    const [sender, receiver] = this.peerPair;
    const { signal } = this.closing;
    try {
      await receiver.setRemoteDescription(await describe(sender, await sender.createOffer(), signal));
      await sender.setRemoteDescription(await describe(receiver, await receiver.createAnswer(), signal));
    } catch (error) {
      if (!signal.aborted) throw aecError(error);
    }
  }

  /** The element is silent from now on, until the next start. */
  close(): void {
    logger.debug('close echo cancellation unit, id is', this.id);
    this.closing.abort();
    this.closing = new AbortController();
    this.audioPlayerElement?.pause();
    for (const peer of this.peerPair ?? []) peer.close();
    this.audioPlayerElement = this.peerPair = undefined;
  }
}
