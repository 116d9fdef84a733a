import { errorText, logger } from '../../foundation';
import { holdAudioContext } from '../audio/audio-context';
import { LocalEchoCancellation, playerOf } from './local-echo-cancellation';

/**
 * Ms for which the loop outlives a pause. A new one swallows the first moment of sound; one that stands
 * for ever costs an encoder, and keeps an element alive that the page has thrown away.
 */
const IDLE_TIME = 60_000;

/** Keeps one element audible: through the loop while it plays, and past the loop where that fails. */
class ExternalMedia {
  private readonly unit: LocalEchoCancellation;
  private bypass?: HTMLAudioElement;
  private idleTimer?: ReturnType<typeof setTimeout>;

  constructor(element: HTMLMediaElement) {
    // Never released: the element would fall silent for good with its context.
    this.unit = new LocalEchoCancellation(element, holdAudioContext());
    for (const event of ['play', 'pause', 'emptied']) element.addEventListener(event, () => this.follow());
    this.start();
    this.follow();
  }

  private follow(): void {
    const { unit } = this;
    clearTimeout(this.idleTimer);
    if (unit.getElement().paused) this.idleTimer = setTimeout(() => this.stop(), IDLE_TIME);
    // A player that was refused before the first gesture is allowed now.
    else if (!unit.peerPair || unit.audioPlayerElement?.paused) this.start();
  }

  private start(): void {
    this.bypass?.pause();
    this.unit.startEchoCancellation().catch((error) => this.goAround(errorText(error)));
    const [sender] = this.unit.peerPair ?? [];
    sender?.addEventListener('connectionstatechange', () => {
      if (sender.connectionState === 'failed') this.goAround('the loop has no connection');
    });
  }

  private stop(): void {
    this.bypass?.pause();
    this.unit.close();
  }

  /** An echo is better than silence. */
  private goAround(reason: string): void {
    logger.warning('media element is played without echo cancellation:', reason);
    this.stop();
    this.bypass = this.unit.audioTrack && playerOf(this.unit.audioTrack);
  }
}

const known = new WeakMap<HTMLMediaElement, ExternalMedia>();

export function cancelEchoOf(element: HTMLMediaElement): void {
  if (!known.has(element)) known.set(element, new ExternalMedia(element));
}
