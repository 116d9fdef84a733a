/*
 * Pins the exact text that the rewrites of offers and answers produce. Descriptions are built from
 * lists of lines, passed through one rewrite and compared as whole strings, so a moved, lost or
 * added line fails a test. Browser differences are played through by a stubbed navigator, and
 * feature differences by switching shared flags, which are reset after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { CapabilityFlags, logger, LogLevel, SdkParameters, type VideoCodec } from '../../../foundation';
import { alignAnswerDirections, changeVideoBitrates, fitAnswer } from './answer';
import { getSupportedCodecsFromSdp, removeVideoCodecs } from './codecs';
import { addSimulcastSsrcGroups } from './layers';
import { chooseCodecs } from './offer';
import { addOpusStereo, setOpusFmtp } from './opus';
import { fitSubscribeOffer } from './subscribe-offer';

logger.setLogLevel(LogLevel.NONE);
/**
 * Ends every line with \r\n, which setOpusFmtp needs to find the parameters.
 */
const sdp = (...lines: string[]) => lines.map((line) => `${line}\r\n`).join('');
const FIREFOX = 'Mozilla/5.0 (X11; Linux x86_64; rv:140.0) Gecko/20100101 Firefox/140.0';
const SAFARI = 'Mozilla/5.0 (Macintosh; Mac OS X) AppleWebKit/605 Version/18.0 Safari/605';
/**
 * Replaces the whole navigator, so a test sees nothing of it but the user agent.
 */
const runIn = (userAgent: string) => vi.stubGlobal('navigator', { userAgent });

// The flags are shared by the whole module graph: one left on would change the results of later
// tests.
afterEach(() => {
  vi.unstubAllGlobals();
  SdkParameters.REMOVE_NEW_CODECS = false;
  CapabilityFlags.supportMinBitrate = false;
});

const OPUS = ['m=audio 9 UDP/TLS/RTP/SAVPF 111 9', 'a=rtpmap:111 opus/48000/2'];

test.each([
  [{ bitrate: 48, stereo: true }, 'maxaveragebitrate=48000;stereo=1;sprop-stereo=1;'],
  [{ sampleRate: 48000, stereo: false }, 'maxplaybackrate=48000;sprop-maxcapturerate=48000;'],
  [{}, ''],
])('opus gets exactly the settings %j', (config, parameters) => {
  const line = 'a=fmtp:111 minptime=10;useinbandfec=1;';
  // Type 11 is the beginning of 111, so its line shows that only the whole type matches. The old
  // usedtx=1 must vanish, because the line is written anew and not merged.
  const offer = sdp(...OPUS, 'a=fmtp:111 minptime=10;useinbandfec=1;usedtx=1', 'a=fmtp:11 x=1');
  expect(setOpusFmtp(offer, config)).toBe(sdp(...OPUS, line + parameters, 'a=fmtp:11 x=1'));
});

test('an offer without opus parameters, and the second "minptime", stay as they are', () => {
  // The first text names no opus at all. The second does, but ends its lines with a bare \n, so
  // the parameter line isn't matched.
  for (const text of [sdp('a=rtpmap:9 G722/8000'), 'a=rtpmap:111 opus/48000/2\na=fmtp:111 minptime=10\n'])
    expect(setOpusFmtp(text, { bitrate: 48 })).toBe(text);
  expect(addOpusStereo('minptime=10;x minptime=10')).toBe(
    'minptime=10;stereo=1; sprop-stereo=1;x minptime=10',
  );
});

const SESSION = ['v=0', 'a=msid-semantic: WMS s'];
const AUDIO = ['m=audio 9 UDP/TLS/RTP/SAVPF 111', 'a=mid:0'];
const VIDEO = ['m=video 9 UDP/TLS/RTP/SAVPF 98', 'a=msid:s t'];
/**
 * Source 10 is paired with 20 by the FID group, and 20 has no msid line of its own.
 */
const STREAM = ['a=ssrc-group:FID 10 20', 'a=ssrc:10 cname:c', 'a=ssrc:10 msid:s t', 'a=ssrc:20 cname:c'];

test('layered video gets an ssrc for each layer, in the sections in which they stood', () => {
  // Video stands before audio here, so an ssrc line put at the end of the text instead of in its
  // section would be noticed.
  const offer = sdp(...SESSION, ...VIDEO, ...STREAM, ...AUDIO);
  // Three spatial layers count up from both sources: 10, 11, 12 and 20, 21, 22, paired as 10 with
  // 20, 11 with 21 and 12 with 22.
  const layers = ['a=ssrc-group:SIM 10 11 12', ...[0, 1, 2].map((n) => `a=ssrc-group:FID 1${n} 2${n}`)];
  // Every source gets both lines, so 20 gains the msid that it lacked in the offer.
  const names = [10, 11, 12, 20, 21, 22].flatMap((n) => [`a=ssrc:${n} cname:c`, `a=ssrc:${n} msid:s t`]);
  const mode = { numSpatialLayers: 3, numTemporalLayers: 3 };
  expect(addSimulcastSsrcGroups(offer, 'vp9', mode)).toBe(
    sdp(...SESSION, ...VIDEO, ...layers, ...names, ...AUDIO),
  );
  // Without an FID group there is no pair to multiply, so even vp9 leaves the text alone, as vp8
  // does with a full offer.
  const single = sdp(...SESSION, ...VIDEO, 'a=ssrc:10 cname:c');
  for (const [text, codec] of [
    [offer, 'vp8'],
    [single, 'vp9'],
  ] as const)
    expect(addSimulcastSsrcGroups(text, codec, mode)).toBe(text);
});

/** 96 and 9 share their first digit; the retransmission format of 98 stands far from it. */
const CODECS = sdp(
  'm=video 9 UDP/TLS/RTP/SAVPF 96 97 98 99 9 100 101 45',
  'a=rtpmap:96 VP8/90000',
  'a=rtpmap:97 rtx/90000',
  'a=fmtp:97 apt=96',
  'a=rtpmap:98 VP9/90000',
  'a=rtcp-fb:98 nack',
  'a=fmtp:98 profile-id=0',
  'a=rtpmap:9 VP9/90000',
  'a=fmtp:9 profile-id=2',
  'a=rtpmap:100 rtx/90000',
  'a=fmtp:100 apt=9',
  'a=rtpmap:101 H264/90000',
  'a=rtpmap:45 AV1/90000',
  'a=rtpmap:99 rtx/90000',
  'a=fmtp:99 apt=98',
);

test('a codec leaves with all its profiles and retransmission formats', () => {
  // Formats 98 and 9 are VP9 and go. 99 and 100 go with them, since their apt values point to 98
  // and 9, while 97 stays because it belongs to 96.
  expect(removeVideoCodecs(CODECS, ['vp9'])).toBe(
    sdp(
      'm=video 9 UDP/TLS/RTP/SAVPF 96 97 101 45',
      'a=rtpmap:96 VP8/90000',
      'a=rtpmap:97 rtx/90000',
      'a=fmtp:97 apt=96',
      'a=rtpmap:101 H264/90000',
      'a=rtpmap:45 AV1/90000',
    ),
  );
  // With no media line and nothing to remove, even the line ends must survive.
  const bare = 'a=rtpmap:96 VP8/90000\nx';
  expect(removeVideoCodecs(bare, ['vp9', 'av1'])).toBe(bare);
});

test.each<[VideoCodec, string[]]>([
  ['vp9', ['VP8', 'VP9', 'H264']],
  ['av1', ['VP8', 'AV1', 'H264']],
  ['h264', ['VP8', 'H264']],
])('with %s chosen the other new codecs can be left out', (codec, left) => {
  // While the flag is off, the offer passes through whatever codec is chosen.
  expect(chooseCodecs(CODECS, { codec })).toBe(CODECS);
  SdkParameters.REMOVE_NEW_CODECS = true;
  const chosen = chooseCodecs(CODECS, { codec });
  expect(getSupportedCodecsFromSdp(chosen).video).toEqual(left);
});

test('codecs are listed in one order, AV1 by either of its names', () => {
  const names = (text: string) => getSupportedCodecsFromSdp(text);
  // The result follows a fixed order and not that of the text: H264 comes first here and is listed
  // last.
  expect(names('x H264 x av1x x VP8 x opus')).toEqual({ video: ['VP8', 'AV1', 'H264'], audio: ['OPUS'] });
  expect(names('x AV1 x')).toEqual({ video: ['AV1'], audio: [] });
});

const ANSWER = ['a=ice-pwd:xAS:9b=AS:1', 'm=video 9 UDP/TLS/RTP/SAVPF 96', 'a=rtpmap:96 VP8/90000'];

test('the answer tells the browser which bitrates are wanted', () => {
  const [password = '', media = '', map = ''] = ANSWER;
  const fit = (video: object) =>
    fitAnswer(sdp(...ANSWER, 'a=x-google-flag:conference'), { codec: 'vp8', video });
  const limits = { bitrateMax: 1500, bitrateMin: 100 };
  // The limit goes right below the media line. The minimum of 100 is left out as long as
  // supportMinBitrate is off.
  expect(fit(limits)).toBe(sdp(password, media, 'b=AS:1500', map));
  CapabilityFlags.supportMinBitrate = true;
  const minimum = 'a=fmtp:96 x-google-min-bitrate=100';
  expect(fit(limits)).toBe(sdp(password, media, 'b=AS:1500', minimum, map));
  // The password holds what a careless search would find.
  expect(changeVideoBitrates(fit(limits), { bitrateMax: 300, bitrateMin: 50 })).toBe(
    sdp(password, media, 'b=AS:300', 'a=fmtp:96 x-google-min-bitrate=50', map),
  );
  // A later change only rewrites limits that are already there; an answer without them gets none.
  expect(changeVideoBitrates(sdp(...ANSWER), limits)).toBe(sdp(...ANSWER));
  runIn(FIREFOX);
  // Firefox is given TIAS, which counts in bits: 1500 becomes 1500000.
  expect(fit({ bitrateMax: 1500 })).toBe(sdp(password, media, 'b=TIAS:1500000', map));
});

test('what single browsers stumble over is taken out', () => {
  const orientation = sdp('a=extmap:3 urn:3gpp:video-orientation', 'a=mid:0');
  const delay = 'a=extmap:6/recvonly http://www.webrtc.org/experiments/rtp-hdrext/playout-delay';
  // Both texts must first pass unchanged without a stubbed browser, which shows that the later
  // changes come from the user agent alone.
  expect(fitAnswer(orientation, { codec: 'vp8' })).toBe(orientation);
  expect(fitSubscribeOffer(delay)).toBe(delay);
  runIn(SAFARI);
  expect(fitAnswer(orientation, { codec: 'vp8' })).toBe(sdp('a=mid:0'));
  runIn(FIREFOX);
  expect(fitSubscribeOffer(delay)).toBe(delay.replace('/recvonly', ''));
});

test("an answer takes the offer's own directions", () => {
  // The two texts differ in nothing but their directions, so the aligned answer must equal the
  // offer. Two different directions show that each section takes its own.
  const offer = sdp(...AUDIO, 'a=sendrecv', ...VIDEO, 'a=inactive');
  const answer = sdp(...AUDIO, 'a=recvonly', ...VIDEO, 'a=recvonly');
  expect(alignAnswerDirections(offer, answer)).toBe(offer);
});
