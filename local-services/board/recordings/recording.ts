/*
 * Turns one board's folder into replies for a viewer: which stretches of its past match a time,
 * and the frames of one stretch with the snapshot to start from. Both public methods first await
 * `slices()`, which brings the frame index up to date and joins it with the noted beginnings and
 * ends of slices; the private helpers rely on that index being current. Frames and snapshots go
 * out as the bytes on disk, without being parsed. What can't be found ends as a 404 `Refusal`.
 */
import path from 'node:path';
import {
  endOf,
  lastFrameOf,
  type FramesQuery,
  type RecordedRange,
  type RecordedSlice,
  type SlicesQuery,
  type SlicesReply,
} from '../../../src/wire/recordings';
import { readIfThere } from '../../data-folder';
import { Refusal } from '../../http';
import { FrameIndex } from './frame-index';
import { listSnapshots, readSnapshot } from './kept-snapshots';
import { readSlices } from './slices';

const USUAL_LIMIT = 1000;
/** Of the frames in one reply, whatever limit was asked for. */
export const MAX_BYTES = 8_000_000;

/** The past of one whiteboard, read from its folder. */
export class Recording {
  /**
   * Shared by all calls, so each reads only what the log has gained since the last.
   */
  private readonly index: FrameIndex;

  constructor(
    private readonly id: string,
    private readonly folder: string,
    /** The time while somebody is at the board: its last slice still grows. */
    private readonly openUntil: () => number | undefined,
  ) {
    this.index = new FrameIndex(path.join(folder, 'frames.ndjson'));
  }

  /** A duration without a beginning counts from that of the first slice. */
  async search({ slice: uuid, begin: wanted, duration = Infinity }: SlicesQuery): Promise<SlicesReply> {
    const named = (await this.slices()).filter((slice) => uuid === undefined || slice.uuid === uuid);
    const begin = wanted ?? named[0]?.beginTimestamp ?? 0;
    const end = begin + duration;
    // Both ends count: a slice that ended at 320 still matches a search that begins at 320.
    const slices = named.filter((slice) => slice.beginTimestamp <= end && endOf(slice) >= begin);
    return {
      slices,
      range: slices.length ? this.rangeOf(slices, begin, end) : null,
      schema: readIfThere(path.join(this.folder, 'schema'))?.toString() ?? null,
      snapshots: listSnapshots(this.folder),
    };
  }

  /** A `FramesReply`, put together from texts that are there already. */
  async frames(uuid: string, query: FramesQuery): Promise<Buffer> {
    const slice = (await this.slices()).find((other) => other.uuid === uuid);
    if (!slice) throw new Refusal(404, 'no such slice');
    const mark = query.from === undefined ? this.snapshotFor(slice, query.snap) : undefined;
    const from = query.from ?? (mark?.f ?? 0) + 1;
    const last = lastFrameOf(slice);
    // One past the last frame is allowed: a viewer who has them all gets an empty list and a
    // `next` of null.
    if (from < 1 || from > last + 1) throw new Refusal(404, 'no such frame');
    const to = Math.min(last, this.endOfReply(from, query));
    const [snap, frames] = await Promise.all([
      mark ? readSnapshot(this.folder, mark) : 'null',
      this.index.read(from, to),
    ]);
    const parts = [`{"next":${to < last ? to + 1 : null},"snap":`, snap, ',"frames":[', frames, ']}'];
    return Buffer.concat(parts.map((part) => (typeof part === 'string' ? Buffer.from(part) : part)));
  }

  private endOfReply(from: number, { limit = USUAL_LIMIT, until = Infinity }: FramesQuery): number {
    // One frame beyond `until` goes along: with frames at 100, 200 and 300 and an `until` of 200
    // it is 2 + 1 = 3. It is at least `from`, so that an early `until` doesn't keep a viewer in
    // place.
    const afterUntil = Math.max(from, this.index.frameAt(until) + 1);
    return Math.min(from + limit - 1, afterUntil, this.index.lastWithin(from, MAX_BYTES));
  }

  private snapshotFor({ beginFrame }: RecordedSlice, wanted: number | undefined) {
    const marks = listSnapshots(this.folder);
    // Strictly before the slice, so that the frames after the snapshot run into the slice without
    // a gap.
    if (wanted === undefined) return marks.findLast(({ f }) => f < beginFrame);
    const mark = marks.find(({ f }) => f === wanted);
    if (!mark) throw new Refusal(404, 'no such snapshot');
    return mark;
  }

  private rangeOf(slices: RecordedSlice[], wantedBegin: number, wantedEnd: number): RecordedRange {
    const [first, last] = [slices[0]!, slices.at(-1)!];
    const begin = Math.max(wantedBegin, first.beginTimestamp);
    const end = Math.min(wantedEnd, endOf(last));
    // `begin - 1` lets a frame at `begin` itself count: for 200, `frameAt(199)` is 1, so the range
    // starts with frame 2.
    const beginFrame = Math.max(first.beginFrame, this.index.frameAt(begin - 1) + 1);
    const lastFrame = Math.min(lastFrameOf(last), this.index.frameAt(end));
    const framesCount = Math.max(0, lastFrame - beginFrame + 1);
    return { beginTimestamp: begin, duration: end - begin, beginFrame, framesCount };
  }

  /** Those in which something has happened. */
  private async slices(): Promise<RecordedSlice[]> {
    await this.index.catchUp();
    const { head } = this.index;
    return readSlices(this.folder).flatMap(({ uuid, beginTimestamp, beginFrame, endTimestamp }, i, all) => {
      const next = all[i + 1];
      const last = Math.min(head, (next?.beginFrame ?? Infinity) - 1);
      if (last < beginFrame) return [];
      // Only the last slice can still be open. One that never got an end falls to 0 here, and the
      // time of its last frame decides below.
      const closedAt = endTimestamp ?? (next ? undefined : this.openUntil()) ?? 0;
      const duration = Math.max(closedAt, this.index.timeOf(last), beginTimestamp) - beginTimestamp;
      return {
        uuid,
        roomUUID: this.id,
        beginTimestamp,
        duration,
        beginFrame,
        framesCount: last - beginFrame + 1,
      };
    });
  }
}
