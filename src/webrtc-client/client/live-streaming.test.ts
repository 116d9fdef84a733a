import { expect, it, vi } from 'vitest';
import { logger } from '../foundation';
import { reporter } from '../foundation/reporting/event-reporter';
import { LiveStreamingStatusCode as Status } from '../signalling/workers/live-streaming/codes';
import { shownUrl } from '../signalling/workers/live-streaming/shown-url';
import { realServices } from './testing/real-services';

const { services, create, join, asked } = realServices();

const URL = 'rtmp://cdn.example/live/treasure?sign=gold';
const OTHER = 'rtmp://cdn.example/live/other';
const PATIENCE = { timeout: 15_000 };

const answer = (command: string, code = 200, times = 1) =>
  services().stage({ match: `worker ${command}`, body: { code, reason: `about ${URL}` }, times });
const report = (event: string, code: number, url = URL) =>
  services().push('rtc', {
    room: 'show',
    user: 'worker',
    message: { event, code, uid: '9', serverStatus: { url } },
  });
const commands = async () =>
  (await asked()).map(({ clientRequest }) => [clientRequest!.command, clientRequest!.url].join(' '));
const sockets = async () => ((await services().state()) as { sockets: number }).sockets;

async function streamer(...urls: string[]) {
  const client = await join('show', 1);
  const told: string[] = [];
  client.on('live-streaming-error', (url, { code }) => told.push(`${code} ${url}`));
  client.on('live-streaming-warning', (url, { code }) => told.push(`${code} ${url}`));
  client.on('inject-status-change', (...change) => told.push(change.join(' ')));
  await client.setLiveTranscoding({ width: 640, transcodingUsers: [{ uid: 1, x: 5 }] });
  if (urls.length) await answer('PublishStream', 200, urls.length);
  for (const url of urls) await client.startLiveStreaming(url, true);
  return { client, told };
}

it('is refused by the local worker, and leaves nothing behind', async () => {
  const { client } = await streamer();
  await expect(client.startLiveStreaming(URL, true)).rejects.toMatchObject({
    code: 'NOT_SUPPORTED',
    data: { code: 501 },
  });
  await expect.poll(sockets, PATIENCE).toBe(1);
  await expect(client.stopLiveStreaming(URL)).rejects.toThrow('can not find live streaming url to stop');
  await expect(client.addInjectStreamUrl(URL)).rejects.toMatchObject({ code: 'NOT_SUPPORTED' });
});

it('refuses what can not work before it asks anybody', async () => {
  await expect(create().startLiveStreaming(URL)).rejects.toThrow('raw streaming is only support h264');
  await expect(create({ codec: 'h264' }).startLiveStreaming(URL)).rejects.toThrow(
    'can not find stream to raw',
  );
  await expect(create().addInjectStreamUrl(URL)).rejects.toThrow('no joininfo');
  await expect(create().removeInjectStreamUrl()).rejects.toThrow('no joininfo or inject task');
  await expect((await join('show', 1)).startLiveStreaming(URL, true)).rejects.toThrow('setLiveTranscoding');
  expect(await asked()).toEqual([]);
});

it('starts, changes, tells of trouble and stops, and keeps the key of the stream to the worker', async () => {
  const spies = [vi.spyOn(logger, 'log'), vi.spyOn(reporter, 'reportApiInvoke')];
  const { client, told } = await streamer(URL);
  await expect(client.startLiveStreaming(URL, true)).rejects.toMatchObject({
    code: 'LIVE_STREAMING_TASK_CONFLICT',
  });
  await answer('UpdateTranscoding');
  await client.setLiveTranscoding({ width: 1280 });
  await report('publish', Status.PUBLISH_STREAM_STATUS_ERROR_RTMP_CONNECT, OTHER);
  await report('publish', Status.PUBLISH_STREAM_STATUS_ERROR_RTMP_CONNECT);
  await report('publish', Status.LIVE_STREAM_RESPONSE_FAILED_LOAD_IMAGE);
  await expect
    .poll(() => told, PATIENCE)
    .toEqual([`LIVE_STREAMING_CDN_ERROR ${URL}`, `LIVE_STREAMING_WARN_FAILED_LOAD_IMAGE ${URL}`]);

  await answer('UnpublishStream', 500);
  const refusal = await client.stopLiveStreaming(URL).catch(String);
  expect(refusal).toContain('LIVE_STREAMING_INTERNAL_SERVER_ERROR');
  await answer('UnpublishStream');
  await client.stopLiveStreaming(URL);
  await expect.poll(sockets, PATIENCE).toBe(1);

  const [start, update, , stop] = await asked();
  const region = { uid: 1, x: 5, width: 360, height: 640 };
  expect(start!.clientRequest).toMatchObject({ url: URL, transcodingConfig: { transcodingUsers: [region] } });
  expect(update!.clientRequest).toMatchObject({ transcodingConfig: { width: 1280 } });
  expect(stop!.taskInfo).toEqual({
    url: URL,
    command: 'UnPublishStream',
    workerType: 1,
    requestByUser: true,
    tid: '3',
  });
  const shown = JSON.stringify([refusal, spies.map(({ mock }) => mock.calls)]);
  expect(shown).toContain('rtmp://cdn.example/live/***');
  expect(shown).not.toMatch(/treasure|gold/);
});

it('pushes its own stream as it is, and keeps an address to one kind of task', async () => {
  const client = await join('show', 1, create({ codec: 'h264' }));
  // There is no media without a browser; only that something is published counts.
  Object.assign(client, { _highStream: { closeP2PConnection: async () => {} } });
  await answer('PublishStream');
  await client.startLiveStreaming(URL);
  await expect(client.startLiveStreaming(URL, true)).rejects.toThrow('LIVE_STREAMING_TASK_CONFLICT');
  await answer('UnpublishStream');
  await client.stopLiveStreaming(URL);
  const [start, stop] = await asked();
  expect(start!.clientRequest).toEqual({ command: 'PublishStream', url: URL });
  expect(stop!.taskInfo).toMatchObject({ url: URL, workerType: 2 });
  await expect.poll(sockets, PATIENCE).toBe(1);
});

it('fails a start of which the worker reports an error before it answers', async () => {
  const { client, told } = await streamer();
  await services().stage({ match: 'worker PublishStream', body: { code: 200 }, delay: 60_000 });
  const start = client.startLiveStreaming(URL, true).catch((error: unknown) => error);
  await expect.poll(commands, PATIENCE).toHaveLength(1);
  await report('publish', Status.PUBLISH_STREAM_STATUS_ERROR_RTMP_HANDSHAKE);
  await services().push('rtc', { room: 'show', user: 'worker', message: { requestId: 1, code: 200 } });
  expect(await start).toMatchObject({ code: 'LIVE_STREAMING_CDN_ERROR' });
  expect(told).toEqual([]);
});

it.each([
  ['says that it is lost', () => report('publish', Status.LIVE_STREAM_RESPONSE_WORKER_LOST)],
  ['is cut off', () => services().drop('rtc', { room: 'show', user: 'worker' })],
])('ends a pending stop and starts the other tasks again when the worker %s', async (_how, lose) => {
  const { client, told } = await streamer(URL, OTHER);
  await services().stage({ match: 'worker UnpublishStream', result: 'none' });
  const stop = client.stopLiveStreaming(URL);
  await expect.poll(commands, PATIENCE).toHaveLength(3);
  await answer('PublishStream');
  await lose();
  await stop;
  await expect.poll(async () => (await commands()).slice(3), PATIENCE).toEqual([`PublishStream ${OTHER}`]);

  // This time the new worker refuses.
  await answer('UpdateTranscoding');
  await client.setLiveTranscoding({});
  await lose();
  await expect.poll(() => told, PATIENCE).toEqual([`NOT_SUPPORTED ${OTHER}`]);
});

it('rejects what is pending when the client leaves', async () => {
  const { client } = await streamer(URL);
  await services().stage({ match: 'worker UnpublishStream', result: 'none' });
  const pending = Promise.allSettled([client.stopLiveStreaming(URL), client.startLiveStreaming(OTHER, true)]);
  await expect.poll(commands, PATIENCE).toHaveLength(2);
  await client.leave();
  expect(await pending).toMatchObject([
    { reason: { code: 'WS_ABORT' } },
    { reason: { code: 'OPERATION_ABORTED' } },
  ]);
  await expect.poll(sockets, PATIENCE).toBe(0);
});

it('follows streams that are brought in, and removes the oldest', async () => {
  const { client, told } = await streamer();
  const third = 'https://cdn.example/third.m3u8';
  await answer('InjectStream', 200, 3);
  for (const url of [URL, OTHER, third]) await client.addInjectStreamUrl(url, { videoGop: 60 });
  for (const [code, url] of [
    [200, OTHER],
    [123, OTHER],
    [470, URL],
  ] as const)
    await report('inject', code, url);
  await expect.poll(() => told, PATIENCE).toHaveLength(2);
  await answer('UninjectStream');
  await client.removeInjectStreamUrl();
  expect(told).toEqual([`0 9 ${OTHER}`, `10 9 ${URL}`, `5 1 ${OTHER}`]);
  expect((await asked())[0]!.clientRequest).toMatchObject({
    injectConfig: { videoGop: 60, audioBitrate: 48 },
  });
});

it('keeps to each stream that is brought in its own settings, also at a new worker', async () => {
  const { client, told } = await streamer();
  const volumes = async () =>
    (await asked())
      .map(({ clientRequest }) => clientRequest!.injectConfig)
      .map((config) => (config as { audioVolume: number }).audioVolume);
  await answer('InjectStream', 200, 6);
  await Promise.all([
    client.addInjectStreamUrl(URL, { audioVolume: 10 }),
    client.addInjectStreamUrl(OTHER, { audioVolume: 90 }),
  ]);
  await report('publish', Status.LIVE_STREAM_RESPONSE_WORKER_QUIT);
  await expect.poll(volumes, PATIENCE).toEqual([10, 90, 10, 90]);
  const streaming = client._injectStreamingClient!;
  streaming.resetAllTask();
  await expect.poll(() => streaming.hasUrl(OTHER), PATIENCE).toBe(true);
  expect(await volumes()).toEqual([10, 90, 10, 90, 10, 90]);
  await expect.poll(sockets, PATIENCE).toBe(2);
  expect(told).toEqual([]);

  await services().stage({ match: 'worker ControlStream', body: { code: 200, serverResponse: { at: 7 } } });
  expect(await streaming.controlInjectStream(URL, 'seek', 50, 7)).toEqual({ at: 7 });
  expect((await asked()).at(-1)!.clientRequest).toMatchObject({ url: URL, control: 'seek', position: 7 });
  await expect(streaming.controlInjectStream('none', 'seek')).rejects.toThrow('can not find inject stream');
});

it('forgets a stream that fails while it is brought in again', async () => {
  const { client, told } = await streamer();
  await answer('InjectStream');
  await client.addInjectStreamUrl(URL);
  await services().stage({ match: 'worker InjectStream', result: 'none' });
  await services().drop('rtc', { room: 'show', user: 'worker' });
  await expect.poll(commands, PATIENCE).toHaveLength(2);
  await report('inject', 470);
  await services().push('rtc', { room: 'show', user: 'worker', message: { requestId: 2, code: 200 } });
  await answer('InjectStream');
  await client.addInjectStreamUrl(URL);
  expect(told).toEqual([`10 9 ${URL}`]);
});

it.each([
  ['rtmp://cdn.example/live/key/', 'rtmp://cdn.example/live/***'],
  ['rtmps://anna:secret@cdn.example:443/key?a=b/c', 'rtmps://cdn.example:443/***'],
  ['srt://cdn.example?streamid=key', 'srt://cdn.example/***'],
  ['key', '***'],
])('shows %s as %s', (url, shown) => expect(shownUrl(url)).toBe(shown));
