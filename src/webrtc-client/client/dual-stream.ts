/*
 * Runs the low-quality copy of the published video next to the high stream. _isDualStreamEnabled
 * holds the wish and _lowStream the actual connection, so the wish can stand while no low stream
 * exists; completeDualStream then brings the two together. Enabling and disabling change the wish
 * only after the work on the connection has succeeded.
 */
import { CapabilityFlags, ErrorCode, logger, OrvanaRTCError } from '../foundation';
import { reporter } from '../foundation/reporting/event-reporter';
import type { LocalVideoTrack } from '../media';
import { configDistribute } from '../signalling/access';
import { LocalTrackPublisher, type LowStreamParameter } from '../transport';
import type { OrvanaRTCClient } from './orvana-rtc-client';
import { reported } from './reported';
import { checkMayPublish, openStream } from './streams';

/** Kbps in `bitrate`. */
const DEFAULT_LOW_STREAM = { width: 160, height: 120, framerate: 15, bitrate: 50 };

/** The low stream follows a high one that stands; one that is parked gets it when the gateway is back. */
export async function completeDualStream(client: OrvanaRTCClient): Promise<void> {
  const { _highStream: high, _lowStream: low, _isDualStreamEnabled: isWanted } = client;
  // Yields the video track only if the high stream is connected and has one; otherwise a falsy
  // value, and nothing is published.
  const video = high?.connectionState === 'connected' && high.videoTrack;
  if (isWanted && video && !low) await publishLowStream(client, video);
}

async function publishLowStream(client: OrvanaRTCClient, video: LocalVideoTrack): Promise<void> {
  const joinInfo = checkMayPublish(client);
  const { _clientId, _highStream: high, _statsCollector, _config } = client;
  if (high?.connectionState !== 'connected')
    throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'Could not find high stream');
  if (client._lowStream) {
    const text = `[${_clientId}] Can't publish low stream when stream already publish`;
    throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, text);
  }
  logger.debug(`[${_clientId}] publish low stream`);
  const stream = new LocalTrackPublisher(_statsCollector, joinInfo, _config.codec, true);
  // Has to run before the next line, because it may replace the parameter object that the stream
  // is given.
  capLowStream(client);
  stream.lowStreamParameter = client._lowStreamParameter;
  await openStream(client, 'low', stream, [video]);
  high.lowStreamConnection = stream;
}

/** The service may allow the low stream less than the application wants. */
function capLowStream(client: OrvanaRTCClient): void {
  // No limit, or a limit of 0, leaves the application's parameter as it is, even if undefined.
  const allowed = configDistribute.getLowStreamConfigDistribute()?.bitrate;
  if (!allowed) return;
  const parameter = client._lowStreamParameter ?? { ...DEFAULT_LOW_STREAM };
  const { bitrate = DEFAULT_LOW_STREAM.bitrate } = parameter;
  // The smaller value wins: with 30 allowed, the default of 50 becomes 30; with 80 allowed it
  // stays 50. A parameter without a bitrate counts as 50. A new object is stored, the old one is
  // not changed.
  client._lowStreamParameter = { ...parameter, bitrate: Math.min(bitrate, allowed) };
}

export async function closeLowStream(client: OrvanaRTCClient): Promise<void> {
  const low = client._lowStream;
  if (!low) return;
  await low.closeP2PConnection();
  // During the wait another low stream may have taken the place of this one; its fields must not
  // be cleared.
  if (client._lowStream !== low) return;
  client._lowStream = undefined;
  if (client._highStream) client._highStream.lowStreamConnection = undefined;
}

export const setLowStreamParameter = (client: OrvanaRTCClient, parameter: LowStreamParameter): void =>
  reported(client, 'SET_LOW_STREAM_PARAMETER', [parameter], () => {
    client._lowStreamParameter = { ...parameter };
  });

function reportSwitch({ _sessionId }: OrvanaRTCClient, isdual: boolean, succ: boolean): void {
  // Without a session there is nothing to attach the report to.
  if (_sessionId) reporter.streamSwitch(_sessionId, { isdual, succ });
}

export const enableDualStream = (client: OrvanaRTCClient): Promise<void> =>
  reported(client, 'ENABLE_DUAL_STREAM', undefined, async () => {
    if (!CapabilityFlags.supportDualStream) {
      reportSwitch(client, true, false);
      throw new OrvanaRTCError(ErrorCode.NOT_SUPPORTED, 'Your browser is not support dual stream');
    }
    if (client._isDualStreamEnabled)
      throw new OrvanaRTCError(ErrorCode.INVALID_OPERATION, 'Dual stream is already enabled');
    const high = client._highStream;
    const video = high?.connectionState === 'connected' && high.videoTrack;
    try {
      // Without a connected high stream only the wish is recorded, and completeDualStream
      // publishes the low one later.
      if (video) await publishLowStream(client, video);
    } catch (error) {
      reportSwitch(client, true, false);
      throw error;
    }
    client._isDualStreamEnabled = true;
    reportSwitch(client, true, true);
    logger.info(`[${client._clientId}] enable dual stream`);
  });

export const disableDualStream = (client: OrvanaRTCClient): Promise<void> =>
  reported(client, 'DISABLE_DUAL_STREAM', undefined, async () => {
    try {
      // Resolves at once if there is no low stream. A failure leaves the wish switched on.
      await closeLowStream(client);
    } catch (error) {
      reportSwitch(client, false, false);
      throw error;
    }
    client._isDualStreamEnabled = false;
    reportSwitch(client, false, true);
    logger.info(`[${client._clientId}] disable dual stream`);
  });
