/*
 * Drives clients through whole uploads and downloads while `control` makes chunk servers fail,
 * stall or time out and cuts lines. The tests cover resuming, timeouts, the queue with its
 * cancellations, and refused arguments. Files are mostly random bytes, so that the service doesn't
 * know them yet and really has to take their chunks.
 */
import { createHash, randomBytes } from 'node:crypto';
import dns from 'node:dns';
import { beforeAll, expect, test, vi } from 'vitest';
import {
  DownloadMediaError,
  type MediaMessage,
  type RtmClient,
  type TransferHandler,
  UploadMediaError,
} from '../index';
import { withRealService } from '../testing/real-service';
import { failureOf } from '../testing/scripted-service';

const { loggedIn, joined, control } = withRealService();

const MIB = 1024 * 1024;

// Browsers find names below "localhost" by themselves.
beforeAll(() => {
  // Taken before the spy is set, or the replacement would call itself without end. The function
  // returned below is run by vitest as the cleanup.
  const { lookup } = dns;
  const spy = vi.spyOn(dns, 'lookup').mockImplementation((_name, ...rest) => lookup('localhost', ...rest));
  return () => spy.mockRestore();
});

const fileOf = (size: number) => new Blob([randomBytes(size)]);
const digestOf = async (file: Blob) =>
  createHash('sha256')
    .update(new Uint8Array(await file.arrayBuffer()))
    .digest('hex');

/** Keeps the progress, and does something at the first chunk. */
function watched(atFirstChunk: () => unknown = () => {}) {
  const sizes: number[] = [];
  const handler: TransferHandler = {
    onOperationProgress: ({ currentSize }) => {
      // `push` gives the new length. The first report is the 0 at the start of a transfer, so
      // length 2 means that the first chunk is through.
      if (sizes.push(currentSize) === 2) atFirstChunk();
    },
  };
  return { sizes, handler };
}

test('20 MB arrive whole through a cut line and a failing chunk server, each chunk counted once', async () => {
  const amy = await joined('amy2', 'hall');
  const tom = await joined('tom1', 'hall');
  // Gives a function, so that the line is cut at the first chunk and not while the test sets up.
  const cut = (user: string) => () => control('drop', { service: 'rtm', room: 'hall', user, hold: 200 });
  // Far more times than there are chunks, so this server fails through the whole upload and others
  // have to take its share.
  await control('answer', { match: 'chunk upload 127-0-0-2', status: 500, times: 1000 });
  await control('answer', { match: 'chunk download 127-0-0-1', status: 500, times: 1000 });
  // These keep the transfer going until the line is cut.
  for (const match of ['chunk upload 127-0-0-3', 'chunk download 127-0-0-3'])
    await control('answer', { match, result: 'none' });
  const file = fileOf(20 * MIB);
  // From 0 to 20 MiB in steps of 1 MiB, 21 values. A chunk counted again after the cut would break
  // the equality.
  const steps = Array.from({ length: 21 }, (_, chunks) => chunks * MIB);

  const up = watched(cut('amy2'));
  const message = await amy.client.createMediaMessageByUploading(
    file,
    { fileName: 'a.bin', description: 'homework' },
    up.handler,
  );
  expect(up.sizes).toEqual(steps);
  // In order: the version 0, the digest, zone 1, unit 32 and the size 20971520.
  expect(message.mediaId).toBe(`0${await digestOf(file)}1z32z${20 * MIB}`);
  // Listens before the message is sent, so that it can't be missed.
  const arrived = new Promise((resolve) => tom.channel.once('ChannelMessage', resolve));
  await amy.channel.sendMessage(message);
  expect(await arrived).toEqual(message);

  const down = watched(cut('tom1'));
  expect(await digestOf(await tom.client.downloadMedia(message.mediaId, down.handler))).toBe(
    await digestOf(file),
  );
  expect(down.sizes).toEqual(steps);
  // Proves that both lines were really cut; without it an undisturbed transfer would pass as well.
  for (const { states } of [amy, tom]) expect(states).toContain('RECONNECTING INTERRUPTED');

  // The service knows this content now and answers with a zone, so the upload is skipped: one
  // report of the full size, with no 0 before it.
  const again = watched();
  await tom.client.createMediaMessageByUploading(file, {}, again.handler);
  expect(again.sizes).toEqual([20 * MIB]);
});

test('a server that times out is asked again one chunk at a time; a second time is the end', async () => {
  const { client } = await loggedIn('amy2');
  // Three full chunks and one of a single byte, so a short last chunk is covered too.
  const file = fileOf(3 * MIB + 1);
  await control('answer', { match: 'chunk upload 127-0-0-1', status: 504 });
  const { mediaId } = await client.createMediaMessageByUploading(file);
  await control('answer', { match: 'chunk download 127-0-0-1', status: 504, times: 3 });
  expect(await digestOf(await client.downloadMedia(mediaId))).toBe(await digestOf(file));

  // Matches uploads and downloads alike, so both directions run out of answers.
  await control('answer', { match: 'chunk', status: 504, times: 1000 });
  await expect(client.createMediaMessageByUploading(fileOf(9))).rejects.toMatchObject({
    message: 'upload timed out',
  });
  await expect(client.downloadMedia(mediaId)).rejects.toMatchObject({ message: 'download timed out' });
});

test('transfers wait in turn; a cancellation ends its own, a logout all of them', async () => {
  const { client } = await loggedIn('amy2');
  const { mediaId } = await client.createMediaMessageByUploading(fileOf(9));
  const stuck = new AbortController();
  await control('answer', { match: 'chunk upload 127-0-0-2', result: 'none' });
  // Of the two chunks one gets no answer, so the upload is still unfinished when the other one
  // triggers the abort.
  const { handler } = watched(() => stuck.abort());
  await expect(
    client.createMediaMessageByUploading(fileOf(2 * MIB), {}, { ...handler, cancelSignal: stuck.signal }),
  ).rejects.toMatchObject({
    name: 'RtmCanceledError',
    message: 'Uploading canceled',
    code: UploadMediaError.UPLOAD_MEDIA_ERR_INTERRUPTED,
  });
  // The cancelled upload must have freed the slot, or this download would wait for good.
  expect((await client.downloadMedia(mediaId)).size).toBe(9);

  await control('answer', { match: 'chunk download', result: 'none', times: 1000 });
  const queued = new AbortController();
  const download = (cancelSignal?: AbortSignal) => failureOf(client.downloadMedia(mediaId, { cancelSignal }));
  // These nine and `last` make ten, one running and nine waiting, so the next one is refused.
  // `downloadMedia` awaits nothing before it queues, so the tasks stand in the order of the calls.
  const waiting = Array.from({ length: 9 }, () => download());
  const last = download(queued.signal);
  expect(await download()).toMatchObject({ message: 'Download media failed, exceed max pending jobs' });
  // This one is still waiting: it fails at once, without ever having had its turn.
  queued.abort();
  expect(await last).toMatchObject({ message: 'Downloading canceled' });
  // Ends the running download and the eight still waiting behind it.
  await client.logout();
  for (const failure of await Promise.all(waiting))
    expect(failure).toMatchObject({
      message: 'User logged out or kicked off, media task canceled',
      code: DownloadMediaError.DOWNLOAD_MEDIA_ERR_INTERRUPTED,
    });
});

type Operation = (client: RtmClient) => Promise<MediaMessage | Blob>;
const upload =
  (size: number, params?: object): Operation =>
  (client) =>
    client.createMediaMessageByUploading(new Blob([new Uint8Array(size)]), params);
/**
 * Takes `unknown`, so that a number can be passed where the types ask for a string.
 */
const download =
  (mediaId: unknown): Operation =>
  (client) =>
    client.downloadMedia(mediaId as string);
/**
 * The head of a well-formed id: version 0, 64 hex digits and zone 1. A unit and a size are still
 * to be added.
 */
const UNKNOWN = `0${'ab'.repeat(32)}1`;

// The rows stop at different steps. A width of '1' passes `checkUpload`, which looks at the key
// alone, and fails in `fillImageSizes`; a unit of `x` parses to NaN, which is in no range; the
// last id is well formed and fails only when its file is looked up.
test.each<[string, number, Operation]>([
  ['The payload size overflow 32 MB', 4, upload(32 * MIB + 1)],
  ['file not found or is empty', 2, upload(0)],
  ['Invalid message params type', 2, upload(1, { fileName: 5 })],
  [
    'Invalid message params, unexpected field in RtmFileMessage',
    2,
    upload(1, { messageType: 'FILE', width: 1 }),
  ],
  ['Invalid message params', 2, upload(1, { width: '1' })],
  ['invalid mediaId format', 2, download(7)],
  ['parse mediaId failure', 2, download('0abcz1z1')],
  ['Invalid mediaId content', 2, download(`${UNKNOWN}zxz1`)],
  ['download file not found', 4, download(`${UNKNOWN}z32z1000`)],
])('refused: %s', async (message, code, operation) => {
  await expect(operation((await loggedIn('amy2')).client)).rejects.toMatchObject({ message, code });
});
