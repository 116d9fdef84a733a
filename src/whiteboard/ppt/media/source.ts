import { hosts } from '../../../wire/settings';

/**
 * Firefox lets the courseware worker answer a player only when that asks with CORS. The CDN allows it;
 * a film that is linked from elsewhere may not.
 */
export function withSource<T extends HTMLMediaElement>(element: T, url: string): T {
  if (url.startsWith(`${hosts.conversionCdn}/`)) element.crossOrigin = 'anonymous';
  element.src = url;
  return element;
}
