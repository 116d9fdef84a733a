/** What the tests of this folder share: tracks as the factory makes them, and a look at what they give. */
import { vi } from 'vitest';
import { CapabilityFlags, logger, LogLevel, type AudioEncoderConfiguration } from '../../foundation';
import {
  buildCameraConstraints,
  buildMicrophoneConstraints,
  CameraVideoTrack,
  getAudioContext,
  getUserMediaWithRetry,
  LocalAudioTrack,
  MicrophoneAudioTrack,
  newTrackId,
  type CameraOptions,
  type LocalTrack,
  type MicrophoneOptions,
} from '..';

// The capability probe of the factory finds this in every browser that the tests run in.
CapabilityFlags.webAudioMediaStreamDest = true;
logger.setLogLevel(LogLevel.NONE);

/** Devices, connections and a busy machine take their time; nothing here is about how much. */
export const PATIENT = { timeout: 10_000 };

const opened: LocalTrack[] = [];
const remember = <T extends LocalTrack>(track: T): T => {
  opened.push(track);
  return track;
};

export function closeAll(): void {
  for (const track of opened.splice(0)) track.close();
  document.body.replaceChildren();
}

/** Other sizes are for the last camera alone: the pages of all test files share the first one, and its size. */
export async function openCamera(
  options: CameraOptions = { encoderConfig: '480p_1' },
): Promise<CameraVideoTrack> {
  const constraints = buildCameraConstraints(options);
  const stream = await getUserMediaWithRetry({ video: constraints }, 'test');
  const [track] = stream.getVideoTracks() as [MediaStreamTrack];
  return remember(new CameraVideoTrack(track, options, constraints, undefined, undefined, newTrackId()));
}

export async function openMicrophone(options: MicrophoneOptions = {}): Promise<MicrophoneAudioTrack> {
  const constraints = buildMicrophoneConstraints(options);
  const stream = await getUserMediaWithRetry({ audio: constraints }, 'test');
  const [track] = stream.getAudioTracks() as [MediaStreamTrack];
  return remember(new MicrophoneAudioTrack(track, options, constraints, newTrackId()));
}

/** A steady tone, half as loud as can be. */
export function openTone(encoderConfig?: AudioEncoderConfiguration): LocalAudioTrack {
  const context = getAudioContext();
  const [tone, half, out] = [
    context.createOscillator(),
    context.createGain(),
    context.createMediaStreamDestination(),
  ];
  half.gain.value = 0.5;
  tone.connect(half).connect(out);
  tone.start();
  return remember(new LocalAudioTrack(out.stream.getAudioTracks()[0] as MediaStreamTrack, encoderConfig));
}

/** Every media track that the browser hands out from now on: none may be left running. */
export function watchCaptures(): { live(): MediaStreamTrack[] } {
  const { mediaDevices } = navigator;
  const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices);
  const captured: MediaStreamTrack[] = [];
  vi.spyOn(mediaDevices, 'getUserMedia').mockImplementation(async (request) => {
    const stream = await getUserMedia(request);
    captured.push(...stream.getTracks());
    return stream;
  });
  return { live: () => captured.filter(({ readyState }) => readyState === 'live') };
}

/** An element of the page with a size, as a video tile is. */
export function makeSlot(): HTMLElement {
  const slot = document.createElement('div');
  Object.assign(slot.style, { width: '320px', height: '180px' });
  document.body.append(slot);
  return slot;
}

/** Sends a track through a pair of connections in this page and gives what arrives. */
export async function sendThroughPeers(track: MediaStreamTrack) {
  const [sender, receiver] = [new RTCPeerConnection(), new RTCPeerConnection()];
  sender.onicecandidate = ({ candidate }) => void receiver.addIceCandidate(candidate ?? undefined);
  receiver.onicecandidate = ({ candidate }) => void sender.addIceCandidate(candidate ?? undefined);
  const rtpSender = sender.addTrack(track, new MediaStream([track]));
  const arrived = new Promise<MediaStreamTrack>((resolve) => {
    receiver.ontrack = (event) => resolve(event.track);
  });
  await sender.setLocalDescription();
  await receiver.setRemoteDescription(sender.localDescription as RTCSessionDescription);
  await receiver.setLocalDescription();
  await sender.setRemoteDescription(receiver.localDescription as RTCSessionDescription);
  const close = () => {
    sender.close();
    receiver.close();
  };
  return { received: await arrived, rtpSender, close };
}
