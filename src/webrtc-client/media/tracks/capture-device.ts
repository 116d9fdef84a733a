import { ErrorCode, errorText, logger, OrvanaRTCError, type MediaKind } from '../../foundation';
import type { AudioConstraints, VideoConstraints } from '../capture/constraints';
import { getUserMediaWithRetry } from '../capture/get-user-media';
import { getDeviceManager } from '../devices/device-manager';
import type { LocalTrack } from './local-track';

/** Opens a device for a track. `tag` names the track in the log. */
export async function captureTrack(
  kind: MediaKind,
  constraints: AudioConstraints | VideoConstraints,
  tag: string,
): Promise<MediaStreamTrack> {
  const stream = await getUserMediaWithRetry({ [kind]: constraints }, tag);
  const track = stream.getTracks().find((candidate) => candidate.kind === kind);
  if (!track) throw new OrvanaRTCError(ErrorCode.UNEXPECTED_ERROR, 'can not find track in media stream');
  return track;
}

/** Whoever closed or disabled the track while the device was opening wants the device off. */
async function putInPlace(track: LocalTrack, capture: MediaStreamTrack): Promise<void> {
  if (track._isClosed || !track._isWanted) return capture.stop();
  await track._updateOriginMediaStreamTrack(capture, true);
}

/**
 * Releases the device that runs, for many can't be open beside another, and opens the wanted one.
 * When that fails the earlier device comes back and the failure goes to the caller.
 */
export async function switchCapture(
  track: LocalTrack,
  wanted: () => Promise<MediaStreamTrack>,
  earlier: () => Promise<MediaStreamTrack>,
): Promise<void> {
  track._originMediaStreamTrack.stop();
  let capture: MediaStreamTrack;
  try {
    capture = await wanted();
  } catch (error) {
    logger.error(`[track-${track.getTrackId()}] setDevice failed`, errorText(error));
    // The first failure is the one that the caller can do something about; the second is in the log.
    await earlier()
      .then((back) => putInPlace(track, back))
      .catch(() => {});
    throw error;
  }
  await putInPlace(track, capture);
}

/** What a disabled track opens: the device that it had, or any other when that one was unplugged. */
export async function constraintsToReopen<C extends AudioConstraints>(
  { deviceId, ...constraints }: C,
  name: string,
): Promise<Omit<C, 'deviceId'>> {
  const manager = getDeviceManager();
  const exact = (deviceId as { exact: string } | undefined)?.exact ?? manager.searchDeviceIdByName(name);
  const isPresent = exact && (await manager.getDeviceById(exact).catch(() => null));
  return isPresent ? { ...constraints, deviceId: { exact } } : constraints;
}

/** Opens the device of a track that is being enabled; a failure leaves no device running. */
export async function reopenCapture(track: LocalTrack, open: () => Promise<MediaStreamTrack>): Promise<void> {
  const capture = await open();
  try {
    await putInPlace(track, capture);
  } catch (error) {
    capture.stop();
    throw error;
  }
  if (track._isClosed) throw new OrvanaRTCError(ErrorCode.INVALID_OPERATION, 'track is closed');
}
