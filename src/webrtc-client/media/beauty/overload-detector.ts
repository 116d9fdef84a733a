import { ErrorCode, logger, OrvanaRTCError, randomId, sleep } from '../../foundation';

/** Seconds at the start of a run in which frames are counted. */
const RECORDING_TIME = 4;
const ID_DIGITS = 6;

/** Finds out whether this machine draws at least half of the frames that it should. */
export class BeautyEffectOverloadDetector {
  private recordID?: string;
  private recordedFrameCount = 0;

  /** False for an overload. A recording that was stopped has found none. */
  async startRecordBeautyEffectOutput(
    targetFrameRate: number,
    recordingTime = RECORDING_TIME,
  ): Promise<boolean> {
    if (this.recordID)
      throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'another beauty effect recording is in progress');
    const id = randomId(ID_DIGITS, '');
    this.recordID = id;
    this.recordedFrameCount = 0;
    await sleep(recordingTime * 1000);
    if (this.recordID !== id) return true;
    this.recordID = undefined;
    const frameRate = this.recordedFrameCount / recordingTime;
    const keepsUp = frameRate >= targetFrameRate / 2;
    if (keepsUp) logger.debug('beauty effect current framerate', frameRate);
    else logger.warning('detect beauty effect overload, current framerate', frameRate);
    return keepsUp;
  }

  stopRecordBeautyEffectOutput(): void {
    this.recordID = undefined;
    this.recordedFrameCount = 0;
  }

  addFrame(): void {
    if (this.recordID) this.recordedFrameCount++;
  }
}
