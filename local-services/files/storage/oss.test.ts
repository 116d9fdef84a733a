/*
 * Runs the OSS interface against started services, with the client that the app itself uses. The
 * tests share one service and one cloud disk, and each asks for fresh permissions, so that an
 * allowance spent in one doesn't affect another. They look at the answers as well as at the
 * incoming folder, where files left behind would show.
 */
import { randomBytes } from 'node:crypto';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { createOssClient } from '../../../src/base/oss-client';
import type { OssCredentials, StsTokenResult } from '../../../src/wire/resources';
import { Role } from '../../../src/wire/rest';
import type { Running } from '../../main';
import { Person } from '../../testing/person';
import { startServices } from '../../testing/services';
import { CloudDisk, filesIn } from '../testing/cloud-disk';

const BYTES = randomBytes(250_000);

let services: Running;
let disk: CloudDisk;

beforeAll(async () => {
  services = await startServices({ STORAGE_VENDOR: '2' });
  globalThis.LOCAL_SERVICES = { port: services.host.settings.port };
  disk = new CloudDisk(new Person(services, 'tom', 'a/b%c4', Role.teacher));
  await disk.person.join();
});
afterAll(() => services.close());

const permission = async () =>
  (await disk.ask('data.bin', BYTES.length)).data as StsTokenResult & OssCredentials;

/**
 * The address can be replaced, so that a test can name one that the permission doesn't hold.
 */
const callbackOf = (sts: StsTokenResult, url = disk.callbackUrl(sts)) => ({
  callback: { url, body: sts.callbackBody, contentType: sts.callbackContentType },
});

const parts = () => filesIn(services.host.settings.dataDir, ['storage/incoming']);

it.each(['put', 'multipartUpload'] as const)(
  'takes a file by %s and passes on what the callback says',
  async (way) => {
    const sts = await permission();
    const client = await createOssClient(sts);
    // With this part size, the 250,000 bytes go in three parts: 102,400, 102,400 and 45,200. `put`
    // sends them whole.
    const { data } = await client[way](sts.ossKey, BYTES, { ...callbackOf(sts), partSize: 102_400 });
    const url = `${services.address}/${sts.ossKey}`;
    // This is the callback's answer, passed through the storage to the client.
    expect(data).toMatchObject({ code: 0, data: { url, size: BYTES.length } });
    expect(BYTES.equals(Buffer.from(await (await fetch(url)).arrayBuffer()))).toBe(true);
    expect(parts()).toEqual([]);
  },
);

it('refuses a wrong secret, a foreign token or key, too many bytes, and a callback to elsewhere', async () => {
  const [sts, other] = [await permission(), await permission()];
  // Changes one credential at a time and keeps the others valid, so each refusal has a single
  // cause. A failure comes back as its code.
  const put = async (change: Partial<OssCredentials>, bytes = BYTES, options = {}) => {
    const client = await createOssClient({ ...sts, ...change });
    return client
      .put(change.ossKey ?? sts.ossKey, bytes, options)
      .catch(({ code }: { code: string }) => code);
  };
  expect(await put({ accessKeySecret: other.accessKeySecret })).toBe('SignatureDoesNotMatch');
  expect(await put({ securityToken: other.securityToken })).toBe('AccessDenied');
  expect(await put({ ossKey: other.ossKey })).toBe('AccessDenied');
  expect(await put({}, Buffer.concat([BYTES, BYTES]))).toBe('EntityTooLarge');
  expect(await put({}, BYTES, callbackOf(sts, `${services.address}/test/reset`))).toBe('InvalidArgument');
  // After all these refusals, nothing may be stored under the key.
  expect((await fetch(`${services.address}/${sts.ossKey}`)).status).toBe(404);
});

it('holds parts to the announced size, and deletes them when the upload is aborted', async () => {
  const sts = await permission();
  const client = await createOssClient(sts);
  const { uploadId } = await client.initMultipartUpload(sts.ossKey);
  const send = (number: number) => client.uploadPart(sts.ossKey, uploadId, number, BYTES, 0, 200_000);
  await send(1);
  // The second try replaces the first and gives its 200,000 bytes back. If both counted, 400,000
  // would exceed the 250,000 announced.
  const first = { number: 1, etag: (await send(1)).etag };
  await expect(send(2)).rejects.toMatchObject({ code: 'EntityTooLarge' });
  await expect(
    client.completeMultipartUpload(sts.ossKey, uploadId, [first, { ...first, number: 2 }]),
  ).rejects.toMatchObject({ code: 'InvalidArgument' });
  // The refused part 2 left no file, and the failed completion kept part 1, so the upload could
  // still go on.
  expect(parts()).toHaveLength(1);

  await client.abortMultipartUpload(sts.ossKey, uploadId);
  expect(parts()).toEqual([]);
  await expect(send(1)).rejects.toMatchObject({ code: 'NoSuchUpload' });
});
