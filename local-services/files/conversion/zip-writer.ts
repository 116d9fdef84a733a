import { appendFileSync, closeSync, createReadStream, openSync } from 'node:fs';
import { crc32, deflateRawSync } from 'node:zlib';
import type { ZipEntry } from './zip-reader';

const VERSION = 20;
const NAMES_IN_UTF8 = 0x800;
const DEFLATE = 8;
/** 1 January 1980, the earliest day that the format knows. */
const DATE = 0x21;

/** Little-endian numbers of 2 or 4 bytes each. */
function record(...fields: [bytes: 2 | 4, value: number][]): Buffer {
  const bytes = Buffer.alloc(fields.reduce((sum, [length]) => sum + length, 0));
  let at = 0;
  for (const [length, value] of fields) at = bytes.writeUIntLE(value, at, length);
  return bytes;
}

/** What an entry's own header and its line in the directory have in common. */
const described = ({ name, deflated, crc, packedSize, size }: Omit<ZipEntry, 'offset'>) =>
  record(
    [2, VERSION],
    [2, NAMES_IN_UTF8],
    [2, deflated ? DEFLATE : 0],
    [2, 0],
    [2, DATE],
    [4, crc],
    [4, packedSize],
    [4, size],
    [2, Buffer.byteLength(name)],
    [2, 0],
  );

/** Writes an archive straight to disk. Sizes stand before each entry, so it can be unpacked as it arrives. */
export class ZipWriter {
  private readonly descriptor: number;
  private readonly entries: ZipEntry[] = [];
  private offset = 0;

  constructor(file: string) {
    this.descriptor = openSync(file, 'w');
  }

  add(name: string, bytes: Buffer): void {
    const packed = deflateRawSync(bytes);
    this.begin({ name, deflated: true, crc: crc32(bytes), packedSize: packed.length, size: bytes.length });
    this.write(packed);
  }

  /** As it is: pictures and films are packed already. */
  async addFile(name: string, file: string): Promise<void> {
    const chunks = () => createReadStream(file) as AsyncIterable<Buffer>;
    let [crc, size] = [0, 0];
    for await (const chunk of chunks()) [crc, size] = [crc32(chunk, crc), size + chunk.length];
    this.begin({ name, deflated: false, crc, packedSize: size, size });
    for await (const chunk of chunks()) this.write(chunk);
  }

  close(): void {
    const start = this.offset;
    for (const entry of this.entries) {
      const place = record([2, 0], [2, 0], [2, 0], [4, 0], [4, entry.offset]);
      this.write(record([4, 0x02014b50], [2, VERSION]), described(entry), place, Buffer.from(entry.name));
    }
    const count = this.entries.length;
    const length = this.offset - start;
    this.write(record([4, 0x06054b50], [4, 0], [2, count], [2, count], [4, length], [4, start], [2, 0]));
    closeSync(this.descriptor);
  }

  private begin(entry: Omit<ZipEntry, 'offset'>): void {
    this.entries.push({ ...entry, offset: this.offset });
    this.write(record([4, 0x04034b50]), described(entry), Buffer.from(entry.name));
  }

  private write(...pieces: Buffer[]): void {
    const bytes = pieces.length === 1 ? pieces[0]! : Buffer.concat(pieces);
    appendFileSync(this.descriptor, bytes);
    this.offset += bytes.length;
  }
}
