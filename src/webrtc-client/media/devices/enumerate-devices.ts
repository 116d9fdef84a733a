import { ErrorCode, errorText, logger, OrvanaRTCError } from '../../foundation';
import { toCaptureError } from '../capture/capture-error';
import { mediaDevices } from '../capture/media-devices';

async function list(): Promise<MediaDeviceInfo[]> {
  const devices = mediaDevices();
  try {
    return await devices.enumerateDevices();
  } catch (failure) {
    throw new OrvanaRTCError(ErrorCode.ENUMERATE_DEVICES_FAILED, errorText(failure));
  }
}

/** A device without a label is one that the user hasn't allowed yet. */
const hasUnnamed = (devices: MediaDeviceInfo[], kind: MediaDeviceKind) =>
  devices.some((device) => device.kind === kind && !device.label);

/** Asks for the devices, and lists them while they are open: some browsers hide the names again after that. */
async function listWithPermission(request: MediaStreamConstraints): Promise<MediaDeviceInfo[]> {
  const stream = await mediaDevices().getUserMedia(request);
  try {
    return await list();
  } finally {
    for (const track of stream.getTracks()) track.stop();
  }
}

/**
 * The browser's devices. It keeps their names and ids back until the user has allowed a capture of
 * that kind; unless told to skip that, this asks for one and ends it at once.
 */
export async function enumerateDevices(
  audio: boolean,
  video: boolean,
  skipPermissionCheck = false,
): Promise<MediaDeviceInfo[]> {
  const devices = await list();
  const missing = {
    audio: audio && hasUnnamed(devices, 'audioinput'),
    video: video && hasUnnamed(devices, 'videoinput'),
  };
  if (skipPermissionCheck || !(missing.audio || missing.video)) return devices;
  try {
    return await listWithPermission(missing);
  } catch (failure) {
    const error = toCaptureError(failure);
    if (error.code === ErrorCode.PERMISSION_DENIED) error.throw();
    // A device that another program holds can't be opened, but it is there.
    logger.warning('can not get the names of all devices', error.toString());
    return devices;
  }
}
