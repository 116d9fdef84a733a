/**
 * Turns the raw counts of one sample into the named fields of sent and received track statistics.
 * Totals are passed on as they are, while bitrates come from the difference to an earlier record
 * and are 0 without one. A codec that isn't among the known names gives an empty object, so the
 * field is absent rather than undefined.
 */
const MAX_VOLUME_LEVEL = 32_767;
const BITS_PER_BYTE = 8;

interface Counts {
  bytes: number;
  packets: number;
  packetsLost: number;
}

/** Bits since the record of a second ago. A count that fell began anew. */
const bitrate = (bytes: number, before: number | undefined): number =>
  before === undefined ? 0 : BITS_PER_BYTE * Math.max(0, bytes - before);

/** The browser's own measure, or what the track itself hears. */
export const volumeLevel = (measured: number | undefined, track?: { getVolumeLevel(): number }): number =>
  Math.round(MAX_VOLUME_LEVEL * (measured || (track?.getVolumeLevel() ?? 0)));

const nameIn =
  <T extends string>(...names: T[]) =>
  (codec: string | undefined): { codecType?: T } => {
    const codecType = names.find((name) => name === codec);
    return codecType ? { codecType } : {};
  };
export const audioCodecType = nameIn('opus', 'aac');
export const videoCodecType = nameIn('H264', 'VP8', 'VP9', 'AV1X');

export const sentCounts = ({ bytes, packets, packetsLost }: Counts, before?: { sendBytes: number }) => ({
  sendBytes: bytes,
  sendBitrate: bitrate(bytes, before?.sendBytes),
  sendPackets: packets,
  sendPacketsLost: packetsLost,
});

/**
 * Lost packets belong to the divisor: 90 received and 10 lost give 10 / 100 = 0.1. Before any
 * packet, `|| 1` makes it 0 / 1 instead of NaN.
 */
export const receivedCounts = (
  { bytes, packets, packetsLost }: Counts,
  before?: { receiveBytes: number },
) => ({
  receiveBytes: bytes,
  receiveBitrate: bitrate(bytes, before?.receiveBytes),
  receivePackets: packets,
  receivePacketsLost: packetsLost,
  packetLossRate: packetsLost / (packets + packetsLost || 1),
});
