import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { digest } from '../../wire/digest';
import { EduLogger } from '../logging/logger';
import { scriptFetch, type SentRequest } from '../testing/scripted-fetch';
import { EventReporter } from './event-reporter';

let reporter: EventReporter;
let sent: SentRequest[];
beforeEach(() => {
  EduLogger.setLogLevel('None');
  vi.useFakeTimers({ now: 1000 });
  sent = scriptFetch({ code: '0', data: 'ok' });
  reporter = new EventReporter('rte');
  reporter.initReportParams({ sid: 's', rid: 'r', appId: 'app', uid: 'amy2' });
});
afterEach(() => {
  reporter.stopHB();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const head = { ctype: 'tovraClass', platform: 'web', version: '1.1.0', appId: 'app' };

test('a measured step is reported with its time and outcome', async () => {
  reporter.startTick('joinRoom', 'rtm', 'joinChannel');
  vi.advanceTimersByTime(250);
  const labels = { api: 'joinChannel', result: false, errCode: '4' };
  expect(await reporter.reportElapse('joinRoom', 'rtm', labels)).toBe('ok');
  expect(sent[0]).toMatchObject({
    url: expect.stringMatching(/\/cn\/v1\.0\/projects\/app\/app-dev-report\/v1\/report$/),
    body: {
      pts: [
        {
          m: 'event',
          ls: { ...head, event: 'joinRoom', category: 'rtm', ...labels, result: '0' },
          vs: { elapse: 250 },
        },
      ],
      sign: digest('src=rte&ts=1250'),
      src: 'rte',
      ts: 1250,
    },
  });
  await reporter.reportElapse('joinRoom', 'end');
  expect(sent[1]!.body).toMatchObject({ pts: [{ vs: { elapse: 0 } }] });
});

test('a user counts as online every ten seconds while connected, however often it is started', async () => {
  reporter.startHB();
  reporter.startHB();
  await vi.advanceTimersByTimeAsync(9_999);
  expect(sent).toEqual([]);
  reporter.updateConnectionState('CONNECTED');
  await vi.advanceTimersByTimeAsync(20_001);
  expect(sent.map(({ body }) => body)).toMatchObject(
    Array(3).fill({ pts: [{ m: 'online_user', ls: head, vs: { count: 1 } }] }),
  );
  reporter.stopHB();
  expect(vi.getTimerCount()).toBe(0);
});

test.each([
  ['the service says no', { code: 0, msg: 'a number' }, 'a number'],
  ['the host is missing', 'no json', /JSON/],
])(
  'a report that fails because %s disturbs nobody who does not wait for it',
  async (_why, reply, message) => {
    const unhandled = vi.fn<() => void>();
    process.on('unhandledRejection', unhandled);
    scriptFetch(reply);
    const report = reporter.reportEC('joinRoom', 'start');
    await vi.advanceTimersByTimeAsync(10);
    vi.useRealTimers();
    await new Promise((resolve) => setTimeout(resolve));
    process.off('unhandledRejection', unhandled);
    expect(unhandled).not.toHaveBeenCalled();
    await expect(report).rejects.toThrow(message);
  },
);

test('after the logout nothing is sent', async () => {
  reporter.resetParams();
  await expect(reporter.reportEC('joinRoom', 'start')).rejects.toThrow('missing params: appId: , uid: ');
  expect(sent).toEqual([]);
});
