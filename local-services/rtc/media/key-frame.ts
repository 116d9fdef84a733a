/** Whether a decoder can begin with this packet, by codec. */
const STARTS: Record<string, (payload: Buffer) => boolean> = {
  vp8: startsVp8,
  vp9: startsVp9,
  h264: startsH264,
  // The "new coded video sequence" bit.
  av1: ([aggregation = 0]) => (aggregation & 0x08) !== 0,
};

/**
 * Steps over the optional descriptor fields to reach the frame's first byte.
 */
function startsVp8(payload: Buffer): boolean {
  const flags = payload[0] ?? 0;
  const isFirstOfFrame = (flags & 0x10) !== 0 && (flags & 0x07) === 0;
  if (!isFirstOfFrame) return false;
  let at = 1;
  if (flags & 0x80) {
    const extensions = payload[at++] ?? 0;
    // The top bit of the picture number says whether it takes two bytes or one.
    if (extensions & 0x80) at += (payload[at] ?? 0) & 0x80 ? 2 : 1;
    if (extensions & 0x40) at += 1;
    // Layer and key index share one byte, so either flag or both add just one.
    if (extensions & 0x30) at += 1;
  }
  // A clear lowest bit marks a key frame; a payload that ends before this byte doesn't count.
  return at < payload.length && (payload[at]! & 0x01) === 0;
}

function startsVp9(payload: Buffer): boolean {
  const flags = payload[0] ?? 0;
  const isPredicted = (flags & 0x40) !== 0;
  const isFirstOfFrame = (flags & 0x08) !== 0;
  if (isPredicted || !isFirstOfFrame) return false;
  if (!(flags & 0x20)) return true;
  const hasPictureId = (flags & 0x80) !== 0;
  const layers = 1 + (hasPictureId ? ((payload[1] ?? 0) & 0x80 ? 2 : 1) : 0);
  // Only the lowest spatial layer can be decoded alone.
  return ((payload[layers] ?? 0) & 0x0e) === 0;
}

const SEQUENCE_PARAMETERS = 7;
const AGGREGATE = 24;

/** The parameters come before the picture itself; without them it can't be read. */
function startsH264(payload: Buffer): boolean {
  const type = (payload[0] ?? 0) & 0x1f;
  // In an aggregate, two bytes of length follow the first byte, so the first unit's type is in the
  // fourth.
  return (type === AGGREGATE ? (payload[3] ?? 0) & 0x1f : type) === SEQUENCE_PARAMETERS;
}

export const startsPicture = (codec: string, payload: Buffer): boolean => STARTS[codec]?.(payload) ?? false;

/**
 * A codec added to the table is thereby also offered by the connections.
 */
export const VIDEO_CODECS = Object.keys(STARTS);
