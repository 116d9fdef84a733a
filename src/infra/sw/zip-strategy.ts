import { NetworkFirst } from 'workbox-strategies';
import { CACHE_NAME, type ProgressMessage } from '../../services/courseware-cache/addresses';
import { IncompletePackage, type CoursewareCache } from '../../services/courseware-cache/courseware-cache';
import { readBody } from '../../services/courseware-cache/read-body';

/** Unpacks a package into the cache and answers when that is done. The package itself isn't kept. */
export class CoursewareZipStrategy extends NetworkFirst {
  constructor(
    private readonly files: CoursewareCache,
    private readonly channel: BroadcastChannel,
  ) {
    super({ cacheName: CACHE_NAME });
  }

  override async _handle({ url }: Request): Promise<Response> {
    try {
      const response = await fetch(url, { cache: 'no-store' });
      const archive = await readBody(response, (share) => {
        this.channel.postMessage({ url, progress: Math.ceil(share * 100) } satisfies ProgressMessage);
      });
      await this.store(archive, url);
      return new Response(archive, response);
    } catch (error) {
      console.error(error);
      return Response.error();
    }
  }

  /** A file that is missing comes from the network when a slide needs it. */
  private async store(archive: Blob, url: string): Promise<void> {
    try {
      await this.files.unpack(archive, url);
    } catch (error) {
      if (!(error instanceof IncompletePackage)) throw error;
      console.warn(error);
    }
  }
}
