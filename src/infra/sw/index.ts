import { registerRoute } from 'workbox-routing';
import { CacheFirst, StaleWhileRevalidate } from 'workbox-strategies';
import {
  CACHE_NAME,
  CLAIM_MESSAGE,
  convertedPath,
  MEDIA_CACHE_NAME,
  PROGRESS_CHANNEL,
  SHARED_CACHE_NAME,
  sharedFiles,
} from '../../services/courseware-cache/addresses';
import { CoursewareCache } from '../../services/courseware-cache/courseware-cache';
import { openReplies, packagesFirst, ranges } from './plugins';
import { CoursewareZipStrategy } from './zip-strategy';

/** The courseware worker. It answers for the CDN's courseware, and leaves every other request alone. */

declare const self: ServiceWorkerGlobalScope;

const LOG_PREFIX = '[sw] ';
const PACKAGE = /^\S+\.zip$/;
const MEDIA = /\.(mp4|mp3|flv|avi|wav)$/i;
const NO_ARCHIVE = /(?<!\.zip)$/i;

// On a host's site they come first, with the line that loads this script.
if (!globalThis.LOCAL_SERVICES) importScripts('/settings.js');

const files = new CoursewareCache();
if ('BroadcastChannel' in self) console.log(LOG_PREFIX, 'Broadcast channel is supported');
const channel = new BroadcastChannel(PROGRESS_CHANNEL);

const converted =
  (pattern: RegExp) =>
  ({ url }: { url: URL }): boolean => {
    const path = convertedPath(url.href)?.path;
    return path !== undefined && pattern.test(path);
  };

// The first that matches takes the request.
registerRoute(converted(PACKAGE), new CoursewareZipStrategy(files, channel));
registerRoute(
  converted(MEDIA),
  new CacheFirst({ cacheName: MEDIA_CACHE_NAME, plugins: [openReplies, packagesFirst, ranges] }),
);
// With ranges too: decks hold sound and films of more kinds than those above.
registerRoute(
  converted(NO_ARCHIVE),
  new CacheFirst({ cacheName: CACHE_NAME, plugins: [openReplies, ranges] }),
);
registerRoute(
  ({ url }) => sharedFiles().includes(url.href),
  new StaleWhileRevalidate({ cacheName: SHARED_CACHE_NAME, plugins: [openReplies] }),
);

self.addEventListener('install', (event) => {
  console.log(LOG_PREFIX, 'worker install event ', event);
  void self.skipWaiting();
  event.waitUntil(files.openCache(CACHE_NAME));
});

self.addEventListener('activate', (event) => console.log(LOG_PREFIX, 'worker activate event ', event));

self.addEventListener('message', (event) => {
  const type = (event.data as { type?: unknown } | null)?.type;
  if (type === 'SKIP_WAITING') void self.skipWaiting();
  if (type === CLAIM_MESSAGE) event.waitUntil(self.clients.claim());
});
