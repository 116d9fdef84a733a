/** Measurements in a row that mean silence, not a pause in speech. */
const SILENT = 3;
/** While silence lasts, the hook runs again each time the count leaves a multiple of this. */
const REMINDER = 10;

/** Counts measurements of digital silence, which a microphone in a quiet room never gives. */
export class SilenceCounter {
  onNoAudioInput?: () => void;
  private count = 0;

  get isNoAudioInput(): boolean {
    return this.count >= SILENT;
  }

  get noAudioInputCount(): number {
    return this.count;
  }

  set noAudioInputCount(count: number) {
    const begins = this.count < SILENT && count >= SILENT;
    const reminds = this.count >= SILENT && this.count % REMINDER === 0;
    if (begins || reminds) this.onNoAudioInput?.();
    this.count = count;
  }
}
