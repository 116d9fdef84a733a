import type { MediaService } from '../media/contract';

/** A session without a page has no media. */
export const noMedia = (): MediaService => ({ sdkWrapper: {} }) as MediaService;
