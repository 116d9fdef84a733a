import type { PeerState, ServerPushType } from '../../../wire/rtc';

/** A user's state in the words of the pushes that would have brought it about, in their order. */
export function pushesOf(peer: PeerState): [type: ServerPushType, message: object][] {
  const { uid, uint_id } = peer;
  const stream = { uid, uint_id };
  return [
    ['ON_USER_ONLINE', stream],
    [peer.audio_mute ? 'MUTE_AUDIO' : 'UNMUTE_AUDIO', { uid }],
    [peer.video_mute ? 'MUTE_VIDEO' : 'UNMUTE_VIDEO', { uid }],
    [peer.audio_enable_local ? 'ENABLE_LOCAL_AUDIO' : 'DISABLE_LOCAL_AUDIO', { uid }],
    [peer.video_enable_local ? 'ENABLE_LOCAL_VIDEO' : 'DISABLE_LOCAL_VIDEO', { uid }],
    ...(!peer.audio && !peer.video ? [['ON_REMOVE_STREAM', stream] as const] : []),
    ...(peer.audio ? [['ON_ADD_AUDIO_STREAM', { ...stream, audio: true }] as const] : []),
    ...(peer.video ? [['ON_ADD_VIDEO_STREAM', { ...stream, video: true }] as const] : []),
  ] as [ServerPushType, object][];
}
