import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { REASONS, Unconvertible, type Job } from './job';
import type { ZipEntry, ZipReader } from './zip-reader';
import { ZipWriter } from './zip-writer';

/** What a conversion makes: every file once by itself and once in the package. All names are ours. */
export class Output {
  private readonly zip: ZipWriter;
  private written = 0;

  constructor(private readonly job: Job) {
    this.zip = new ZipWriter(path.join(job.folder, `${job.uuid}.zip`));
  }

  /** Gives the file's address. */
  put(name: string, content: string | Buffer): string {
    const bytes = typeof content === 'string' ? Buffer.from(content) : content;
    writeFileSync(this.placeFor(name, bytes.length), bytes);
    this.zip.add(`${this.job.uuid}/${name}`, bytes);
    return `${this.job.address}/${name}`;
  }

  /** The same for an entry of an archive, which is streamed. */
  async copy(name: string, archive: ZipReader, entry: ZipEntry): Promise<string> {
    const file = this.placeFor(name, entry.size);
    try {
      await archive.extract(entry, file);
    } catch (error) {
      rmSync(file, { force: true });
      throw error;
    }
    await this.zip.addFile(`${this.job.uuid}/${name}`, file);
    return `${this.job.address}/${name}`;
  }

  close(): void {
    this.zip.close();
  }

  /** A master is written again for each slide, so a small file can make a huge package. */
  private placeFor(name: string, size: number): string {
    this.written += size;
    if (this.written > this.job.limits.unpackedBytes) throw new Unconvertible(REASONS.tooLarge);
    const file = path.join(this.job.folder, this.job.uuid, name);
    mkdirSync(path.dirname(file), { recursive: true });
    return file;
  }
}
