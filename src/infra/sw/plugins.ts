import type { WorkboxPlugin } from 'workbox-core';
import { createPartialResponse } from 'workbox-range-requests';
import { CACHE_NAME } from '../../services/courseware-cache/addresses';

export const openReplies: WorkboxPlugin = {
  /** Pictures and players ask without CORS. Such a reply is closed to us and can't be stored. */
  async requestWillFetch({ request }) {
    const range = request.headers.get('Range');
    return new Request(request.url, { headers: range ? { range } : {}, credentials: 'omit' });
  },
  /**
   * A player gives up when the pieces of one film have different senders, and its package may arrive while it
   * plays. So what comes from the network is passed on as our own reply, like what comes from the cache.
   */
  fetchDidSucceed: async ({ response }) => new Response(response.body, response),
};

/** A package's films lie with its other files. */
export const packagesFirst: WorkboxPlugin = {
  cachedResponseWillBeUsed: async ({ request, cachedResponse }) =>
    (await caches.match(request, { cacheName: CACHE_NAME })) ?? cachedResponse,
};

/** The toolkit refuses a range that reaches past the end, and grants one that begins there. Both are wrong. */
async function answerRange(request: Request, range: string, whole: Response): Promise<Response> {
  const { size } = await whole.clone().blob();
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(range) ?? [];
  if (!from && !to) return whole;
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = Math.min(from && to ? Number(to) : size, size - 1);
  if (start > end)
    return new Response(null, { status: 416, headers: { 'Content-Range': `bytes */${size}` } });
  return createPartialResponse(
    new Request(request.url, { headers: { range: `bytes=${start}-${end}` } }),
    whole,
  );
}

export const ranges: WorkboxPlugin = {
  async cachedResponseWillBeUsed({ request, cachedResponse }) {
    const range = request.headers.get('Range');
    return cachedResponse && range ? answerRange(request, range, cachedResponse) : cachedResponse;
  },
};
