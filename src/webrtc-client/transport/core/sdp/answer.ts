import {
  type AudioEncoderConfiguration,
  BrowserName,
  CapabilityFlags,
  getBrowserInfo,
  isFirefox,
  OsName,
  type VideoCodec,
  type VideoEncoderConfiguration,
} from '../../../foundation';
import { findCodecPayloadType } from './codecs';
import { isSectionOf, linesOf, sectionsOf, textOf } from './lines';
import { setOpusFmtp } from './opus';

const BITS_PER_KBIT = 1000;
const MIN_BITRATE = 'x-google-min-bitrate=';

/** What is sent, as far as the answer tells the browser's encoders about it. */
export interface SentMedia {
  codec: VideoCodec;
  audio?: AudioEncoderConfiguration;
  /** None also for a screen: its bitrate is the browser's choice. */
  video?: VideoEncoderConfiguration;
}

/** Firefox reads bits per second, the others kbps. */
const bandwidthLine = (kbps: number): string =>
  isFirefox() ? `b=TIAS:${(BITS_PER_KBIT * kbps) >>> 0}` : `b=AS:${kbps}`;

function limitVideo(sdp: string, codec: VideoCodec, limits: VideoEncoderConfiguration): string {
  const { bitrateMax, bitrateMin } = limits;
  const type = CapabilityFlags.supportMinBitrate && bitrateMin && findCodecPayloadType(sdp, codec);
  const added = [
    ...(bitrateMax ? [bandwidthLine(bitrateMax)] : []),
    ...(type ? [`a=fmtp:${type} ${MIN_BITRATE}${bitrateMin}`] : []),
  ];
  return sdp.replace(/m=video.*\r?\n/, (media) => media + textOf(added));
}

const hidesOrientation = (): boolean => {
  const { name, os } = getBrowserInfo();
  return name === BrowserName.SAFARI || os === OsName.IOS;
};

/** The gateway's answer with the bitrates that this side wants to send. */
export function fitAnswer(sdp: string, { codec, audio, video }: SentMedia): string {
  let answer = sdp.replace(/a=x-google-flag:conference\r\n/g, '');
  if (video) answer = limitVideo(answer, codec, video);
  if (audio) answer = setOpusFmtp(answer, audio);
  return hidesOrientation() ? answer.replace(/a=.*video-orientation\r\n/g, '') : answer;
}

/** An answer in use with changed bitrates. A line that isn't there isn't added. */
export function changeVideoBitrates(sdp: string, limits: VideoEncoderConfiguration): string {
  const { bitrateMax, bitrateMin } = limits;
  const [session, ...media] = sectionsOf(sdp);
  const video = media.find(isSectionOf('video'));
  const change = (start: RegExp, to: (line: string) => string) => {
    const at = video?.findIndex((line) => start.test(line)) ?? -1;
    if (video?.[at]) video[at] = to(video[at]);
  };
  if (bitrateMax) change(isFirefox() ? /^b=TIAS:/ : /^b=AS:/, () => bandwidthLine(bitrateMax));
  if (bitrateMin)
    change(/x-google-min-bitrate=/, (line) =>
      line.replace(/x-google-min-bitrate=.*/, MIN_BITRATE + bitrateMin),
    );
  return textOf([...session, ...media.flat()]);
}

const DIRECTION = /=(sendrecv|recvonly|sendonly|inactive)/;

/** Each line with the kind of media that it belongs to. */
function* linesWithKind(sdp: string): Generator<[line: string, kind: string]> {
  let kind = '';
  for (const line of linesOf(sdp)) {
    if (line.startsWith('m=')) kind = /^m=(audio|video)/.exec(line)?.[1] ?? '';
    yield [line, kind];
  }
}

/**
 * The gateway answers every section that it only receives alike. Browsers refuse such an answer to
 * a section that they offered as inactive, so the answer takes the offer's own directions.
 */
export function alignAnswerDirections(offer: string, answer: string): string {
  const offered = new Map<string, string>();
  for (const [line, kind] of linesWithKind(offer)) {
    const direction = kind && DIRECTION.exec(line)?.[0];
    if (direction) offered.set(kind, direction);
  }
  const lines = Array.from(linesWithKind(answer), ([line, kind]) =>
    line.replace(DIRECTION, (direction) => offered.get(kind) ?? direction),
  );
  return textOf(lines);
}
