import type { SceneStore } from '../scene';

const DEVICES = {
  camera: { isOn: 'hasVideo', mute: 'muteVideo', unmute: 'unmuteVideo' },
  mic: { isOn: 'hasAudio', mute: 'muteAudio', unmute: 'unmuteAudio' },
} as const;

/**
 * Turns somebody's camera or microphone off or on. One that is missing counts as off: it is tried again.
 * Nothing happens to a user without a stream.
 */
export async function switchDevice(
  sceneStore: SceneStore,
  device: keyof typeof DEVICES,
  userUuid: string,
): Promise<void> {
  const stream = sceneStore.sentStreams.find(({ userInfo }) => userInfo.userUuid === userUuid);
  if (!stream) return;
  const { isOn, mute, unmute } = DEVICES[device];
  await sceneStore[stream[isOn] ? mute : unmute](userUuid);
}
