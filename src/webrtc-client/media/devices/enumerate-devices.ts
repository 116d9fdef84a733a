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

interface Kinds {
  audio: boolean;
  video: boolean;
}

/**
 * Opens a device of each kind, one question to the user for both. One that another program holds can't
 * be opened, and must not hide the names of the other kind.
 */
async function open(kinds: Kinds, opened: MediaStream[]): Promise<void> {
  try {
    opened.push(await mediaDevices().getUserMedia({ ...kinds }));
  } catch (failure) {
    const error = toCaptureError(failure);
    if (error.code === ErrorCode.PERMISSION_DENIED) error.throw();
    logger.warning('can not get the names of all devices', error.toString());
    if (!kinds.audio || !kinds.video) return;
    await open({ audio: true, video: false }, opened);
    await open({ audio: false, video: true }, opened);
  }
}

/** Lists the devices while they are open: some browsers hide the names again after that. */
async function listOpened(kinds: Kinds): Promise<MediaDeviceInfo[]> {
  const opened: MediaStream[] = [];
  try {
    await open(kinds, opened);
    return await list();
  } finally {
    for (const track of opened.flatMap((stream) => stream.getTracks())) track.stop();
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
  const isComplete = !missing.audio && !missing.video;
  return skipPermissionCheck || isComplete ? devices : listOpened(missing);
}
