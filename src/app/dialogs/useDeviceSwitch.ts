import { useRoomContext, useStreamListContext } from '../../stores';

/** Turns somebody's camera or microphone off or on. Nothing happens to a user without a stream. */
export function useDeviceSwitch() {
  const { userUuid } = useRoomContext().roomInfo;
  const { streamList, muteVideo, unmuteVideo, muteAudio, unmuteAudio } = useStreamListContext();
  return async (device: 'camera' | 'mic', uid: string): Promise<void> => {
    const stream = streamList.find(({ userInfo }) => userInfo.userUuid === uid);
    if (!stream) return;
    const camera = stream.hasVideo ? muteVideo : unmuteVideo;
    const microphone = stream.hasAudio ? muteAudio : unmuteAudio;
    await (device === 'camera' ? camera : microphone)(uid, uid === userUuid);
  };
}
