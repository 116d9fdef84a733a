/*
 * Turns an optimization mode into the preference that tells the browser what to give up first on a
 * slow line, and hands it to the publishing connection. A mode left undefined counts as
 * `balanced`; without browser support nothing is set.
 */
import { CapabilityFlags, logger, type OptimizationMode } from '../../../foundation';
import type { PublishPeerConnection } from './publish-peer-connection';

export type DegradationPreference = 'balanced' | 'maintain-framerate' | 'maintain-resolution';

const PREFERENCES: Record<OptimizationMode, DegradationPreference> = {
  motion: 'maintain-framerate',
  detail: 'maintain-resolution',
  balanced: 'balanced',
};

export async function setRtpSenderParametersByTrackConfig(
  pc: PublishPeerConnection,
  { _optimizationMode: mode = 'balanced' }: { _optimizationMode?: OptimizationMode },
): Promise<void> {
  if (!CapabilityFlags.supportSetRtpSenderParameters)
    return logger.debug('do not support set pc rtp sender, skip');
  logger.debug('set pc rtp sender', {}, PREFERENCES[mode]);
  await pc.setRtpSenderParameters({}, PREFERENCES[mode]);
}
