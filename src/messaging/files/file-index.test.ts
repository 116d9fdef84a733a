/*
 * Tests the media index questions over a scripted service with two sockets. They cover how two
 * download answers are joined or the later one left out, how a refusal becomes an error, and that
 * the time limit holds when the sockets are lost.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type RtmClient, RtmSdk } from '../index';
import { FileIndex } from './file-index';
import { bothSlots, failureOf, ScriptedService, stopClock, until } from '../testing/scripted-service';

let service: ScriptedService;
let client: RtmClient;
let index: FileIndex;

beforeEach(async () => {
  service = await ScriptedService.start();
  client = RtmSdk.createInstance('app', { logFilter: RtmSdk.LOG_FILTER_OFF });
  stopClock();
  await client.login({ uid: 'amy2' });
  // A question goes to the sockets that are logged in when it is asked, so both must be there
  // first.
  await bothSlots(client);
  index = new FileIndex(client.session!.line);
});
afterEach(() => {
  client.logoutSync();
  vi.useRealTimers();
  service.close();
});

const hash = new Uint8Array(32).fill(7);

// The later answer decides the chunk count and unit, and its servers come first: [8, 9] joined
// with [1, 2, 3] gives [[8, 1], [9, 2]], and the third chunk drops out.
test.each([
  [
    'in time, names further servers',
    true,
    {
      serverList: [
        [8, 1],
        [9, 2],
      ],
      backupList: [
        [0, 5],
        [0, 6],
      ],
      unit: 4,
    },
  ],
  ['too late, is left out', false, { serverList: [[1], [2], [3]], backupList: [[5], [6], [7]], unit: 1 }],
])('a second answer %s', async (_what, inTime, expected) => {
  const asked = index.requestFileDownloadIndexGet({ size: 9, zone: 1, unit: 1, hash });
  await until(() => [0, 1].every((env) => service.slot(env).received('FileDownloadIndexGet').length === 1));
  const { seq } = service.slot(0).received('FileDownloadIndexGet')[0]!;
  // Carries another seq, so it must be ignored. If it were taken, unit 9 and server 4 would show
  // up in the result.
  service.slot(0).send('FileDownloadIndexRet', { seq: seq + 1n, servers: [4], backups: [4], unit: 9 });
  service.slot(0).send('FileDownloadIndexRet', { seq, servers: [1, 2, 3], backups: [5, 6, 7], unit: 1 });
  // Its own answer to a later packet tells that the client has read so far.
  service.slot(0).send('Message', { sequence: 1n, payload: new Uint8Array() });
  await until(() => service.slot(0).received('Ack').length === 1);
  // The first answer waits 500 ms for the other socket's, and 400 and 600 lie on either side of
  // that.
  vi.advanceTimersByTime(inTime ? 400 : 600);
  // The same seq serves on both sockets, as the question is sent once for all of them.
  service.slot(1).send('FileDownloadIndexRet', { seq, servers: [8, 9], backups: [0, 0], unit: 4 });
  expect(await asked).toEqual(expected);
});

test('a refused registration fails with the reason', async () => {
  service.on('FileUploadIndexSet', ({ body }, socket) =>
    socket.send('FileUploadIndexErr', { seq: (body as { seq: bigint }).seq, code: 5 }),
  );
  await expect(index.requestFileUploadIndexSet({ servers: [1], hash, unit: 1 })).rejects.toMatchObject({
    message: 'FileUploadIndexSet failure, code 5',
  });
});

test('a question whose sockets are both replaced still has its time limit', async () => {
  // Asked before the cut, since without a logged-in socket the question would fail at once with
  // another error.
  const asked = failureOf(index.requestFileDownloadIndexGet({ size: 9, zone: 1, unit: 1, hash }));
  for (const socket of service.open) socket.cut();
  await until(() => client.connectionState === 'RECONNECTING');
  // The cut sockets end their answers without a value, so the 10 s limit is what must reject the
  // promise.
  vi.advanceTimersByTime(10_000);
  expect(await asked).toMatchObject({ message: 'The media index timed out' });
});
