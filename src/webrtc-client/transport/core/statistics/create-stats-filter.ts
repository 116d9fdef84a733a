/*
 * Chooses the statistics reader that suits the browser and creates it with the intervals and the
 * freeze limit. A Chrome version in the user agent decides first; without one, the behaviour of
 * getStats does.
 */
import { isFirefox } from '../../../foundation';
import { FallbackStatsFilter } from './fallback-stats-filter';
import { LegacyStatsFilter } from './legacy-stats-filter';
import { StandardStatsFilter } from './standard-stats-filter';
import type { StatsFilter } from './stats-filter';

/** The first Chrome with dependable standard reports. */
const FIRST_STANDARD_CHROME = 76;

const UPDATE_INTERVAL = 250;
const LOSS_RATE_INTERVAL = 8;
const FREEZE_LIMIT = 500;
/** Firefox updates its numbers less often. */
const FREEZE_LIMIT_FIREFOX = 1200;

function variantFor(pc: RTCPeerConnection) {
  const version = /chrome\/(\d+)/.exec(navigator.userAgent.toLowerCase())?.[1];
  if (version) return Number(version) < FIRST_STANDARD_CHROME ? LegacyStatsFilter : StandardStatsFilter;
  // This call only probes whether a promise comes back; its reports aren't used. Without
  // RTCStatsReport the probe is skipped and the callback variant is taken.
  const hasPromise = 'RTCStatsReport' in globalThis && (pc.getStats() as unknown) instanceof Promise;
  return hasPromise ? StandardStatsFilter : FallbackStatsFilter;
}

export function createStatsFilter(pc: RTCPeerConnection): StatsFilter {
  return new (variantFor(pc))(pc, {
    updateInterval: UPDATE_INTERVAL,
    lossRateInterval: LOSS_RATE_INTERVAL,
    freezeRateLimit: isFirefox() ? FREEZE_LIMIT_FIREFOX : FREEZE_LIMIT,
  });
}
