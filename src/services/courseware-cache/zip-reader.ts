export interface ZipEntry {
  /** With its folders, as the archive has it. */
  filename: string;
  directory: boolean;
  getData(): Promise<Blob>;
}

/** The records of an archive: their marks, and their lengths without names and comments. */
const END = { mark: 0x06054b50, bytes: 22 };
const LISTING = { mark: 0x02014b50, bytes: 46 };
const HEADER = { mark: 0x04034b50, bytes: 30 };
const LONGEST_COMMENT = 0xffff;
const STORED = 0;

const broken = (): Error => new Error('The package is not a complete ZIP archive');

const inflate = (packed: Blob): Promise<Blob> =>
  new Response(packed.stream().pipeThrough(new DecompressionStream('deflate-raw'))).blob();

/**
 * Reads an archive where it lies. The usual libraries want it in memory whole and inflate on the calling
 * thread, which a deck with films, unpacked by the page during a class, can't afford.
 */
export class ZipReader {
  constructor(private readonly archive: Blob) {}

  async getEntries(): Promise<ZipEntry[]> {
    const { count, start, size } = await this.findListing();
    const listing = await this.read(start, size);
    const entries: ZipEntry[] = [];
    for (let at = 0; entries.length < count;) {
      if (at + LISTING.bytes > listing.byteLength || listing.getUint32(at, true) !== LISTING.mark)
        throw broken();
      const record = new DataView(listing.buffer, at);
      entries.push(this.entryOf(record));
      // Its name, its extra field and its comment follow.
      at += [28, 30, 32].reduce((sum, field) => sum + record.getUint16(field, true), LISTING.bytes);
    }
    return entries;
  }

  private async findListing(): Promise<{ count: number; start: number; size: number }> {
    const reach = END.bytes + LONGEST_COMMENT;
    const tail = await this.read(Math.max(0, this.archive.size - reach), reach);
    let at = tail.byteLength - END.bytes;
    while (at >= 0 && tail.getUint32(at, true) !== END.mark) at--;
    if (at < 0) throw broken();
    return {
      count: tail.getUint16(at + 10, true),
      size: tail.getUint32(at + 12, true),
      start: tail.getUint32(at + 16, true),
    };
  }

  private entryOf(record: DataView): ZipEntry {
    const name = new Uint8Array(record.buffer, record.byteOffset + LISTING.bytes, record.getUint16(28, true));
    const filename = new TextDecoder().decode(name);
    return { filename, directory: filename.endsWith('/'), getData: () => this.dataOf(record) };
  }

  private async dataOf(record: DataView): Promise<Blob> {
    const offset = record.getUint32(42, true);
    const header = await this.read(offset, HEADER.bytes);
    if (header.byteLength < HEADER.bytes || header.getUint32(0, true) !== HEADER.mark) throw broken();
    const start = offset + HEADER.bytes + header.getUint16(26, true) + header.getUint16(28, true);
    const packed = this.archive.slice(start, start + record.getUint32(20, true));
    const data = record.getUint16(10, true) === STORED ? packed : await inflate(packed);
    if (data.size !== record.getUint32(24, true)) throw broken();
    return data;
  }

  private async read(start: number, length: number): Promise<DataView> {
    return new DataView(await this.archive.slice(start, start + length).arrayBuffer());
  }
}
