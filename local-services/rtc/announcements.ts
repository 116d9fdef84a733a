import type { PeerState, ServerPushes, ServerPushType } from '../../src/wire/rtc';
import { KINDS, type Kind, type Kinds } from './kinds';

export type Push = { [K in ServerPushType]: [type: K, message: ServerPushes[K]] }[ServerPushType];

const NAMES = {
  audio: { mute: 'MUTE_AUDIO', unmute: 'UNMUTE_AUDIO', add: 'ON_ADD_AUDIO_STREAM' },
  video: { mute: 'MUTE_VIDEO', unmute: 'UNMUTE_VIDEO', add: 'ON_ADD_VIDEO_STREAM' },
} as const;

/** Without "unmute", someone who had switched off everything would stay invisible with his camera on. */
const starts = (uid: number, kind: Kind): Push[] => [
  [NAMES[kind].unmute, { uid }],
  [NAMES[kind].add, { uid, uint_id: uid }],
];

/** What the others are told when a user's stream changes; null is no stream at all. */
export function changes(uid: number, before: Kinds | null, after: Kinds | null, isNew = false): Push[] {
  if (!after) return before ? [['ON_REMOVE_STREAM', { uid, uint_id: uid }]] : [];
  return KINDS.flatMap((kind): Push[] => {
    if (after[kind]) return isNew || !before?.[kind] ? starts(uid, kind) : [];
    return before?.[kind] ? [[NAMES[kind].mute, { uid }]] : [];
  });
}

/** A user as somebody learns of him who has just joined. Both mute states come before any stream. */
export function introduction(uid: number, sending: Kinds | null): Push[] {
  const online: Push = ['ON_USER_ONLINE', { uid, uint_id: uid }];
  if (!sending) return [online];
  return [
    online,
    ...KINDS.map((kind): Push => [NAMES[kind][sending[kind] ? 'unmute' : 'mute'], { uid }]),
    ...KINDS.filter((kind) => sending[kind]).map((kind): Push => [NAMES[kind].add, { uid, uint_id: uid }]),
  ];
}

/** The same as one record, for somebody who comes back. */
export const peerState = (uid: number, sending: Kinds | null): PeerState => ({
  uid,
  uint_id: uid,
  audio_mute: !!sending && !sending.audio,
  video_mute: !!sending && !sending.video,
  audio_enable_local: true,
  video_enable_local: true,
  audio: !!sending?.audio,
  video: !!sending?.video,
});
