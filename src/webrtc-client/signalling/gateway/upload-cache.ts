import type { OneWayType } from '../../../wire/rtc';
import { errorText, logger, SdkParameters } from '../../foundation';
import type { GatewaySignal } from './gateway-signal';

/** When the parameters say nothing. Ms between two frames. */
const DEFAULT_INTERVAL = 2000;
const DEFAULT_CAPACITY = 50;

type Upload = [type: OneWayType, message: Record<string, unknown>];

/** Keeps the newest uploads that found no open socket, and sends them one by one when there is one. */
export class UploadCache {
  private readonly uploads: Upload[] = [];
  private interval?: ReturnType<typeof setInterval>;

  constructor(
    private readonly signal: GatewaySignal,
    private readonly tag: string,
  ) {}

  upload(...upload: Upload): void {
    try {
      this.signal.send(...upload);
    } catch (error) {
      logger.info(`${this.tag} upload failed, cache message`, errorText(error));
      this.uploads.push(upload);
      if (this.uploads.length > (SdkParameters.MAX_UPLOAD_CACHE || DEFAULT_CAPACITY)) this.uploads.shift();
      this.interval ??= setInterval(
        () => this.flush(),
        SdkParameters.UPLOAD_CACHE_INTERVAL || DEFAULT_INTERVAL,
      );
    }
  }

  private flush(): void {
    if (this.signal.connectionState !== 'CONNECTED') return;
    const oldest = this.uploads.shift();
    if (!this.uploads.length) {
      clearInterval(this.interval);
      this.interval = undefined;
    }
    if (oldest) this.upload(...oldest);
  }
}
