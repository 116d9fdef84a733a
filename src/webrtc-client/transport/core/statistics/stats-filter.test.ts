/*
 * Feeds the statistics readers with hand-made browser reports and checks the figures they derive.
 * The standard reader is driven through `pass`, which swaps the reports, lets the faked clock run
 * over one or more samples and returns the latest result. The clock has to be faked before a
 * reader is built, because its constructor already schedules the first sample. Counts in the
 * reports are running totals, so what matters is how they differ between two passes.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStatsFilter } from './create-stats-filter';
import { FallbackStatsFilter } from './fallback-stats-filter';
import { LegacyStatsFilter } from './legacy-stats-filter';
import { StandardStatsFilter } from './standard-stats-filter';

beforeEach(() => vi.useFakeTimers({ now: 10_000 }));
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

type Reports = Record<string, unknown>[];
const mapOf = (reports: Reports) => new Map(reports.map((report) => [report.id, report]));

/** A filter over reports that the test changes; `pass` lets a quarter of a second go by. */
function standardFilter() {
  let reports: Reports = [];
  const pc = { getStats: () => Promise.resolve(mapOf(reports)) } as unknown as RTCPeerConnection;
  // Eight samples of 250 ms make a window of 2 s for losses, and two samples without a new frame
  // reach the freeze limit.
  const options = { updateInterval: 250, lossRateInterval: 8, freezeRateLimit: 500 };
  const filter = new StandardStatsFilter(pc, options);
  const pass = async (next: Reports, times = 1) => {
    reports = next;
    // The async variant lets the promises of a sample settle between timers. A sample schedules
    // the next one only when it is done, so `times` of 4 gives four samples in one second.
    await vi.advanceTimersByTimeAsync(250 * times);
    return filter.getStats();
  };
  return { filter, pass };
}

const video = (framesDecoded: number) => [
  {
    id: 'v',
    type: 'inbound-rtp',
    kind: 'video',
    ssrc: 5,
    codecId: 'c',
    packetsReceived: 90,
    packetsLost: 10,
    framesDecoded,
    frameWidth: 640,
    frameHeight: 480,
    framesPerSecond: 15,
  },
  { id: 'c', type: 'codec', mimeType: 'video/VP8' },
];

test.each([
  ['Chrome/75.0', LegacyStatsFilter],
  ['Chrome/76.0', StandardStatsFilter],
  ['Firefox/140.0', StandardStatsFilter],
  ['Other', FallbackStatsFilter],
])('%s has the statistics that its reader knows', (userAgent, variant) => {
  vi.stubGlobal('navigator', { userAgent });
  vi.stubGlobal('RTCStatsReport', Map);
  const getStats = () => (userAgent === 'Other' ? undefined : Promise.resolve(new Map()));
  const filter = createStatsFilter({ getStats } as unknown as RTCPeerConnection);
  expect(filter.constructor).toBe(variant);
  filter.destroy();
  // The constructor left a timer waiting; once destroyed, the reader must not sample again.
  expect(vi.getTimerCount()).toBe(0);
});

test('received video: the first picture with its size, then frame rate and losses', async () => {
  const { filter, pass } = standardFilter();
  const first = vi.fn<(width: number, height: number) => void>();
  filter.onFirstVideoDecoded = first;
  expect((await pass(video(0))).videoRecv[0]).toMatchObject({ codec: 'VP8', decodeFrameRate: 0 });
  expect(first).not.toHaveBeenCalled();
  // A frame rate is taken anew after 800 ms at the earliest. These samples come 250, 500, 750 and
  // 1000 ms after the first, so the fourth one counts: 15 frames in 1 s.
  const result = await pass(video(15), 4);
  expect(first.mock.calls).toEqual([[640, 480]]);
  expect(result.videoRecv[0]).toMatchObject({
    decodeFrameRate: 15,
    receivedFrame: { width: 640, frameRate: 15 },
  });
  // The totals stayed at 90 and 10, so nothing was lost in between. The next pass adds 90 received
  // and 10 lost packets: 10 / 100 = 0.1.
  expect(result.recvPacketLossRate).toBe(0);
  expect(await pass([{ ...video(15)[0], packetsReceived: 180, packetsLost: 20 }])).toMatchObject({
    recvPacketLossRate: 0.1,
  });
});

test('a stall counts as a whole when it is over, but not the wait for the first picture', async () => {
  const { filter, pass } = standardFilter();
  await pass(video(0), 4);
  // Repeats the old count in all samples but the last, which has one frame more, so the wait since
  // the previous new frame grows by 250 ms for each of `times`.
  const stall = async (times: number, from: number) => {
    await pass(video(from), times - 1);
    const {
      videoRecv: [stats],
    } = await pass(video(from + 1));
    return [stats?.framesDecodeInterval, stats?.framesDecodeFreezeTime];
  };
  // The elements are evaluated in order, so readiness is read before and after the first frame.
  // That frame comes 1000 ms after the first sample: the wait sets the interval but adds no freeze
  // time.
  expect([filter.videoIsReady, await stall(1, 0), filter.videoIsReady]).toEqual([false, [1000, 0], true]);
  expect(await stall(1, 1)).toEqual([250, 0]);
  expect(await stall(3, 2)).toEqual([750, 750]);
  expect(await stall(4, 3)).toEqual([1000, 1750]);
  // The count falls from 4 to 0: the interval starts over, while the freeze time of 750 + 1000 ms
  // stays.
  const {
    videoRecv: [restarted],
  } = await pass(video(0));
  expect(restarted).toMatchObject({ framesDecodeInterval: 0, framesDecodeFreezeTime: 1750 });
});

test('a stream that names no source takes the one of its kind', async () => {
  // The audio source is listed first, so simply taking the first source would give the video a
  // wrong one.
  const { videoSend, audioSend } = await standardFilter().pass([
    { id: 'm', type: 'media-source', kind: 'audio', audioLevel: 0.5 },
    { id: 'c', type: 'media-source', kind: 'video', width: 320, height: 240, framesPerSecond: 15 },
    { id: 'a', type: 'outbound-rtp', kind: 'audio' },
    { id: 'v', type: 'outbound-rtp', kind: 'video' },
  ]);
  expect(videoSend[0]?.inputFrame).toEqual({ width: 320, height: 240, frameRate: 15 });
  expect(audioSend[0]?.inputLevel).toBe(0.5);
});

test('sent media: what the camera gives, what leaves, and what the other side misses', async () => {
  const { pass } = standardFilter();
  const sent = (seconds: number) => [
    { id: 'm', type: 'media-source', kind: 'video', width: 1280, height: 720, framesPerSecond: 30 },
    {
      id: 'o',
      type: 'outbound-rtp',
      kind: 'video',
      mediaSourceId: 'm',
      remoteId: 'r',
      frameWidth: 640,
      frameHeight: 360,
      framesPerSecond: 15,
      bytesSent: 50_000 * seconds,
      retransmittedBytesSent: 5000 * seconds,
      packetsSent: 100 * seconds,
      framesEncoded: 15 * seconds,
      totalEncodeTime: 0.06 * seconds,
      qualityLimitationReason: 'cpu',
    },
    { id: 'r', type: 'remote-inbound-rtp', packetsLost: 5 * seconds, roundTripTime: 0.04 },
    { id: 'p', type: 'candidate-pair', currentRoundTripTime: 0.03, availableOutgoingBitrate: 9 },
    { id: 't', type: 'transport', selectedCandidatePairId: 'p' },
  ];
  await pass(sent(1));
  const result = await pass(sent(2), 4);
  // One second adds 50,000 bytes, 5000 of them sent again: 45,000 * 8 = 360,000 bits and 5000 * 8
  // = 40,000 bits. Of 100 more packets 5 are lost. The round trip here is the selected pair's 0.03
  // s; the track's own 40 ms comes from the remote report.
  expect(result).toMatchObject({
    bitrate: { actualEncoded: 360_000, retransmit: 40_000 },
    sendPacketLossRate: 0.05,
    rtt: 30,
    sendBandwidth: 9,
  });
  expect(result.videoSend[0]).toMatchObject({
    inputFrame: { width: 1280, height: 720, frameRate: 30 },
    sentFrame: { width: 640, height: 360, frameRate: 15 },
    adaptionChangeReason: 'cpu',
    rttMs: 40,
    packetsLost: 10,
  });
  expect(result.videoSend[0]?.avgEncodeMs).toBeCloseTo(4);
});

test('reports of old browsers hold the same in texts', () => {
  const pc = {} as RTCPeerConnection;
  const filter = new LegacyStatsFilter(pc, {
    updateInterval: 250,
    lossRateInterval: 8,
    freezeRateLimit: 500,
  });
  const result = filter.processSSRCStats([
    { id: 'ssrc_1_send', mediaType: 'audio', googRtt: '20', audioInputLevel: '32767' },
    {
      id: 'ssrc_2_send',
      mediaType: 'video',
      googRtt: '30',
      googFrameWidthSent: '640',
      googFrameHeightSent: '480',
      googCpuLimitedResolution: 'true',
      googBandwidthLimitedResolution: 'true',
    },
    {
      id: 'ssrc_3_recv',
      mediaType: 'audio',
      audioOutputLevel: '-32767',
      packetsReceived: '8',
      packetsLost: '2',
    },
    { id: 'ssrc_4_recv', mediaType: 'video', framesDecoded: '7', googFrameWidthReceived: '320' },
  ]);
  filter.destroy();
  expect(result.rtt).toBe(30);
  expect(result.audioSend[0]?.inputLevel).toBe(1);
  // Both limits are reported, and bandwidth wins over the processor. No input size is given, so
  // the sent size takes its place.
  expect(result.videoSend[0]).toMatchObject({
    inputFrame: { width: 640, height: 480 },
    adaptionChangeReason: 'bandwidth',
  });
  expect(result.audioRecv[0]).toMatchObject({ outputLevel: 1, receivedFrames: 8, droppedFrames: 2 });
  expect(result.videoRecv[0]).toMatchObject({ framesDecodeCount: 7, decodedFrame: { width: 320 } });
});
