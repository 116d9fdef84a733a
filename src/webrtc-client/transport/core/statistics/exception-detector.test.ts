/*
 * Feeds the detector with made-up samples and compares the exceptions it emits. No clock is
 * involved: five samples of a check make one block, so five calls stand for five seconds.
 */
import { beforeEach, expect, test } from 'vitest';
import {
  defaultLocalAudioStats,
  defaultLocalVideoStats,
  defaultRemoteAudioStats,
  defaultRemoteVideoStats,
} from '../../../foundation';
import type { LocalVideoTrack } from '../../../media';
import { StatsExceptionDetector } from './exception-detector';

let told: [code: number, name: string, uid: unknown][];
let detector: StatsExceptionDetector;
beforeEach(() => {
  told = [];
  detector = new StatsExceptionDetector();
  detector.on('exception', (...exception) => told.push(exception));
});

/**
 * The bitrate of 1 keeps the second audio check normal, so only the level can raise an exception.
 */
const hear = (...levels: number[]) =>
  levels.forEach((sendVolumeLevel) =>
    detector.setLocalAudioStats(11, { ...defaultLocalAudioStats(), sendBitrate: 1, sendVolumeLevel }),
  );

test('trouble is told once when it lasts five seconds, and once when it is over', () => {
  // The single 9 makes the whole block normal.
  hear(0, 0, 0, 9, 0);
  expect(told).toEqual([]);
  // Two silent blocks follow, but only the first changes the state. The 7 later ends the trouble
  // with code 2001 + 2000 = 4001.
  hear(0, 0, 0, 0, 0);
  hear(0, 0, 0, 0, 0);
  expect(told).toEqual([[2001, 'AUDIO_INPUT_LEVEL_TOO_LOW', 11]]);
  hear(0, 0, 7, 0, 0);
  expect(told.slice(1)).toEqual([[4001, 'AUDIO_INPUT_LEVEL_TOO_LOW_RECOVER', 11]]);
});

test.each([
  [15, 4, 1, [1001]],
  [15, 5, 5, []],
  [8, 1, 1, [1001]],
  [8, 0, 1, []],
  [10, 0.5, 1, []],
  [undefined, 30, 1, [1002]],
  [undefined, 30, 0, []],
  [undefined, 5, 1, []],
])(
  'a camera set to %s that gives %s frames, of which %s are sent',
  (frameRate, captureFrameRate, sent, codes) => {
    // The input check reads nothing of the track but this frame rate.
    const track = { _encoderConfig: { frameRate } } as LocalVideoTrack;
    const stats = { ...defaultLocalVideoStats(), sendBitrate: 1, captureFrameRate, sendFrameRate: sent };
    for (let second = 0; second < 5; second++) detector.setLocalVideoStats(11, track, stats);
    expect(told.map(([code]) => code)).toEqual(codes);
  },
);

test('one user who can be seen speaks for all, and silence is trouble only while sound arrives', () => {
  const video = (uid: number, decodeFrameRate: number) =>
    detector.setRemoteVideoStats(uid, { ...defaultRemoteVideoStats(), receiveBitrate: 1, decodeFrameRate });
  const audio = (receiveBitrate: number) =>
    detector.setRemoteAudioStats(22, { ...defaultRemoteAudioStats(), receiveBitrate });
  // Both users share one state, so five rounds give ten video samples, two blocks, each with a
  // normal one from user 33.
  for (let second = 0; second < 5; second++) {
    video(22, 0);
    video(33, 15);
    audio(0);
  }
  expect(told).toEqual([]);
  // Now user 22 fills a block alone, and sound arrives at level 0.
  for (let second = 0; second < 5; second++) {
    video(22, 0);
    audio(1);
  }
  expect(told.map(([code]) => code)).toEqual([1005, 2002]);
});
