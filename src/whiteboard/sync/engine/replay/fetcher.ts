import type { FramesQuery, FramesReply, SlicesQuery, SlicesReply } from '../../../../wire/recordings';

/** For one reply, which may hold a whole board. */
const ANSWER_MS = 30_000;
/** Ms before each further try for frames: together they outlast a restart of the service. */
const RETRIES_MS = [200, 500, 1000, 2000, 4000, 8000];
const TOO_MANY_REQUESTS = 429;

/** Which part of which board's past. */
export interface ReplayRange {
  region: string;
  room: string;
  roomToken: string;
  slice?: string;
  beginTimestamp?: number;
  duration?: number;
}

/** The service has said no: asking again won't help. */
class Refused extends Error {}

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
    /** To be tried in turn. */
    private readonly hosts: readonly string[],
    private readonly convert: (url: string) => string = (url) => url,
  ) {}

  searchSlices(): Promise<SlicesReply> {
    const { slice, beginTimestamp: begin, duration } = this.range;
    return this.fetchFromAny(`slices?${textOf({ slice, begin, duration })}`);
  }

  /** Somebody is watching, so a broken line is waited out. */
  async fetchFrames(slice: string, query: FramesQuery, signal: AbortSignal): Promise<FramesReply> {
    for (let tries = 0; ; tries++)
      try {
        return await this.fetchFromAny(`slices/${encodeURIComponent(slice)}/frames?${textOf(query)}`, signal);
      } catch (error) {
        const wait = RETRIES_MS[tries];
        if (error instanceof Refused || signal.aborted || wait === undefined) throw error;
        await pause(wait, signal);
      }
  }

  private async fetchFromAny<T>(path: string, signal?: AbortSignal): Promise<T> {
    let failure: unknown = new Error('no whiteboard host');
    for (const host of this.hosts)
      try {
        return await this.fetchFrom<T>(host, path, signal);
      } catch (error) {
        if (error instanceof Refused) throw error;
        failure = error;
      }
    throw failure;
  }

  private async fetchFrom<T>(host: string, path: string, signal?: AbortSignal): Promise<T> {
    const { room, roomToken: token } = this.range;
    const address = this.convert(`${host}/v5/rooms/${encodeURIComponent(room)}/${path}`);
    const signals = [AbortSignal.timeout(ANSWER_MS), ...(signal ? [signal] : [])];
    const reply = await fetch(address, { headers: { token }, signal: AbortSignal.any(signals) });
    if (reply.ok) return (await reply.json()) as T;
    const { message = `status ${reply.status}` } = (await reply.json().catch(() => ({}))) as {
      message?: string;
    };
    const mayPass = reply.status >= 500 || reply.status === TOO_MANY_REQUESTS;
    throw new (mayPass ? Error : Refused)(`the recording can't be read: ${message}`);
  }
}
