import type { LogWriter } from '../../primitives';

type Callback = (code: number, error?: unknown) => void;

/** A host's RTC client, as far as it mixes a file into what the user sends. */
export interface RtcClient {
  startAudioMixing(url: string, loopback: boolean, replace: boolean, cycle: number, callback: Callback): void;
  setAudioMixingPosition(milliseconds: number): void;
  stopAudioMixing(callback: Callback): void;
}

/** Every other code is a success. */
const MIXING_FAILED = 714;

/** Keeps the mix of one file in step with its player. */
export class AudioMixer {
  private mixing = false;

  constructor(
    private readonly client: RtcClient,
    private readonly url: string,
    private readonly logger?: LogWriter,
  ) {}

  /** `then` isn't called when the mix fails: the user would hear what nobody else does. */
  mixAudio(time: number, then: () => void): void {
    const begun = () => {
      this.mixing = true;
      this.moveTo(time);
      then();
    };
    if (this.mixing) return begun();
    this.client.startAudioMixing(this.url, true, false, 1, (code, error) => {
      if (code === MIXING_FAILED) this.report('rtc mixing error :', error);
      else begun();
    });
  }

  moveTo(time: number): void {
    if (this.mixing) this.client.setAudioMixingPosition(Math.floor(1000 * time));
  }

  stopMixAudio(): void {
    if (!this.mixing) return;
    // At once, so that a play that follows starts a new mix and doesn't move the one that ends.
    this.mixing = false;
    this.client.stopAudioMixing((code, error) => {
      if (code !== MIXING_FAILED) return;
      this.mixing = true;
      this.report(' stop audio mixing error :', error);
    });
  }

  private report(words: string, error: unknown): void {
    this.logger?.error(`rtc mixing error : ${String(error)}`);
    console.error(words, error);
  }
}
