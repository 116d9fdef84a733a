/*
 * Edits the opus parameters of a session description as plain text, one way for sending and one
 * for receiving; text without a match comes back unchanged.
 */
import type { AudioEncoderConfiguration } from '../../../foundation';

const BITS_PER_KBIT = 1000;

/** Writes the encoder's settings into the opus parameters; what stood there before is gone. */
export function setOpusFmtp(sdp: string, config: AudioEncoderConfiguration): string {
  const type = /a=rtpmap:(\d+) opus/.exec(sdp)?.[1];
  if (!type) return sdp;
  const { bitrate, sampleRate, stereo } = config;
  // An unset or zero setting adds no parameter; a bitrate of 48 gives maxaveragebitrate=48000.
  const parameters = [
    'minptime=10',
    'useinbandfec=1',
    ...(bitrate ? [`maxaveragebitrate=${Math.floor(BITS_PER_KBIT * bitrate)}`] : []),
    ...(sampleRate ? [`maxplaybackrate=${sampleRate}`, `sprop-maxcapturerate=${sampleRate}`] : []),
    ...(stereo ? ['stereo=1', 'sprop-stereo=1'] : []),
  ];
  // Only a line ending in \r\n matches.
  return sdp.replace(new RegExp(`a=fmtp:${type} .*\r\n`), `a=fmtp:${type} ${parameters.join(';')};\r\n`);
}

export const addOpusStereo = (sdp: string): string =>
  sdp.replace('minptime=10', 'minptime=10;stereo=1; sprop-stereo=1');
