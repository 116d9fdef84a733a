/*
 * Checks the logger together with the upload cycle behind it, against scripted HTTP answers and a
 * fake clock. Each test gets a new logger with a silent console and upload switched on. That
 * switch is a shared parameter, so it is turned off again after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { scriptHttp, type SentRequest } from '../testing/scripted-http';
import { LogLevel, SdkLogger } from './logger';

interface Line {
  payload_str: string;
  log_level: number;
  log_item_id: number;
}
/**
 * The lines are JSON text within the JSON body, hence the parsing here.
 */
const linesOf = ({ body }: SentRequest) => JSON.parse(String(body.payload)) as Line[];
const idsOf = (request: SentRequest) => linesOf(request).map((line) => line.log_item_id);

let logger: SdkLogger;
beforeEach(() => {
  // Starting at 0 lets `request.at` be read as ms since the test began.
  vi.useFakeTimers({ now: 0 });
  logger = new SdkLogger();
  logger.setLogLevel(LogLevel.NONE);
  logger.enableLogUpload();
});
afterEach(() => {
  logger.disableLogUpload();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const write = (lines: number) => Array.from({ length: lines }, (_, i) => logger.debug('line', i));

test('waiting lines go out in batches of 10, 3 s apart, once upload has started', async () => {
  const sent = scriptHttp(() => 'OK');
  write(25);
  await vi.runAllTimersAsync();
  expect(sent).toHaveLength(0);
  logger.startUpload();
  await vi.runAllTimersAsync();
  expect(sent.map((request) => [request.at, idsOf(request).length])).toEqual([
    [0, 10],
    [3000, 10],
    [6000, 5],
  ]);
  expect(sent[0]).toMatchObject({ url: 'http://localhost:8300/upload/v1', body: { sdk_version: '4.5.0' } });
  write(1);
  await vi.runAllTimersAsync();
  expect(sent).toHaveLength(4);
});

test('a batch that was not accepted comes again, soon once and then every second', async () => {
  // 'ok' is refused because the answer must be exactly 'OK', and the second answer fails by its
  // status. The waits add up: 200, then 1000 more, then 3000 after the accepted batch, which gives
  // 4200.
  const sent = scriptHttp(
    (_request, index) => ['ok', new Response('OK', { status: 500 }), 'OK', 'OK'][index],
  );
  write(1);
  logger.startUpload();
  write(3);
  await vi.runAllTimersAsync();
  expect(sent.map((request) => [request.at, idsOf(request)])).toEqual([
    [0, [0]],
    [200, [0]],
    [1200, [0]],
    [4200, [1, 2, 3]],
  ]);
});

test('switching upload off drops what waits', async () => {
  const sent = scriptHttp(() => 'no');
  write(1);
  logger.startUpload();
  // The first try has been refused by now and the next is due at 200 ms; it must find nothing left
  // to post.
  await vi.advanceTimersByTimeAsync(100);
  logger.disableLogUpload();
  write(1);
  await vi.runAllTimersAsync();
  expect(sent).toHaveLength(1);
});

test('secrets and unserialisable arguments do no harm', async () => {
  const sent = scriptHttp(() => 'OK');
  // `JSON.stringify` throws on a circular object and on a bigint, yet the line has to arrive.
  const ring: Record<string, unknown> = {};
  ring.self = ring;
  logger.info('joined', { token: 'hidden treasure' }, new Error('why'), ring, 10n);
  logger.startUpload();
  await vi.runAllTimersAsync();
  const [line] = linesOf(sent[0] as SentRequest);
  expect(line?.payload_str).toMatch(/Orvana-SDK \[INFO\]:.*joined.*why.* $/);
  expect(line?.payload_str).not.toContain('treasure');
});

test('the console gets the lines of its level and above', () => {
  type Print = (...args: unknown[]) => void;
  const print = { log: vi.fn<Print>(), warn: vi.fn<Print>(), error: vi.fn<Print>() };
  vi.stubGlobal('console', print);
  logger.setLogLevel(LogLevel.WARNING);
  logger.info('quiet');
  logger.warning('loud', 1);
  // Levels out of range are clamped: -3 acts as DEBUG and 9 as NONE, which silences even errors.
  logger.setLogLevel(-3);
  logger.debug('all');
  logger.setLogLevel(9);
  logger.error('none');
  expect(print.warn.mock.calls).toEqual([
    [expect.stringMatching(/ %cOrvana-SDK \[WARNING\]:$/), expect.stringContaining('color'), 'loud', 1],
  ]);
  expect([print.log.mock.calls.length, print.error.mock.calls.length]).toEqual([1, 0]);
});
