import { logger, runOncePerKey } from '../../foundation';

type TrackClass = 'LocalAudioTrack' | 'LocalVideoTrack' | 'RemoteAudioTrack' | 'RemoteVideoTrack';

/** Statistics belong to connections; tracks hand them on for old callers. Told once per page and class. */
export function warnOfOldStats(name: TrackClass): void {
  const getter = `OrvanaRTCClient.get${name.replace('Track', 'Stats')}`;
  runOncePerKey(
    () =>
      logger.warning(`[deprecated] ${name}.getStats will be removed in the future, use ${getter} instead`),
    `${name[0]?.toLowerCase()}${name.slice(1)}GetStatsWarning`,
  );
}
