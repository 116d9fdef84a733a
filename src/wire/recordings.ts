import type { BoardFrame, BoardSlice, Json } from './board';

/**
 * What a whiteboard's past is read with. Its frames are numbered through all its life; a slice is the
 * stretch from the first connection to an empty board until the last one has gone.
 */

/** A stretch of time, ms, and the frames in it. */
export interface RecordedRange {
  beginTimestamp: number;
  duration: number;
  beginFrame: number;
  framesCount: number;
}

export type RecordedSlice = BoardSlice & RecordedRange;

/** The model exactly after frame `f`, whose time was `ts`. */
export interface SnapshotMark {
  f: number;
  ts: number;
}

/** Query of `GET /v5/rooms/{boardId}/slices`. */
export interface SlicesQuery {
  slice?: string;
  begin?: number;
  duration?: number;
}

export interface SlicesReply {
  /** Those that the question touches, whole and oldest first. */
  slices: RecordedSlice[];
  /** What they hold of the time that was asked for. Null without slices. */
  range: RecordedRange | null;
  /** Hash of the formats of the model that the board was drawn with; null when nobody has said. */
  schema: string | null;
  /** Oldest first. */
  snapshots: SnapshotMark[];
}

/** Query of `GET /v5/rooms/{boardId}/slices/{uuid}/frames`. */
export interface FramesQuery {
  /** May lie before the slice. Without it the reply begins with a snapshot. */
  from?: number;
  /** Frame of that snapshot; by default the newest before the slice. */
  snap?: number;
  limit?: number;
  /** The reply ends with the first frame after this time. */
  until?: number;
}

export interface FramesReply {
  /** Null: a new model, or `from` was given. */
  snap: (SnapshotMark & { d: Json }) | null;
  frames: BoardFrame[];
  /** Null at the end of the slice. */
  next: number | null;
}

/** Reply of `GET /v5/classes/{roomUuid}/boards`: the boards that the caller has been at, oldest first. */
export interface ClassBoardsReply {
  boards: { boardId: string; replayToken: string }[];
}

export const lastFrameOf = ({ beginFrame, framesCount }: RecordedRange): number =>
  beginFrame + framesCount - 1;

export const endOf = ({ beginTimestamp, duration }: RecordedRange): number => beginTimestamp + duration;
