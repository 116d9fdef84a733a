import type { BoardFrame } from '../../../../wire/board';
import {
  endOf,
  lastFrameOf,
  type FramesQuery,
  type FramesReply,
  type RecordedRange,
  type RecordedSlice,
  type SlicesReply,
  type SnapshotMark,
} from '../../../../wire/recordings';
import type { RecordingFetcher } from './fetcher';

/** Frames that are fetched at once while playing. */
const PAGE_FRAMES = 1000;
/** Ms that a seek fetches beyond its moment, so that playing can begin without a wait. */
const LEAD_MS = 1000;

/** What a seek is after: all frames that are beyond neither `f` nor `ts`. */
export type Moment = SnapshotMark;

/** How a board gets to a moment. */
export interface Way {
  /** None: on from where it stands. Null: from a new model. */
  snap?: FramesReply['snap'];
  frames: BoardFrame[];
  /** What came along of the time after the moment. */
  later: BoardFrame[];
}

const isWithin = ({ f, ts }: SnapshotMark, moment: Moment): boolean => f <= moment.f && ts <= moment.ts;

/**
 * One range of a board's past, as it was when it was opened. No frame is kept here: a lesson may have
 * more than a page should hold, and running a frame uses it up.
 */
export class Recording {
  readonly slices: readonly RecordedSlice[];
  readonly range: RecordedRange;
  private snapshots: readonly SnapshotMark[];

  /** `schema` is that of the model which is to run the frames. */
  constructor(
    private readonly fetcher: Pick<RecordingFetcher, 'fetchFrames'>,
    { slices, range, snapshots, schema: recorded }: SlicesReply,
    schema: string,
  ) {
    if (!range) throw new Error('nothing was recorded of this room in this time');
    // Another model would draw another board from the same frames.
    if (recorded !== null && recorded !== schema)
      throw new Error(
        `the recording was made with another version of the whiteboard (${recorded}); this one (${schema}) can't replay it`,
      );
    this.slices = slices;
    this.range = range;
    this.snapshots = snapshots;
  }

  get lastFrame(): number {
    return lastFrameOf(this.range);
  }

  get endTimestamp(): number {
    return endOf(this.range);
  }

  momentOfProgress(ms: number): Moment {
    const { beginTimestamp, duration } = this.range;
    return { f: this.lastFrame, ts: beginTimestamp + Math.max(0, Math.min(ms, duration)) };
  }

  momentOfFrame(f: number): Moment {
    return { f: Math.max(this.range.beginFrame - 1, Math.min(f, this.lastFrame)), ts: this.endTimestamp };
  }

  /** Between two slices, the one before. */
  sliceIndexAt(timestamp: number): number {
    return Math.max(
      0,
      this.slices.findLastIndex(({ beginTimestamp }) => beginTimestamp <= timestamp),
    );
  }

  /** From the nearest snapshot, or from where the board stands if that is nearer. */
  async fetchWay(place: SnapshotMark | undefined, moment: Moment, signal: AbortSignal): Promise<Way> {
    const mark = this.snapshots.findLast((snapshot) => isWithin(snapshot, moment));
    const goesOn = place && isWithin(place, moment) && place.f >= (mark?.f ?? 0);
    let f = (goesOn ? place : mark)?.f ?? 0;
    let snap: Way['snap'] = goesOn ? undefined : null;
    let frames: BoardFrame[] = [];
    let needsSnap = !goesOn && mark !== undefined;
    while (needsSnap || (f < moment.f && isWithin(frames.at(-1) ?? moment, moment))) {
      const start = needsSnap ? { snap: f } : { from: f + 1 };
      const page = await this.fetchPage(
        f,
        { ...start, limit: moment.f - f, until: moment.ts + LEAD_MS },
        signal,
      );
      if (needsSnap) snap = page.snap;
      needsSnap = false;
      frames = frames.concat(page.frames);
      f += page.frames.length;
    }
    const count = frames.findLastIndex((frame) => isWithin(frame, moment)) + 1;
    return { snap, frames: frames.slice(0, count), later: frames.slice(count) };
  }

  /** The next frames after `f`, which must not be the last. */
  async fetchAfter(f: number, signal: AbortSignal): Promise<BoardFrame[]> {
    const limit = Math.min(PAGE_FRAMES, this.lastFrame - f);
    return (await this.fetchPage(f, { from: f + 1, limit }, signal)).frames;
  }

  /** For a snapshot that doesn't load: the frames say the same. */
  passOver(f: number): void {
    this.snapshots = this.snapshots.filter((snapshot) => snapshot.f !== f);
  }

  private async fetchPage(after: number, query: FramesQuery, signal: AbortSignal): Promise<FramesReply> {
    const { uuid } = this.slices.find((slice) => lastFrameOf(slice) > after) ?? this.slices.at(-1)!;
    const page = await this.fetcher.fetchFrames(uuid, query, signal);
    if (query.limit && page.frames?.[0]?.f !== after + 1)
      throw new Error(`the recording lacks frame ${after + 1}`);
    return page;
  }
}
