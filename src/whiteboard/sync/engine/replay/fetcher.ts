import type { FramesQuery, FramesReply, SlicesQuery, SlicesReply } from '../../../../wire/recordings';
import { isRefusal, type PilvoFetcher } from '../connection/fetcher';

/** For one reply, which may hold a whole board. */
const ANSWER_MS = 30_000;
/** Ms before each further try for frames: together they outlast a restart of the service. */
const RETRIES_MS = [200, 500, 1000, 2000, 4000, 8000];

/** Which part of which board's past. */
export interface ReplayRange {
  region: string;
  room: string;
  roomToken: string;
  slice?: string;
  beginTimestamp?: number;
  duration?: number;
}

const pause = (ms: number, signal: AbortSignal): Promise<void> =>
  new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      signal.removeEventListener('abort', end);
      resolve();
    };
    const timer = setTimeout(end, ms);
    signal.addEventListener('abort', end);
  });

function textOf(query: SlicesQuery | FramesQuery): string {
  const given = Object.entries(query).filter(([, value]) => value !== undefined && value !== Infinity) as [
    string,
    string | number,
  ][];
  const texts = given.map(([name, value]) => [
    name,
    String(typeof value === 'number' ? Math.floor(value) : value),
  ]);
  return String(new URLSearchParams(texts));
}

/** Reads a board's past from the service. */
export class RecordingFetcher {
  constructor(
    private readonly range: ReplayRange,
    private readonly fetcher: PilvoFetcher,
  ) {}

  searchSlices(): Promise<SlicesReply> {
    const { slice, beginTimestamp: begin, duration } = this.range;
    return this.get(`slices?${textOf({ slice, begin, duration })}`);
  }

  /** Somebody is watching, so a broken line is waited out. */
  async fetchFrames(slice: string, query: FramesQuery, signal: AbortSignal): Promise<FramesReply> {
    for (let tries = 0; ; tries++)
      try {
        return await this.get(`slices/${encodeURIComponent(slice)}/frames?${textOf(query)}`, signal);
      } catch (error) {
        const wait = RETRIES_MS[tries];
        if (isRefusal(error) || signal.aborted || wait === undefined) throw error;
        await pause(wait, signal);
      }
  }

  private get<T>(path: string, signal?: AbortSignal): Promise<T> {
    const { room, roomToken: token } = this.range;
    const options = { what: 'the recording', answerMs: ANSWER_MS, headers: { token }, signal };
    return this.fetcher.get(`/v5/rooms/${encodeURIComponent(room)}/${path}`, options);
  }
}
