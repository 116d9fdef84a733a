import { createReadStream, existsSync } from 'node:fs';
import { open } from 'node:fs/promises';

const LINE_END = 0x0a;
const COMMA = 0x2c;
/** A frame's time stands within so many bytes of its beginning, before anything that a client wrote. */
const HEAD_BYTES = 64;
const CHUNK_BYTES = 1_000_000;

const timeIn = (lines: Buffer, start: number): number =>
  Number(/"ts":([\d.]+)/.exec(lines.toString('latin1', start, start + HEAD_BYTES))?.[1]);

/** The highest of 0 to `max` that passes a test which, once it fails, fails for all above. */
function highest(max: number, passes: (n: number) => boolean): number {
  let [low, high] = [0, max];
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (passes(middle)) low = middle;
    else high = middle - 1;
  }
  return low;
}

/**
 * Where each frame of a board's log stands, and its time: line n is frame n. It reads beside the board
 * that writes, and in pieces, so that a long log holds up no class.
 */
export class FrameIndex {
  /** By frame: where its line ends. */
  private readonly ends = [0];
  private readonly times = [0];
  private reading: Promise<unknown> = Promise.resolve();

  constructor(private readonly file: string) {}

  /** Number of the newest frame. */
  get head(): number {
    return this.ends.length - 1;
  }

  /** Takes in what was written since the last time. */
  catchUp(): Promise<void> {
    const read = this.reading.then(() => this.readOn());
    this.reading = read.catch(() => {});
    return read;
  }

  timeOf(f: number): number {
    return this.times[f]!;
  }

  /** The newest frame that isn't later than a time; 0 when there is none. */
  frameAt(timestamp: number): number {
    return highest(this.head, (f) => this.timeOf(f) <= timestamp);
  }

  /** The last frame up to which those from `from` on fit into so many bytes; one always does. */
  lastWithin(from: number, bytes: number): number {
    const end = this.ends[from - 1]! + bytes;
    return Math.max(
      from,
      highest(this.head, (f) => this.ends[f]! <= end),
    );
  }

  /** The frames as the inside of a JSON list. */
  async read(from: number, to: number): Promise<Buffer> {
    if (to < from) return Buffer.alloc(0);
    const start = this.ends[from - 1]!;
    const lines = Buffer.alloc(this.ends[to]! - start - 1);
    const file = await open(this.file);
    await file.read(lines, 0, lines.length, start).finally(() => file.close());
    for (let f = from; f < to; f++) lines[this.ends[f]! - start - 1] = COMMA;
    return lines;
  }

  /** A last line without its end is no frame yet. */
  private async readOn(): Promise<void> {
    if (!existsSync(this.file)) return;
    const chunks = createReadStream(this.file, { start: this.ends.at(-1)!, highWaterMark: CHUNK_BYTES });
    let rest: Buffer = Buffer.alloc(0);
    for await (const chunk of chunks as AsyncIterable<Buffer>) rest = this.take(Buffer.concat([rest, chunk]));
  }

  /** Gives what follows the last whole line. */
  private take(lines: Buffer): Buffer {
    const base = this.ends.at(-1)!;
    let start = 0;
    for (let end; (end = lines.indexOf(LINE_END, start)) >= 0; start = end + 1) {
      this.ends.push(base + end + 1);
      this.times.push(timeIn(lines, start));
    }
    return lines.subarray(start);
  }
}
