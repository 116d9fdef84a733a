/*
 * Drives a fresh reporter in each test against scripted HTTP and a fake clock, then parses the
 * posted batches. Key events such as sessions and joins leave at once, while API records gather
 * until a batch is full or a timer tick finds them due, so the tests move the clock to that
 * moment. `sessionInit` posts an event of its own, which is why checks of later reports skip the
 * first request or empty `sent` beforehand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SdkParameters } from '../parameters';
import { scriptHttp, type SentRequest } from '../testing/scripted-http';
import { ApiName } from './api-names';
import { reportApiInvokeDecorator } from './decorator';
import { SdkEventReporter } from './event-reporter';
import { logger, LogLevel } from './logger';
import type { ReportItem } from './report-items';

/**
 * A batch carries each event as a JSON text of its own, so the events are parsed one by one.
 */
const itemsOf = ({ body }: SentRequest) =>
  (body.payloads as string[]).map((text) => JSON.parse(text) as ReportItem);
const SESSION = { cname: 'room', appid: 'app', mode: 'live' };
const INVOKE = { name: ApiName.PUBLISH, options: [1], tag: 'tracer' };

let reporter: SdkEventReporter;
beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
  logger.setLogLevel(LogLevel.NONE);
  reporter = new SdkEventReporter();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  // The parameter table outlives a test, so blocked tags would silence API records in the next
  // one.
  SdkParameters.NOT_REPORT_EVENT = [];
});

test('a session is announced once, and unknown ones report nothing', async () => {
  const sent = scriptHttp(() => ({}));
  // Session 's' doesn't exist yet, so this adds nothing to the three requests counted below.
  reporter.streamSwitch('s', { isdual: true, succ: true });
  reporter.sessionInit('s', SESSION);
  reporter.sessionInit('s', { ...SESSION, cname: 'other' });
  // Puts the join 40 ms after the session's start. Its `lts` lies 30 ms back, which gives `elapse`
  // 40 and `eventElapse` 30.
  vi.advanceTimersByTime(40);
  reporter.joinGateway('s', {
    lts: Date.now() - 30,
    succ: true,
    ec: null,
    addr: 'a',
    uid: 5,
    cid: 6,
    vid: '7',
  });
  reporter.subscribe('s', {
    lts: Date.now(),
    succ: false,
    ec: 'TIMEOUT',
    audio: true,
    video: false,
    peerid: 'anna',
    subscribeRequestid: 1,
    p2pid: 2,
  });
  await vi.advanceTimersByTimeAsync(0);
  const [session, join, subscribe] = sent.flatMap(itemsOf);
  expect(sent).toHaveLength(3);
  expect(sent[0]?.url).toBe('http://localhost:6443/events/messages');
  expect(session).toMatchObject({
    type: 'SESSION',
    data: { cname: 'room', eventType: 'SESSION_INIT', success: true },
  });
  expect(join).toMatchObject({
    type: 'JOIN_GATEWAT',
    data: { eventType: 'JOIN_GATEWAY', elapse: 40, eventElapse: 30, uid: 5, vid: '7', gatewayAddr: 'a' },
  });
  // The text id 'anna' goes to `peerSuid` and leaves `peer` null; uid 5 was remembered from the
  // join.
  expect(subscribe?.data).toMatchObject({ peerSuid: 'anna', peer: null, uid: 5, errorCode: 'TIMEOUT' });
  // The clock stands at 1,000,040 ms, which rounds to 1000 s. The join's vid '7' becomes a number
  // in the batch.
  expect(sent[2]?.body).toMatchObject({ msgType: 'EventMessages', sentTs: 1000, vid: 7 });
});

test('no two events have one time, and what no host took comes again in order', async () => {
  let isDown = true;
  const sent = scriptHttp(() => (isDown ? Promise.reject(new Error('down')) : {}));
  reporter.sessionInit('s', SESSION);
  for (let i = 0; i < 24; i++) reporter.joinChannelTimeout('s', i);
  await vi.advanceTimersByTimeAsync(0);
  // One session event and 24 time-outs go out singly, and each is tried at two hosts: 25 × 2 = 50.
  expect(sent.map(({ url }) => url)).toHaveLength(50);
  isDown = false;
  sent.length = 0;
  // Two timer ticks are needed, as one batch takes at most 20 of the 25 events that came back.
  await vi.advanceTimersByTimeAsync(2 * SdkParameters.EVENT_REPORT_SEND_INTERVAL + 1);
  expect(sent.map((request) => itemsOf(request).length)).toEqual([20, 5]);
  const items = sent.flatMap(itemsOf);
  expect(items.slice(1).map(({ data }) => data.timeout)).toEqual(Array.from({ length: 24 }, (_, i) => i));
  // The events were all reported at one instant. The queue moves a repeated time past the latest
  // one, and does so again on resending.
  expect(new Set(items.map(({ data }) => data.lts)).size).toBe(25);
});

test("what no host took of a plug-in's own list comes again too", async () => {
  let isDown = true;
  const sent = scriptHttp(() => (isDown ? Promise.reject(new Error('down')) : {}));
  // The caller's list is emptied by the first try. After the failure the item joins the queue's
  // own key events, where the next tick finds it.
  reporter.sendItems([{ type: 'WORKER_EVENT', data: { lts: 1, said: 'hello' } }], true);
  await vi.advanceTimersByTimeAsync(0);
  isDown = false;
  sent.length = 0;
  await vi.advanceTimersByTimeAsync(SdkParameters.EVENT_REPORT_SEND_INTERVAL);
  expect(sent.flatMap(itemsOf)).toMatchObject([{ data: { said: 'hello' } }]);
});

test('the backup host is tried once, and a proxy carries the reports when there is one', async () => {
  // Only the very first request fails, so the session event alone goes on to the backup host.
  const sent = scriptHttp((_request, index) => (index ? {} : Promise.reject(new Error('down'))));
  SdkParameters.EVENT_REPORT_BACKUP_DOMAIN = 'backup.localhost';
  reporter.sessionInit('s', SESSION);
  await vi.advanceTimersByTimeAsync(0);
  reporter.setProxyServer('proxy.localhost');
  reporter.joinChannelTimeout('s', 5);
  await vi.advanceTimersByTimeAsync(0);
  // Takes precedence over the proxy and is used as it stands, with no port or path added.
  reporter.url = 'http://own.localhost/reports';
  reporter.joinChannelTimeout('s', 6);
  await vi.advanceTimersByTimeAsync(0);
  expect(sent.map(({ url }) => url)).toEqual([
    'http://localhost:6443/events/messages',
    'http://backup.localhost:6443/events/messages',
    'http://proxy.localhost/rs/?h=localhost&p=6443&d=/events/messages',
    'http://own.localhost/reports',
  ]);
});

test('API records gather: ten go at once, fewer after 5 s', async () => {
  const sent = scriptHttp(() => ({}));
  reporter.sessionInit('s', SESSION);
  await vi.advanceTimersByTimeAsync(0);
  sent.length = 0;
  for (let i = 0; i < 13; i++) reporter.reportApiInvoke('s', INVOKE).onSuccess(i);
  await vi.advanceTimersByTimeAsync(0);
  expect(sent.map((request) => itemsOf(request).length)).toEqual([10]);
  // Ticks come every 3 s and normal events may gather for 5 s: the tick at 3 s is too early for
  // the remaining three, the one at 6 s sends them.
  await vi.advanceTimersByTimeAsync(6001);
  expect(sent.map((request) => itemsOf(request).length)).toEqual([10, 3]);
  const [first, second] = sent.flatMap(itemsOf);
  expect(first).toMatchObject({
    type: 'API_INVOKE',
    data: { apiName: 'Client.publish', options: '[1]', success: true },
  });
  // The first result is 0, and falsy values are left out of the payload; the second, 1, arrives as
  // text.
  expect(first?.data).not.toHaveProperty('execResult');
  expect(second?.data.execResult).toBe('1');
});

test('a call without an answer is reported after a minute, its late answer too', async () => {
  const sent = scriptHttp(() => ({}));
  reporter.sessionInit('s', SESSION);
  const call = reporter.reportApiInvoke('s', INVOKE);
  await vi.advanceTimersByTimeAsync(66_000);
  // The time-out at 60 s sends a record but leaves the call open. This error is therefore still
  // reported and closes the call, so the `onSuccess` after it throws.
  call.onError(new Error('too late'));
  expect(() => call.onSuccess()).toThrow('Client.publish: this api invoke is end');
  await vi.advanceTimersByTimeAsync(6000);
  const records = sent.slice(1).flatMap(itemsOf);
  // Both records belong to one call and share its `invokeId`. Error codes are written as JSON,
  // hence the inner quotes.
  expect(records.map(({ data }) => [data.invokeId, data.success, data.errorCode])).toEqual([
    [1, false, '"API_INVOKE_TIMEOUT"'],
    [1, false, '"Error: too late"'],
  ]);
});

test('records without a session wait for the first client that has one', async () => {
  const sent = scriptHttp(() => ({}));
  reporter
    .reportApiInvoke(null, { name: ApiName.CREATE_CLIENT, options: { token: 'secret text' } })
    .onSuccess();
  // The client without an id is passed over. The second lends 's', but that session isn't known
  // yet, so the record goes back to waiting.
  reporter.clientList.push({ _sessionId: null }, { _sessionId: 's' });
  await vi.advanceTimersByTimeAsync(6000);
  expect(sent).toHaveLength(0);
  reporter.sessionInit('s', SESSION);
  await vi.advanceTimersByTimeAsync(9000);
  expect(sent.slice(1).flatMap(itemsOf)).toMatchObject([{ data: { sid: 's', options: '{"token":"***"}' } }]);
});

test('throttled calls leave one record, and unwanted tags none', async () => {
  const sent = scriptHttp(() => ({}));
  reporter.sessionInit('s', SESSION);
  for (const volume of [1, 2, 3])
    reporter
      .reportApiInvoke('s', { name: ApiName.LOCAL_AUDIO_TRACK_SET_VOLUME, options: [volume] }, 300)
      .onSuccess();
  // The throttled calls above carry no tag, so this blocks only the call that follows.
  SdkParameters.NOT_REPORT_EVENT = ['tracer'];
  reporter.reportApiInvoke('s', INVOKE).onSuccess();
  // Runs beyond the 60 s time-out: the calls that the throttle dropped are closed and must not
  // turn up as timed out.
  await vi.advanceTimersByTimeAsync(70_000);
  expect(
    sent
      .slice(1)
      .flatMap(itemsOf)
      .map(({ data }) => data.options),
  ).toEqual(['[3]']);
});

test('a decorated method is reported under its owner, with its outcome and without its secret', async () => {
  const sent = scriptHttp(() => ({}));
  reporter.sessionInit('s', SESSION);
  // Without this choice all arguments would be reported, the secret among them.
  const decorate = reportApiInvokeDecorator({ report: reporter, options: ([mode]) => [mode] });
  class Safe {
    readonly _sessionId = 's';
    /**
     * The decorator is applied by hand here. The function it returns takes `this` from the call,
     * and through it finds the session id and the owner.
     */
    lock = decorate((mode: string, secret: string) => mode + secret, { name: 'lock' });
    open = decorate(() => Promise.reject(new Error('stuck')), { name: 'open' });
  }
  const client = new Safe();
  // A listed object is reported as 'Client'; the unlisted one below goes by its class name,
  // 'Safe'.
  reporter.clientList.push(client);
  expect(client.lock('aes', '1234')).toBe('aes1234');
  await expect(new Safe().open()).rejects.toThrow('stuck');
  await vi.advanceTimersByTimeAsync(7000);
  const records = sent.slice(1).flatMap(itemsOf);
  expect(records).toMatchObject([
    { data: { apiName: 'Client.lock', success: true, options: '["aes"]' } },
    { data: { apiName: 'Safe.open', success: false, errorCode: '"Error: stuck"' } },
  ]);
  // The return value 'aes1234' holds the secret too, so this also checks that the decorator leaves
  // results out.
  expect(JSON.stringify(records)).not.toContain('1234');
});

test('custom reports are limited to so many in 5 s, and tell their failure', async () => {
  const item = { reportId: 'r', category: 'c', event: 'e', label: 'l', value: 1 };
  const items = (count: number) => Array.from({ length: count }, () => item);
  const sent = scriptHttp((_request, index) => (index ? Promise.reject(new Error('down')) : {}));
  await reporter.sendCustomReportMessage('s', items(15));
  expect(itemsOf(sent[0] as SentRequest)[0]).toEqual({ type: 'USER_ANALYTICS', data: { sid: 's', ...item } });
  // 15 and 10 make 25, more than the 20 allowed within 5 s.
  await expect(reporter.sendCustomReportMessage('s', items(10))).rejects.toMatchObject({
    code: 'CUSTOM_REPORT_FREQUENCY_TOO_HIGH',
  });
  // The first 15 no longer count, so the next ten pass the limit and fail at the hosts instead.
  await vi.advanceTimersByTimeAsync(5000);
  await expect(reporter.sendCustomReportMessage('s', items(10))).rejects.toMatchObject({
    code: 'CUSTOM_REPORT_SEND_FAILED',
  });
});

test('a long worker text is spread over several events', async () => {
  const sent = scriptHttp(() => ({}));
  reporter.sessionInit('s', SESSION);
  // 'ü' takes two bytes in UTF-8: the text has 1300 characters but 1700 bytes. The limit below is
  // in bytes and covers an event's whole data, not just its payload.
  const payload = 'ü'.repeat(400) + 'a'.repeat(900);
  reporter.workerEvent('s', { payload });
  await vi.advanceTimersByTimeAsync(0);
  const pieces = sent.slice(1).flatMap(itemsOf);
  expect(pieces.length).toBeGreaterThan(1);
  // The pieces must join up to the same text, with no character lost or cut in two.
  expect(pieces.map(({ data }) => data.payload).join('')).toBe(payload);
  for (const { data } of pieces)
    expect(new TextEncoder().encode(JSON.stringify(data)).length).toBeLessThanOrEqual(1300);
});
