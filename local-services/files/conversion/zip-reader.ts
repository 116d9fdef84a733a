/*
 * Reads a ZIP archive by way of the directory at its end. Opening it finds the closing record,
 * reads the whole directory and holds the claimed sizes against the limits before anything is
 * unpacked. Entries are then looked up by name and handed back to be read whole, sampled or
 * streamed to a file. What comes out is checked against the directory's size and checksum, except
 * in a sample. Damage found in the directory is reported as a reason for the user, and damage in
 * an entry as a plain error.
 */
import { createReadStream, createWriteStream, fstatSync, openSync, readSync } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import { constants, crc32, createInflateRaw, inflateRawSync } from 'node:zlib';
import { REASONS, Unconvertible, type Limits } from './job';

export interface ZipEntry {
  name: string;
  /**
   * True for any method other than 0, which means stored.
   */
  deflated: boolean;
  crc: number;
  packedSize: number;
  size: number;
  /** Where its local header begins. */
  offset: number;
}

const END_MARK = Buffer.from('504b0506', 'hex');
const WIDE_END_MARK = Buffer.from('504b0606', 'hex');
/**
 * Read as a little-endian number, hence the reverse of the order in the file.
 */
const ENTRY_MARK = 0x02014b50;
/** The closing records, and the longest comment after them. */
const TAIL_BYTES = 66_000;
/** Stands for a number that is found among the entry's extra fields. */
const SEE_WIDE = 0xffffffff;
/** Far more than an entry's line in the directory takes. */
const MAX_LINE_BYTES = 1000;
/** Enough packed bytes to give a file's first kilobyte. */
const PACKED_HEAD_BYTES = 4096;

const wide = (bytes: Buffer, at: number) => Number(bytes.readBigUInt64LE(at));

/**
 * Extra fields are an id, a length and the data, and id 1 holds the 8-byte numbers. Only those
 * that didn't fit are there, in the order of `wanting`: if just the offset is wide, it comes
 * first. If the field is missing, the read runs past the end and throws a RangeError.
 */
function widen(entry: ZipEntry, extra: Buffer): ZipEntry {
  let at = 0;
  while (at + 4 <= extra.length && extra.readUInt16LE(at) !== 1) at += 4 + extra.readUInt16LE(at + 2);
  const wanting = (['size', 'packedSize', 'offset'] as const).filter((key) => entry[key] === SEE_WIDE);
  wanting.forEach((key, i) => (entry[key] = wide(extra, at + 4 + 8 * i)));
  return entry;
}

function* entriesOf(directory: Buffer): Generator<ZipEntry> {
  for (let at = 0; at < directory.length;) {
    if (directory.readUInt32LE(at) !== ENTRY_MARK) throw new Unconvertible(REASONS.damaged);
    // A line is 46 fixed bytes, then name, extra fields and comment. With a name of 20 bytes and
    // nothing else, the next one begins 66 bytes on.
    const nameEnd = at + 46 + directory.readUInt16LE(at + 28);
    const extraEnd = nameEnd + directory.readUInt16LE(at + 30);
    const entry = {
      name: directory.toString('utf8', at + 46, nameEnd).replaceAll('\\', '/'),
      deflated: directory.readUInt16LE(at + 10) !== 0,
      crc: directory.readUInt32LE(at + 16),
      packedSize: directory.readUInt32LE(at + 20),
      size: directory.readUInt32LE(at + 24),
      offset: directory.readUInt32LE(at + 42),
    };
    yield widen(entry, directory.subarray(nameEnd, extraEnd));
    at = extraEnd + directory.readUInt16LE(at + 32);
  }
}

/**
 * True for "/a", "c:a" and "a/../b", but not for "a..b". Backslashes have become slashes before
 * this.
 */
const leavesFolder = (name: string) => /^\/|^[a-z]:|(^|\/)\.\.(\/|$)/i.test(name);

/**
 * An archive on disk, read entry by entry: a film in it never has to fit into memory. No entry gives more
 * bytes than the directory says, so the limits hold against one that lies. The file stays open until the
 * converter's process ends.
 */
export class ZipReader {
  private readonly descriptor: number;
  private readonly size: number;
  private readonly byName = new Map<string, ZipEntry>();

  constructor(
    private readonly file: string,
    limits: Limits,
  ) {
    this.descriptor = openSync(file, 'r');
    this.size = fstatSync(this.descriptor).size;
    const entries = this.readDirectory(limits);
    // These are claims. Reading holds each entry to its own, so the sum bounds what comes out.
    const unpacked = entries.reduce((sum, { size }) => sum + size, 0);
    if (entries.length > limits.entries || unpacked > limits.unpackedBytes)
      throw new Unconvertible(REASONS.tooLarge);
    // Folders and names that lead outside are passed over without an error, though they counted
    // towards the limits. Of two names that differ only in capitals the later one stands.
    for (const entry of entries)
      if (!leavesFolder(entry.name) && !entry.name.endsWith('/'))
        this.byName.set(entry.name.toLowerCase(), entry);
  }

  get entries(): ZipEntry[] {
    return [...this.byName.values()];
  }

  /** Office files don't tell capitals from small letters. */
  find(name: string): ZipEntry | undefined {
    return this.byName.get(name.toLowerCase());
  }

  read(entry: ZipEntry): Buffer {
    const packed = this.bytesAt(this.startOf(entry), entry.packedSize);
    // Inflating stops with an error soon after the claimed size. The extra byte is there because
    // zlib refuses a maximum of 0, which an empty entry would give.
    const bytes = entry.deflated ? inflateRawSync(packed, { maxOutputLength: entry.size + 1 }) : packed;
    if (bytes.length !== entry.size || crc32(bytes) !== entry.crc)
      throw new Error(`${entry.name} is damaged`);
    return bytes;
  }

  /** The entry's first bytes. */
  head(entry: ZipEntry): Buffer {
    const packed = this.bytesAt(this.startOf(entry), Math.min(entry.packedSize, PACKED_HEAD_BYTES));
    // The packed data is mostly cut off in the middle. With this flush zlib gives what it has so
    // far, where it would otherwise complain of an unexpected end.
    return entry.deflated ? inflateRawSync(packed, { finishFlush: constants.Z_SYNC_FLUSH }) : packed;
  }

  async extract(entry: ZipEntry, target: string): Promise<void> {
    const start = this.startOf(entry);
    // `end` is inclusive.
    const packed = createReadStream(this.file, { start, end: start + entry.packedSize - 1 });
    async function* checked(chunks: AsyncIterable<Buffer>) {
      let size = 0;
      let crc = 0;
      for await (const chunk of chunks) {
        size += chunk.length;
        // The chunk that goes over is not passed on, and the check after the loop then throws.
        // What was written before stays at the target.
        if (size > entry.size) break;
        crc = crc32(chunk, crc);
        yield chunk;
      }
      if (size !== entry.size || crc !== entry.crc) throw new Error(`${entry.name} is damaged`);
    }
    // The check comes after inflating, as size and checksum are those of the unpacked bytes.
    if (entry.deflated) await pipeline(packed, createInflateRaw(), checked, createWriteStream(target));
    else await pipeline(packed, checked, createWriteStream(target));
  }

  private readDirectory(limits: Limits): ZipEntry[] {
    try {
      const tail = this.bytesAt(Math.max(0, this.size - TAIL_BYTES), Math.min(this.size, TAIL_BYTES));
      // The last mark counts, since the same bytes may also occur in the data before it.
      const end = tail.lastIndexOf(END_MARK);
      if (end < 0) throw new Unconvertible(REASONS.damaged);
      let [length, start] = [tail.readUInt32LE(end + 12), tail.readUInt32LE(end + 16)];
      if (start === SEE_WIDE || length === SEE_WIDE) {
        const wideEnd = tail.lastIndexOf(WIDE_END_MARK, end);
        [length, start] = [wide(tail, wideEnd + 40), wide(tail, wideEnd + 48)];
      }
      // With a limit of 10 entries, a directory over 10,000 bytes is refused before it is read. A
      // length beyond the file itself is left to `bytesAt`, which makes it damage, not size.
      if (length > limits.entries * MAX_LINE_BYTES && length < this.size)
        throw new Unconvertible(REASONS.tooLarge);
      // Spread here so that the generator runs inside the `try`.
      return [...entriesOf(this.bytesAt(start, length))];
    } catch (error) {
      // Reads past the end of a buffer or of the archive both give a RangeError.
      throw error instanceof RangeError ? new Unconvertible(REASONS.damaged) : error;
    }
  }

  /**
   * The local header has its own lengths for name and extra fields, which may differ from the
   * directory's.
   */
  private startOf({ offset }: ZipEntry): number {
    const header = this.bytesAt(offset, 30);
    return offset + 30 + header.readUInt16LE(26) + header.readUInt16LE(28);
  }

  private bytesAt(position: number, length: number): Buffer {
    // Checked before memory is set aside, so a false length can't ask for more than the archive's
    // size.
    if (position + length > this.size) throw new RangeError('The archive is cut short');
    const bytes = Buffer.alloc(length);
    readSync(this.descriptor, bytes, 0, length, position);
    return bytes;
  }
}
