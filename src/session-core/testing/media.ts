import type { MediaService } from '../media/media-service';

/** A session without a page has no media. */
export const noMedia = (): MediaService => ({ sdkWrapper: {} }) as MediaService;
