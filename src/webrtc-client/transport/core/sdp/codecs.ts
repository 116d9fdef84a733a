/*
 * Finds, lists and removes codecs in the text of a session description. Removal works by payload
 * type: a codec's number is looked up, then its describing lines, its retransmission format and
 * their numbers in the video line go together, as a number left behind would refer to nothing.
 */
import type { VideoCodec } from '../../../foundation';
import { linesOf, textOf } from './lines';

const ENCODING_NAMES: Record<VideoCodec, string> = { vp8: 'VP8', vp9: 'VP9', av1: 'AV1', h264: 'H264' };

/** The first payload type of a codec. Names with something behind them ("AV1X") count too. */
export const findCodecPayloadType = (sdp: string, codec: VideoCodec): string | undefined =>
  new RegExp(`^a=rtpmap:(\\d+) ${ENCODING_NAMES[codec]}.*\\r?\\n`, 'm').exec(sdp)?.[1];

/**
 * The space after the number keeps type 9 from matching the lines of 96.
 */
const describes = (line: string, type: string): boolean =>
  ['rtpmap', 'rtcp-fb', 'fmtp'].some((name) => line.startsWith(`a=${name}:${type} `));

/** The payload type that repeats lost packets of `type`. */
function retransmissionType(lines: string[], type: string): string[] {
  // For type 96, `a=fmtp:97 apt=96` gives 97, while `apt=960` is turned away by the lookahead.
  const apt = new RegExp(`^a=fmtp:(\\d+) (?:.*;)?\\s*apt=${type}(?!\\d)`);
  return lines.flatMap((line) => apt.exec(line)?.[1] ?? []).slice(0, 1);
}

function removePayloadType(sdp: string, type: string): string {
  const lines = linesOf(sdp);
  const types = [type, ...retransmissionType(lines, type)];
  const kept = lines.filter((line) => !types.some((removed) => describes(line, removed)));
  const media = kept.findIndex((line) => line.startsWith('m=video'));
  // From `m=video 9 P 96 97 98`, removing 96 with its retransmission 97 leaves `m=video 9 P 98`.
  const [name = '', port = '', protocol = '', ...offered] = kept[media]?.split(' ') ?? [];
  const left = offered.filter((number) => !types.includes(number));
  if (media >= 0) kept[media] = [name, port, protocol, ...left].join(' ');
  return textOf(kept);
}

/** Takes codecs out with all their profiles and retransmission formats. */
export function removeVideoCodecs(sdp: string, codecs: VideoCodec[]): string {
  // A codec can have several payload types, one for each profile, so the search repeats until it
  // finds none. Each pass removes the line it found, which ends the loop.
  for (const codec of codecs)
    for (let type; (type = findCodecPayloadType(sdp, codec));) sdp = removePayloadType(sdp, type);
  return sdp;
}

export interface SupportedCodecs {
  video: ('VP8' | 'VP9' | 'AV1' | 'H264')[];
  audio: 'OPUS'[];
}

export function getSupportedCodecsFromSdp(sdp: string): SupportedCodecs {
  const offered = sdp.toLowerCase();
  // The space ties the match to the start of a name, as in `a=rtpmap:96 VP8/90000`.
  const has = (name: string) => offered.includes(` ${name}`);
  return {
    video: [
      ...(has('vp8') ? (['VP8'] as const) : []),
      ...(has('vp9') ? (['VP9'] as const) : []),
      ...(has('av1') ? (['AV1'] as const) : []),
      ...(has('h264') ? (['H264'] as const) : []),
    ],
    audio: has('opus') ? ['OPUS'] : [],
  };
}
