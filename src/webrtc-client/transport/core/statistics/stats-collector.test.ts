/*
 * Runs the collector against made-up connections under fake timers, so that each advanced second
 * is exactly one update. `fake` gives a connection with replaceable numbers, and `receive` adds a
 * remote user whose counters grow second by second. The tests cover the running totals, the
 * fallbacks to the track and the figures that the gateway pushes.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RemoteAudioTrack, RemoteVideoTrack } from '../../../media';
import type { PeerConnectionWrapper } from '../peer/peer-connection';
import {
  emptyAudioRecv,
  emptyResult,
  emptyVideoRecv,
  emptyVideoSend,
  type StatsFilterResult,
} from './result';
import { StatsCollector } from './stats-collector';

// The clock starts 1000 ms after the `startTime` used in `receive`, which is the elapsed time
// expected further down.
beforeEach(() => vi.useFakeTimers({ now: 10_000 }));
afterEach(() => vi.useRealTimers());

/** A connection whose numbers the test writes. */
function fake(connectionId: string) {
  // `getStats` reads through this holder, so a test can swap the whole sample later.
  const numbers: { stats: StatsFilterResult } = { stats: emptyResult() };
  // The collector doesn't check the picture for freezes unless `videoIsReady` is true.
  const pc = { getStats: () => numbers.stats, _statsFilter: { videoIsReady: true } };
  return { connectionId, numbers, pc: pc as unknown as PeerConnectionWrapper, getUserId: () => 22 };
}

function receive(collector: StatsCollector) {
  // Read by the track at every update, so `pass` can silence it after the connection was added.
  let isSilent = false;
  const audioTrack = { _isFreeze: () => isSilent, getVolumeLevel: () => 0.5 } as RemoteAudioTrack;
  const user = {
    uid: 22,
    _uintid: 22,
    audioTrack,
    videoTrack: {} as RemoteVideoTrack,
  };
  const connection = {
    ...fake('sub'),
    startTime: 9000,
    user,
    subscribeOptions: { audio: true, video: true },
  };
  collector.addRemoteConnection(connection);
  return {
    connection,
    /** Seconds in which this many bytes and frames arrive. */
    pass(seconds: number, bytes: number, frames: number, silent = false) {
      isSilent = silent;
      for (let second = 0; second < seconds; second++) {
        // The lists are empty in the first round, so both counters start from 0.
        const {
          audioRecv: [audio],
          videoRecv: [video],
        } = connection.numbers.stats;
        // A new object each second: the collector keeps the last sample for its freeze check, and
        // changing that one in place would make old and new equal.
        connection.numbers.stats = {
          ...emptyResult(),
          audioRecv: [
            {
              ...emptyAudioRecv(),
              codec: 'opus',
              packets: 9,
              packetsLost: 1,
              bytes: (audio?.bytes ?? 0) + bytes,
            },
          ],
          videoRecv: [{ ...emptyVideoRecv(), framesDecodeCount: (video?.framesDecodeCount ?? 0) + frames }],
        };
        // The numbers must be in place before this, as the update fires within it.
        vi.advanceTimersByTime(1000);
      }
    },
  };
}

test('received media is summed up second by second', () => {
  const collector = new StatsCollector('c');
  expect(collector.getRemoteAudioTrackStats('sub')).toMatchObject({ publishDuration: -1, totalDuration: 0 });
  const { pass } = receive(collector);
  // One record has nothing to compare with, so the bitrate is still 0. One packet lost beside 9
  // received makes the rate 1 / 10.
  pass(1, 100, 15);
  expect(collector.getRemoteAudioTrackStats('sub')).toMatchObject({
    codecType: 'opus',
    receiveBitrate: 0,
    receiveLevel: 16_384,
    packetLossRate: 0.1,
    totalDuration: 1,
  });
  // Brings the count to 18 records, past the first ten in which sound can't count as frozen.
  pass(17, 100, 15);
  pass(3, 100, 0, true);
  // Sound counts a frozen second one record later than picture.
  const expected = { totalDuration: 21, totalFreezeTime: 3, receiveBitrate: 800 };
  expect(collector.getRemoteAudioTrackStats('sub')).toMatchObject({ ...expected, freezeRate: 2 / 21 });
  expect(collector.getRemoteVideoTrackStats('sub')).toMatchObject({ totalFreezeTime: 3, freezeRate: 3 / 21 });
  // The byte counter falls here, and the bitrate must come out as 0, not negative.
  pass(1, -1000, 15);
  expect(collector.getRemoteAudioTrackStats('sub').receiveBitrate).toBe(0);
});

test('sent video falls back to what the track knows of itself', () => {
  const collector = new StatsCollector('c');
  const videoTrack = { _videoWidth: 640, _videoHeight: 480, _encoderConfig: { bitrateMax: 400 } };
  const connection = { ...fake('pub'), videoTrack: videoTrack as never };
  collector.addLocalConnection(connection);
  // The sample has no frame sizes, so those expected below can only come from the track.
  connection.numbers.stats.videoSend.push({ ...emptyVideoSend(), bytes: 50, codec: 'VP8' });
  vi.advanceTimersByTime(1000);
  const size = { captureResolutionWidth: 640, sendResolutionHeight: 480 };
  // The encoder's 400 is in kilobits, the record in bits per second.
  const bitrates = { targetSendBitrate: 400_000, sendBitrate: 0 };
  expect(collector.getLocalVideoTrackStats('pub')).toMatchObject({ ...size, ...bitrates, codecType: 'VP8' });
  expect(collector.getRTCStats()).toMatchObject({ SendBytes: 50, UserCount: 1, RTT: 0, Duration: 0 });
  collector.removeConnection('pub');
  // Removing the last connection must stop the interval as well.
  expect(vi.getTimerCount()).toBe(0);
});

test("the gateway's numbers complete the records, and each user's durations are told once", () => {
  const collector = new StatsCollector('c');
  const { pass } = receive(collector);
  const durations: unknown[] = [];
  collector.onUploadPublishDuration = (...duration) => durations.push(duration);
  const delay = {
    peer_uid: 22,
    B_ad: 7,
    B_vd: 8,
    B_ed: 9,
    B_punq: 2,
    B_pdnq: 0,
    B_ppad: 500,
    B_ppvd: 600,
    B_st: 0 as const,
  };
  const traffic = { B_unq: 1, B_dnq: 1, B_acd: 5, timestamp: performance.now() };
  // An entry without the video duration must neither be told nor marked as told.
  const { B_ppvd: _missing, ...half } = delay;
  collector.updateTrafficStats({ ...traffic, peer_delay: [half as typeof delay] });
  expect(durations).toEqual([]);
  collector.updateTrafficStats({ ...traffic, peer_delay: [delay] });
  // The same user again, to show that the callback isn't called a second time.
  collector.updateTrafficStats({ ...traffic, peer_delay: [delay] });
  // The last number is the clock's 10,000 less the start at 9000.
  expect(durations).toEqual([[22, 500, 600, 1000]]);
  pass(1, 100, 15);
  // The gateway's 600 ms have aged by the one second that has passed since.
  expect(collector.getRemoteVideoTrackStats('sub')).toMatchObject({
    end2EndDelay: 8,
    transportDelay: 9,
    publishDuration: 1600,
  });
  expect(collector.getRemoteNetworkQualityStats('sub')).toEqual({
    uplinkNetworkQuality: 2,
    downlinkNetworkQuality: 0,
  });
  // The client and one peer make 2 users; `B_acd` of 5 is doubled to 10.
  expect(collector.getRTCStats()).toMatchObject({ UserCount: 2, RTT: 10 });
});
