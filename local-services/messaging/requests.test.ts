/*
 * Tries attribute requests, the chunk server and the room for files on one running service, whose
 * chunk store is limited to 1 MB. Attributes go over the message socket. A file takes three steps
 * in a fixed order: it is announced on the socket, its chunk is posted over HTTP, and a last
 * request on the socket finishes it. Only then can it be downloaded.
 */
import { createHash, randomBytes } from 'node:crypto';
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Role } from '../../src/wire/rest';
import { AttributeOp, type AttributeReq, ChunkPath, encodePacket, RequestCode } from '../../src/wire/rtm';
import type { Running } from '../main';
import { Person } from '../testing/person';
import { startServices } from '../testing/services';

// What the service does with requests that the real client would never send.

let services: Running;
beforeAll(async () => void (services = await startServices({ CHUNK_STORE_MB: '1' })));
afterAll(() => services.close());

async function connected(name: string): Promise<Person> {
  const person = new Person(services, name);
  await person.connect();
  return person;
}

/**
 * Rises over all tests, so each request counts as a new one unless a test gives its own `seq`,
 * which the spread puts in place of this.
 */
let lastSeq = 0n;
const attributes = (person: Person, request: Partial<AttributeReq>) =>
  person.ask('AttributeReq', { seq: ++lastSeq, ...request }, 'AttributeRet');
const one = (key: string, value = '') => [{ key, value, ms: 0n, origin: 'server' }];

test('an outsider learns nothing of a class, and leaves nothing in its channel', async () => {
  const spy = await connected('spy');
  const channel = { channel: true, id: 'secret' };
  // Allowed, since there is no class of that name yet. Tom then finds no keys: the class doesn't
  // take over what was planted.
  expect((await attributes(spy, { ...channel, attributes: one('planted') })).code).toBe(RequestCode.ok);
  const tom = await new Person(services, 'tom', 'secret', Role.teacher).join();
  expect(await attributes(tom, { ...channel, op: AttributeOp.KEYS })).toMatchObject({ code: 0, keys: [] });
  // Goes through every operation, the reading ones included.
  for (const op of Object.values(AttributeOp))
    expect((await attributes(spy, { ...channel, op })).code).toBe(RequestCode.notAMember);
  // Asking for counts gives no error, only an empty list.
  expect((await spy.ask('GroupCountGet', { groups: ['secret'] }, 'GroupCountRet')).groupInfos).toEqual([]);
  expect((await spy.ask('GroupMembersGet', { group: 'secret' }, 'GroupMembersRet')).code).toBe(
    RequestCode.notAMember,
  );
});

test("a change is the sender's own, within the limits, and its late double undoes nothing", async () => {
  const amy = await connected('amy');
  // Names Tom as the target, yet the value is stored under Amy, as the read of `amy2` below shows.
  await attributes(amy, { seq: 900n, id: 'tom1', attributes: one('a', 'first') });
  await attributes(amy, { attributes: one('a', 'second') });
  // The same `seq` as the first request, arriving after a newer change. If it were carried out
  // again, the value would be back at `first`.
  await attributes(amy, { seq: 900n, attributes: one('a', 'first') });
  expect((await attributes(amy, { attributes: one('a', 'x'.repeat(8193)) })).code).toBe(
    RequestCode.overLimit,
  );
  expect((await attributes(amy, { attributes: one('k'.repeat(513)) })).code).toBe(RequestCode.malformed);
  const { attributeInfos } = await attributes(amy, { op: AttributeOp.GET, id: 'amy2', keys: ['a'] });
  expect(attributeInfos).toMatchObject([{ value: 'second', origin: 'amy2' }]);
  // One request with 513 names is more than may be followed and is refused as a whole.
  const accounts = Array.from({ length: 513 }, (_, i) => `u${i}`);
  expect((await amy.ask('UserSubscribe', { accounts }, 'UserSubscribeRet')).code).toBe(RequestCode.overLimit);
});

const digest = (kind: string, bytes: Uint8Array) => createHash(kind).update(bytes).digest();
/**
 * Cuts off the padding at the end.
 */
const base64 = (bytes: Buffer) => bytes.toString('base64').replace(/=+$/, '');

/** The status for the one chunk of a small file. */
async function post(
  person: Person,
  url: string,
  hash: Buffer,
  payload = Buffer.alloc(0),
  change = {},
): Promise<number> {
  const instance = String(person.instance);
  const ticket = services.host.tokens.sign('ticket', { user: person.uuid, instance });
  // Taken from the bytes really sent, while `hash` is the digest that the caller claims for the
  // whole file. Wrong bytes can therefore arrive with a correct `sha1`.
  const sha1 = base64(digest('sha1', payload));
  const body = new FormData();
  body.set(
    'parameter',
    JSON.stringify({ index: 0, hash: base64(hash), sha1, unit: 32, ticket, instance, ...change }),
  );
  body.set('payload', new Blob([payload]));
  return (await fetch(`http://localhost:${services.host.settings.chunkPort}${url}`, { method: 'POST', body }))
    .status;
}

test('the chunk server takes only true chunks of an announced file, from somebody who is logged in', async () => {
  const kim = await connected('kim');
  const file = randomBytes(100);
  const hash = digest('sha256', file);
  const upload = (payload = file, change = {}) => post(kim, ChunkPath.upload, hash, payload, change);
  // Nothing has been announced yet, so even a true chunk is refused.
  expect(await upload()).toBe(409);
  // One byte more than 32 MB is refused at the announcement.
  await kim.ask('FileUploadIndexGet', { hash, size: 32 * 1024 * 1024 + 1 }, 'FileUploadIndexErr');
  await kim.ask('FileUploadIndexGet', { hash, size: 100 }, 'FileUploadIndexRet');
  const changes: [object, number][] = [
    [{ ticket: 'x.y' }, 401],
    [{ instance: '5' }, 401],
    [{ sha1: 'x' }, 400],
    [{ index: 1 }, 409],
    [{ index: -1 }, 409],
  ];
  for (const [change, status] of changes)
    expect([change, await upload(file, change)]).toEqual([change, status]);
  // One byte longer than the 100 that were announced.
  expect(await upload(randomBytes(101))).toBe(409);

  // Other bytes under this digest would reach everybody who sends the true file later.
  expect(await upload(randomBytes(100))).toBe(201);
  await kim.ask('FileUploadIndexSet', { hash, unit: 32 }, 'FileUploadIndexErr');
  expect(await post(kim, ChunkPath.download, hash)).toBe(404);
  kim.socket!.send(encodePacket('UserQuit', {}));
  // The ticket is newly signed and names the right instance, but its user is offline now. Polled
  // because `UserQuit` has no reply.
  await expect.poll(() => post(kim, ChunkPath.download, hash)).toBe(401);
});

test('the longest unused file gives way when the room is full', async () => {
  const ben = await connected('ben');
  const store = async () => {
    // Two files make 900,000 bytes and fit into 1 MB; a third would make 1,350,000.
    const file = randomBytes(450_000);
    const hash = digest('sha256', file);
    await ben.ask('FileUploadIndexGet', { hash, size: file.length }, 'FileUploadIndexRet');
    await post(ben, ChunkPath.upload, hash, file);
    await ben.ask('FileUploadIndexSet', { hash, unit: 32 }, 'FileUploadIndexFin');
    return hash;
  };
  const [first, second] = [await store(), await store()];
  // The download counts as a use, so the second file is now the one unused for longest, though it
  // was stored later.
  expect(await post(ben, ChunkPath.download, first)).toBe(200);
  const third = await store();
  expect(await post(ben, ChunkPath.download, second)).toBe(404);
  // The files must be gone from the disk too, not just from the index. They are named by their
  // digest in hex.
  expect(readdirSync(path.join(services.host.settings.dataDir, 'chunks')).sort()).toEqual(
    [first, third].map((hash) => hash.toString('hex')).sort(),
  );
});
