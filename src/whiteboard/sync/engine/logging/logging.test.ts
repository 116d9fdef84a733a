/*
 * Checks the logging chain from the factories down to the posted envelope, with only fetch and the
 * console replaced. The telemetry helper records the posts and decodes their payloads with the
 * real schema, so the tests compare what a receiver would read. Because reports leave in the
 * background, the tests wait for posts to appear before they look at them.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { digest } from '../../../../wire/digest';
import type { TallyoReportEnvelope } from './encoder';
import { reportSchema } from './events';
import { LoggerReportMode, QualityLoggerFactory, TavlaLoggerFactory } from './factories';

afterEach(() => vi.restoreAllMocks());

/** Answers the posts with these codes in turn, then 200, each a moment later. */
function telemetry(...codes: number[]) {
  const posts: TallyoReportEnvelope[] = [];
  let running = 0;
  let mostAtOnce = 0;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_url, options) => {
    // Counts the requests that are open at the same moment; the short wait below keeps each one
    // open long enough for an overlap to show.
    mostAtOnce = Math.max(mostAtOnce, ++running);
    posts.push(JSON.parse(options!.body as string));
    await new Promise((resolve) => setTimeout(resolve, 1));
    running--;
    return new Response(null, { status: codes.shift() ?? 200 });
  });
  const read = ({ payload }: TallyoReportEnvelope, proto: string) =>
    reportSchema.decode(
      proto,
      Uint8Array.from(atob(payload), (c) => c.charCodeAt(0)),
    );
  return { posts, read, mostAtOnce: () => mostAtOnce };
}

describe('whiteboard reports', () => {
  it('leave one after another, and one that fails three times is dropped', async () => {
    const { posts, read, mostAtOnce } = telemetry(200, 500, 500, 500);
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    vi.spyOn(console, 'info').mockImplementation(() => {});
    const logger = new TavlaLoggerFactory('team', 'app').createRealtimeLogger('room', 'sg');
    for (const n of [1, 2, 3]) logger.info(n);
    await vi.waitFor(() => expect(posts).toHaveLength(5));
    expect(posts.map((post) => read(post, 'DebugLog').message)).toEqual(['1', '2', '2', '2', '3']);
    expect(mostAtOnce()).toBe(1);
    // Only the dropped line warns; its first two failures are silent retries.
    await vi.waitFor(() => expect(warn).toHaveBeenCalledOnce());
    expect(String(warn.mock.calls[0])).toContain('3 times failed');
  });

  it('go on behind one that is never answered', async () => {
    const { posts, read } = telemetry();
    const timeUp = new AbortController();
    // Gives the first request a signal that the test controls, so that it need not wait for the
    // real time limit.
    vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(timeUp.signal);
    // Replaces only the first answer: it stays open until the signal aborts, and it is not
    // recorded in posts.
    vi.mocked(fetch).mockImplementationOnce(
      (_url, options) =>
        new Promise((_resolve, reject) => options!.signal?.addEventListener('abort', reject)),
    );
    vi.spyOn(console, 'info').mockImplementation(() => {});
    const logger = new TavlaLoggerFactory('team', 'app').createRealtimeLogger('room', 'sg');
    for (const n of [1, 2]) logger.info(n);
    // The second line must still be queued here. Waiting also makes sure that the abort listener
    // is in place before the signal fires.
    await vi.waitFor(() => expect(fetch).toHaveBeenCalledOnce());
    timeUp.abort();
    await vi.waitFor(() => expect(posts.map((post) => read(post, 'DebugLog').message)).toEqual(['1', '2']));
  });

  it('carry their tags and figures as text, and a signature', async () => {
    const { posts, read } = telemetry();
    const factory = new QualityLoggerFactory('team', 'app');
    // A number and a boolean go in; the decoded report below has them as '12' and 'false'.
    factory.createQualityConnectionCommitter('room', 'sg').commit({ retryCount: 12, isReconnection: false });
    await vi.waitFor(() => expect(posts).toHaveLength(1));
    const { id, src, payload, qos, ts, sign } = posts[0]!;
    expect({ id, src, qos }).toEqual({ id: 9120, src: 'whiteBoard', qos: 1 });
    // The envelope's time is in seconds, not milliseconds.
    expect(Math.abs(ts - Date.now() / 1000)).toBeLessThan(5);
    // Recomputed from the received values, so a change to the order or the names of the signed
    // parts fails here.
    expect(sign).toBe(digest(`payload=${payload}&src=whiteBoard&ts=${ts}`));
    expect(read(posts[0]!, 'QualityConnection')).toMatchObject({
      teamUUID: 'team',
      uuid: 'room',
      kind: 'connected',
      retryCount: '12',
      isReconnection: 'false',
      vid: 2,
    });
  });

  it('print what passes the mask, without secrets, and stay here when banned', () => {
    const { posts } = telemetry();
    const print = vi.spyOn(console, 'error').mockImplementation(() => {});
    const info = vi.spyOn(console, 'info').mockImplementation(() => {});
    const options = { reportDebugLogMode: LoggerReportMode.BanReport, printLevelMask: 'warn' } as const;
    const logger = new TavlaLoggerFactory('team', 'app', options).createRealtimeLogger('room', 'sg');
    // Info ranks 1 and the mask warn ranks 2, so this line is not printed.
    logger.info('quiet');
    logger.error('join', 1, true, new TypeError('bad {"roomToken":"abc.def"}'));
    expect(info).not.toHaveBeenCalled();
    const [prefix, message] = print.mock.calls[0]!;
    expect(prefix).toBe('[Tavla]');
    // The stack's first "at" line must follow the header directly, which shows that the header is
    // not repeated; the token's value is masked.
    expect(message).toMatch(/^join 1 true TypeError: bad \{"roomToken":"\*\*\*"\}\n\s+at /);
    expect(posts).toEqual([]);
  });
});
