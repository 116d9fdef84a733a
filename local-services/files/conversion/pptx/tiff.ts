/*
 * Decodes the first picture of a TIFF into RGBA pixels. `decodeTiff` reads the directory through
 * `fieldsOf` and refuses what it can't show before it reserves memory for the pixels. `samplesOf`
 * then unpacks each strip into its place in one buffer, with a byte for each sample, and undoes
 * the predictor. Last, the samples become four bytes a pixel, with colours looked up, inverted or
 * freed from their alpha as the fields say.
 */
import { inflateSync } from 'node:zlib';

// What is pasted into a deck on a Mac is stored as TIFF, which few browsers show. Such pictures come in
// strips, with eight bits to a channel; other kinds are refused.

const FIELDS = {
  width: 256,
  height: 257,
  bits: 258,
  compression: 259,
  colours: 262,
  stripStarts: 273,
  channels: 277,
  stripRows: 278,
  stripLengths: 279,
  planes: 284,
  predictor: 317,
  palette: 320,
  extraChannels: 338,
};
const COLOURS = { inverseGrey: 0, grey: 1, rgb: 2, palette: 3 };
const DIFFERENCES = 2;
const PREMULTIPLIED = 1;
/**
 * With at most four channels, this bounds the samples and the result to 200 MB each.
 */
const MAX_PIXELS = 50_000_000;

/**
 * Gives all values of a field, or an empty list when the file lacks it, so that callers can put a
 * default after `[0]`.
 */
type Fields = (name: keyof typeof FIELDS) => number[];

function fieldsOf(bytes: Buffer): Fields {
  const small = bytes.toString('latin1', 0, 2) === 'II';
  const read = (at: number, size: number) =>
    small ? bytes.readUIntLE(at, size) : bytes.readUIntBE(at, size);
  const first = read(4, 4);
  const records = Array.from({ length: read(first, 2) }, (_, i) => first + 2 + 12 * i);
  return (name) => {
    const at = records.find((record) => read(record, 2) === FIELDS[name]);
    if (at === undefined) return [];
    const [size, count] = [read(at + 2, 2) === 3 ? 2 : 4, read(at + 4, 4)];
    // Values that fit into four bytes stand in the record itself; otherwise the record holds their
    // offset. Three 16-bit values take six bytes and so stand elsewhere.
    const start = size * count > 4 ? read(at + 8, 4) : at + 8;
    // The cap keeps a corrupt count from asking for a list of billions.
    return Array.from({ length: Math.min(count, bytes.length) }, (_, i) => read(start + size * i, size));
  };
}

function unpackLzw(packed: Buffer, out: Buffer): void {
  const [CLEAR, END, FIRST] = [256, 257, 258];
  // Each code stands for a stretch of what was written before.
  let known: [start: number, length: number][] = [];
  for (let bit = 0, at = 0; at < out.length;) {
    // `known` already counts the entry that the next code will complete, so the width grows one
    // code early, as TIFF wants: 9 bits up to 253 entries, 10 from 254.
    const width = Math.min(12, 32 - Math.clz32(FIRST + known.length));
    const byte = bit >> 3;
    if (byte >= packed.length) return;
    // A code of 12 bits that starts at the last bit of a byte reaches into a third one.
    const three = (packed[byte]! << 16) | ((packed[byte + 1] ?? 0) << 8) | (packed[byte + 2] ?? 0);
    const code = (three >> (24 - width - (bit & 7))) & ((1 << width) - 1);
    bit += width;
    if (code === END) return;
    if (code === CLEAR) {
      known = [];
      continue;
    }
    const [start, length] = code < CLEAR ? [at, 1] : known[code - FIRST]!;
    // Copies byte by byte because the stretch may run into what is being written. After 65, code
    // 258 is start 0 and length 2, and it reads at its second step the byte written at its first:
    // three times 65 in all.
    if (code < CLEAR) out[at] = code;
    else for (let i = 0; i < length; i++) out[at + i] = out[start + i]!;
    // The new entry is this stretch and the one byte after it, which the next code writes.
    known.push([at, length + 1]);
    at += length;
  }
}

function unpackRuns(packed: Buffer, out: Buffer): void {
  for (let from = 0, at = 0; from < packed.length && at < out.length;) {
    const count = packed.readInt8(from++);
    // A count of 2 copies the next three bytes; -2 repeats the next byte three times; -128 does
    // nothing. Arguments are evaluated from left to right, so `from` and `at` are passed as starts
    // before they move on to be the ends.
    if (count >= 0) at += packed.copy(out, at, from, (from += count + 1));
    else if (count > -128) out.fill(packed[from++]!, at, (at = Math.min(out.length, at + 1 - count)));
  }
}

/** The last strip may be filled up to the length of the others, so it can hold more than `out` takes. */
type Unpacker = (packed: Buffer, out: Buffer, stripBytes: number) => void;

/**
 * The limit is a full strip, not `out.length`, or a padded last strip would throw. `copy` drops
 * the surplus.
 */
const inflate: Unpacker = (packed, out, maxOutputLength) =>
  void inflateSync(packed, { maxOutputLength }).copy(out);

const UNPACKERS = new Map<number, Unpacker>([
  [1, (packed, out) => void packed.copy(out)],
  [5, unpackLzw],
  [8, inflate],
  [32946, inflate],
  [32773, unpackRuns],
]);

function samplesOf(bytes: Buffer, field: Fields, rowBytes: number, height: number, channels: number): Buffer {
  const unpack = UNPACKERS.get(field('compression')[0] ?? 1);
  const [starts, lengths] = [field('stripStarts'), field('stripLengths')];
  if (!unpack || !starts.length) throw new Error('This kind of TIFF is not read');
  const samples = Buffer.alloc(rowBytes * height);
  // A picture in a single strip may give a huge number of rows, or none, hence the bound by
  // `height`.
  const strip = rowBytes * Math.min(height, field('stripRows')[0] ?? height);
  starts.forEach((start, i) =>
    unpack(bytes.subarray(start, start + lengths[i]!), samples.subarray(i * strip, (i + 1) * strip), strip),
  );
  // Each sample is stored as the difference from the same channel one pixel to the left, and each
  // row starts afresh. It has to run forwards, as it adds values already restored; bytes wrap, so
  // 250 and 10 make 4.
  if (field('predictor')[0] === DIFFERENCES)
    for (let at = 0; at < samples.length; at++)
      if (at % rowBytes >= channels) samples[at]! += samples[at - channels]!;
  return samples;
}

export function decodeTiff(bytes: Buffer): { pixels: Uint8ClampedArray; width: number; height: number } {
  const field = fieldsOf(bytes);
  const [width = 0, height = 0, colours = 0, channels = 1] = (
    ['width', 'height', 'colours', 'channels'] as const
  ).map((name) => field(name)[0]);
  const isPlain =
    field('bits')[0] === 8 && field('planes')[0] !== 2 && colours <= COLOURS.palette && channels <= 4;
  if (!isPlain || !(width * height > 0 && width * height <= MAX_PIXELS))
    throw new Error('This kind of TIFF is not read');
  const samples = samplesOf(bytes, field, width * channels, height, channels);
  const palette = field('palette');
  const colourChannels = colours === COLOURS.rgb ? 3 : 1;
  const premultiplied = field('extraChannels')[0] === PREMULTIPLIED;
  const channelAt = (at: number, channel: number) => {
    if (colours === COLOURS.rgb) return samples[at + channel]!;
    // The palette holds 256 reds, then the greens, then the blues, in 16 bits each: the green of
    // sample 5 is entry 261.
    if (colours === COLOURS.palette) return palette[256 * channel + samples[at]!]! >> 8;
    return colours === COLOURS.grey ? samples[at]! : 255 - samples[at]!;
  };
  const pixels = new Uint8ClampedArray(4 * width * height);
  for (let at = 0, to = 0; at < samples.length; at += channels, to += 4) {
    const alpha = channels > colourChannels ? samples[at + colourChannels]! : 255;
    // Premultiplied colours are divided by their alpha: 64 at alpha 128 becomes 128. Alpha 0 is
    // left alone, as it can't be divided by, and the clamped array caps the rest at 255.
    for (let channel = 0; channel < 3; channel++)
      pixels[to + channel] = channelAt(at, channel) * (premultiplied && alpha ? 255 / alpha : 1);
    pixels[to + 3] = alpha;
  }
  return { pixels, width, height };
}
