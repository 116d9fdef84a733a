/*
 * Checks which pushes the others get when a user's streams change, and what a newcomer is told of
 * a user, order included.
 */
import { expect, it } from 'vitest';
import { changes, introduction } from './announcements';

const BOTH = { audio: true, video: true };
const SOUND = { audio: true, video: false };
const CAMERA = { audio: false, video: true };

// From SOUND to CAMERA, audio is lost and gives MUTE_AUDIO, while video is new and gives both
// UNMUTE_VIDEO and ON_ADD_VIDEO_STREAM. Audio comes first, as in KINDS.
it.each([
  ['begins', null, BOTH, ['UNMUTE_AUDIO', 'ON_ADD_AUDIO_STREAM', 'UNMUTE_VIDEO', 'ON_ADD_VIDEO_STREAM']],
  ['switches the camera off', BOTH, SOUND, ['MUTE_VIDEO']],
  ['switches the camera on', SOUND, BOTH, ['UNMUTE_VIDEO', 'ON_ADD_VIDEO_STREAM']],
  ['changes one for the other', SOUND, CAMERA, ['MUTE_AUDIO', 'UNMUTE_VIDEO', 'ON_ADD_VIDEO_STREAM']],
  ['ends', SOUND, null, ['ON_REMOVE_STREAM']],
  ['changes nothing', BOTH, BOTH, []],
  ['ends what never began', null, null, []],
])('tells the others when a user %s', (_what, before, after, told) => {
  expect(changes(5, before, after).map(([type]) => type)).toEqual(told);
});

it('introduces a user with both mute states before his streams, and without them when he sends nothing', () => {
  expect(introduction(5, SOUND)).toEqual([
    ['ON_USER_ONLINE', { uid: 5, uint_id: 5 }],
    ['UNMUTE_AUDIO', { uid: 5 }],
    ['MUTE_VIDEO', { uid: 5 }],
    ['ON_ADD_AUDIO_STREAM', { uid: 5, uint_id: 5 }],
  ]);
  // Null means no stream at all, so there is no mute state to tell either.
  expect(introduction(5, null)).toEqual([['ON_USER_ONLINE', { uid: 5, uint_id: 5 }]]);
});
