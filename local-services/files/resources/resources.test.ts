/*
 * Drives the cloud disk through real services, from the permission to the last file deleted. Each
 * test gets a data folder and services of its own, and `restart` starts new services on the same
 * folder. `teacher` is entered anew by `begin`, so it belongs to the services now running. Many
 * tests end by looking for files left in the folder, because an empty list alone doesn't show that
 * the disk space is free.
 */
import { existsSync, symlinkSync } from 'node:fs';
import { request } from 'node:http';
import path from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { digest } from '../../../src/wire/digest';
import type { CallbackReply, CoursewareRecord } from '../../../src/wire/resources';
import { ReplyCode, Role, type CheckIn } from '../../../src/wire/rest';
import { start, type Running } from '../../main';
import { readSettings } from '../../settings';
import { Person } from '../../testing/person';
import { FREE_PORTS, temporaryFolder } from '../../testing/services';
import { CloudDisk, filesIn, putBytes } from '../testing/cloud-disk';
import { sampleDeck } from '../testing/deck';
import { smallMp3, smallMp4, smallPng } from '../testing/media';

/**
 * The characters have a meaning in addresses, and `%4` is an incomplete escape: a name decoded
 * once too often would fail.
 */
const ROOM = 'a/b?c#%4';
const PATIENCE = { timeout: 15_000 };

let data: ReturnType<typeof temporaryFolder>;
let services: Running;
let teacher: CloudDisk;

async function enter(name: string, role: Role, room = ROOM): Promise<CloudDisk> {
  const person = new Person(services, name, room, role);
  await person.join();
  return new CloudDisk(person);
}

async function begin(): Promise<void> {
  // The limit of 1 MB lets a small buffer serve as the file that is too large.
  services = await start(readSettings({ ...FREE_PORTS, DATA_DIR: data.folder, MAX_UPLOAD_MB: '1' }));
  teacher = await enter('tom', Role.teacher);
}

async function restart(): Promise<void> {
  await services.close();
  await begin();
}

beforeEach(() => {
  data = temporaryFolder();
  return begin();
});
afterEach(async () => {
  // One test moves the clock; the real one has to be back before the next test begins.
  vi.useRealTimers();
  await services.close();
  data.remove();
});

const record = (disk: CloudDisk, id: string, fields: Partial<CallbackReply & CoursewareRecord>) =>
  disk.call<CoursewareRecord>('PUT', `resources/${id}`, fields);

/**
 * Waits for the conversion but doesn't record the deck, so it isn't listed yet. Tests that need it
 * in the list pass the reply on to `record`.
 */
async function uploadDeck(disk = teacher): Promise<CallbackReply> {
  const { data } = await disk.upload('deck.pptx', sampleDeck());
  await services.conversions.finished(data.taskUuid!);
  return data;
}

it('keeps files and converted decks over a restart, and frees all of it when they are deleted', async () => {
  const film = smallMp4();
  await teacher.upload('film.mp4', film);
  const deck = await uploadDeck();
  // The deck is converted by now, yet it stays out of the list until it is recorded.
  expect(await teacher.list()).toMatchObject([{ resourceUuid: 'film.mp4' }]);
  await record(teacher, 'deck.pptx', deck);

  await restart();
  const records = await (await enter('amy', Role.student)).list();
  expect(records).toMatchObject([
    { resourceName: 'film', ext: 'mp4', size: film.length, convert: false },
    { taskUuid: deck.taskUuid, convert: true, taskProgress: { totalPageSize: 3, convertedPercentage: 100 } },
  ]);
  expect(records[1]!.scenes!.map(({ name }) => name)).toEqual(['1', '2', '3']);
  // A range includes its last byte and `subarray` leaves its end out, so both mean the 100 bytes
  // from 100 to 199.
  const piece = await fetch(records[0]!.url, { headers: { range: 'bytes=100-199' } });
  expect(Buffer.from(await piece.arrayBuffer())).toEqual(film.subarray(100, 200));
  expect(Object.fromEntries(piece.headers)).toMatchObject({
    'content-type': 'video/mp4',
    'content-security-policy': 'sandbox',
  });

  // The last id is unknown to the disk and must not keep the other two from being deleted.
  await teacher.remove('film.mp4', 'deck.pptx', 'brought by the host page');
  expect(await teacher.list()).toEqual([]);
  expect(filesIn(data.folder)).toEqual([]);
});

it('leaves the first address of a file valid when it is uploaded again', async () => {
  const first = (await teacher.upload('cat.png', smallPng())).data;
  const second = (await teacher.upload('cat.png', smallPng())).data;
  expect(await teacher.list()).toMatchObject([{ url: second.url }]);
  expect((await fetch(first.url)).status).toBe(200);
  await teacher.remove('cat.png');
  // One removal has to free both files, also the first, which the list no longer showed.
  expect(filesIn(data.folder)).toEqual([]);
});

const FULL_DISK = '/dev/full';

// Linux has this device, on which every write fails for lack of space. Elsewhere the test is
// skipped.
it.runIf(existsSync(FULL_DISK))('says that the disk is full, and makes room all the same', async () => {
  await teacher.upload('cat.png', smallPng());
  // The link stands where the room's next list is written, so that write fails while the rest of
  // the disk works.
  symlinkSync(FULL_DISK, path.join(data.folder, 'resources', `${digest(ROOM)}.json.new`));
  expect(await teacher.upload('dog.png', smallPng())).toMatchObject({
    code: ReplyCode.diskFull,
    msg: "The server's disk is full.",
  });
  // The room's last upload goes, and the catalogue then deletes the list's file instead of writing
  // a shorter one, which needs no space.
  expect(await teacher.remove('cat.png')).toMatchObject({ code: ReplyCode.ok });
  expect(filesIn(data.folder)).toEqual([]);
});

const PAGE = Buffer.from('<html><script>alert(1)</script></html>');

/** The start, a thumbnail with an end mark of its own, the picture's data, the end. */
const JPEG = Buffer.from('ffd8 ffe10006ffd8ffd9 ffda00021234ff0056 ffd9'.replaceAll(' ', ''), 'hex');

it("takes a photo with a camera's notes behind its end", async () => {
  // The check looks for an end mark anywhere in the picture's data, so bytes behind it do no harm.
  const photo = Buffer.concat([JPEG, Buffer.from('notes')]);
  expect(await teacher.upload('photo.jpg', photo)).toMatchObject({ code: ReplyCode.ok });
});

// `cut.jpg` loses just its end mark. The thumbnail's mark, in bytes 8 and 9, must not count in its
// place: the check steps from byte 2 over a segment of 2 + 6 bytes to the picture's data at byte
// 10. `sound.MP4` shows that the ending is compared in lower case.
it.each<[string, Uint8Array, RegExp]>([
  ['empty.mp3', new Uint8Array(), /is empty/],
  ['large.mp3', Buffer.concat([smallMp3(), Buffer.alloc(2 ** 20)]), /too large: the limit is 1 MB/],
  ['page.png', PAGE, /not a \.png file/],
  ['page.pdf', PAGE, /not a \.pdf file/],
  ['page.mp3', PAGE, /not a \.mp3 file/],
  ['sound.MP4', smallMp3(), /not a \.mp4 file/],
  ['picture.pptx', smallPng(), /not a \.pptx file/],
  ['cut.png', smallPng().subarray(0, 60), /damaged/],
  ['cut.jpg', JPEG.subarray(0, -2), /damaged/],
  ['cut.mp4', smallMp4().subarray(0, -2000), /damaged/],
])('refuses %s with a reason and keeps nothing of it', async (name, bytes, reason) => {
  expect(await teacher.upload(name, bytes)).toMatchObject({
    code: ReplyCode.malformed,
    msg: expect.stringMatching(reason),
  });
  expect(filesIn(data.folder)).toEqual([]);
});

it('never serves a file as what the sender calls it', async () => {
  const { data: sts } = await teacher.ask('page.html', PAGE.length);
  // Sent by hand, to claim a type that a browser would run. The ending `html` has no entry among
  // the known types, so the file goes out as plain bytes.
  await fetch(sts.preSignedUrl!, { method: 'PUT', body: PAGE, headers: { 'content-type': 'text/html' } });
  const { headers } = await fetch((await teacher.callBack(sts)).data.url);
  expect(headers.get('content-type')).toBe('application/octet-stream');
});

it("keeps students from changing the disk, and other rooms' teachers from reaching it", async () => {
  const deck = await uploadDeck();
  await record(teacher, 'deck.pptx', deck);
  const student = await enter('amy', Role.student);
  const neighbour = await enter('eve', Role.teacher, 'other');
  // The person belongs to the room `other`, but the calls go to the teacher's room.
  const intruder = new CloudDisk(neighbour.person, ROOM);

  const replies = await Promise.all([
    ...[student, intruder].flatMap((disk) => [
      disk.ask('cat.png', 10),
      disk.remove('deck.pptx'),
      record(disk, 'deck.pptx', deck),
      disk.call('GET', 'users/tom1/resources'),
    ]),
    intruder.call('GET', 'resources'),
    record(neighbour, 'deck.pptx', deck),
  ]);
  // Four calls by each of the two disks and two more make ten replies, all refused alike.
  expect(replies.map(({ code }) => code)).toEqual(replies.map(() => ReplyCode.notAllowed));

  // The same id in another room is another upload, so this must leave the teacher's deck alone.
  await neighbour.remove('deck.pptx');
  expect(await neighbour.list()).toEqual([]);
  expect((await teacher.call('GET', 'users/tom1/resources')).data).toHaveLength(1);
  expect((await student.call('GET', 'users/amy2/resources')).data).toEqual([]);

  // The converter's route knows nobody by the usual headers; it wants the board's token, which
  // comes with the check-in.
  const taskFor = async ({ person }: CloudDisk) => {
    const token = ((await person.checkIn()).data as unknown as CheckIn).board.boardToken;
    const ask = { method: 'POST', headers: { token }, body: JSON.stringify({ url: deck.url }) };
    return (await fetch(`${services.address}/v5/conversions`, ask)).json();
  };
  expect(await taskFor(student)).toMatchObject({ data: { taskUuid: deck.taskUuid } });
  // The neighbour's token is valid but belongs to another board, so the address counts as not
  // found.
  expect(await taskFor(neighbour)).toMatchObject({ code: ReplyCode.notFound });
});

it('records only the address, the task and the pages that it knows itself', async () => {
  const neighbour = await enter('eve', Role.teacher, 'other');
  const [deck, foreign] = await Promise.all([uploadDeck(), uploadDeck(neighbour)]);
  // The empty task id is a case of its own: it must not pass as if none had been sent.
  for (const lie of [{ url: 'https://outside.example/a' }, { taskUuid: foreign.taskUuid }, { taskUuid: '' }])
    expect((await record(teacher, 'deck.pptx', { ...deck, ...lie })).code).toBe(ReplyCode.notAllowed);
  expect(await teacher.list()).toEqual([]);

  const convertedFileList = [{ ppt: { src: 'https://outside.example/a', width: 1, height: 1 } }];
  const taskProgress = {
    totalPageSize: 1,
    convertedPageSize: 1,
    convertedPercentage: 100,
    convertedFileList,
  };
  // Address and task are right here, so the call succeeds, but the forged pages and the foreign
  // task token have to give way to the server's own: three pages, not one.
  const { data } = await record(teacher, 'deck.pptx', {
    ...deck,
    taskProgress,
    taskToken: foreign.taskToken,
  });
  expect(data).toMatchObject({ taskToken: deck.taskToken, taskProgress: { totalPageSize: 3 } });
  expect(JSON.stringify(data)).not.toContain('outside');
});

it('lets a permission store one file of the announced size, for its own room', async () => {
  const png = smallPng();
  const { data: sts } = await teacher.ask('cat.png', png.length);
  const { data: other } = await teacher.ask('dog.png', png.length);
  const [address] = sts.preSignedUrl!.split('?');
  const [, foreignToken] = other.preSignedUrl!.split('?');
  // A stream has no length to announce, so the excess can show only while the bytes arrive.
  const unannounced = { method: 'PUT', body: new Blob([Buffer.alloc(500_000)]).stream(), duplex: 'half' };

  expect((await putBytes({ ...sts, preSignedUrl: address }, png)).status).toBe(403);
  // A real token, but for the other file: it opens no address except its own.
  expect((await putBytes({ ...sts, preSignedUrl: `${address}?${foreignToken}` }, png)).status).toBe(403);
  expect((await putBytes(sts, Buffer.concat([png, png]))).status).toBe(413);
  expect((await fetch(sts.preSignedUrl!, unannounced)).status).toBe(413);
  // None of the four attempts has left a file, nor used up the permission, as the next one
  // succeeds.
  expect((await teacher.callBack(sts)).msg).toBe('The file has not arrived');

  expect((await putBytes(sts, png)).status).toBe(200);
  // The right person and a valid token, but reported to another room.
  expect((await new CloudDisk(teacher.person, 'other').callBack(sts)).code).toBe(ReplyCode.badToken);
  // Two callbacks at once must agree on one answer instead of handling the file twice.
  const twice = await Promise.all([teacher.callBack(sts), teacher.callBack(sts)]);
  expect(twice.map(({ data }) => data)).toEqual([expect.objectContaining({ url: address }), twice[0].data]);
  // Once the file is reported, its token can't put other content in the place of what was checked.
  expect((await putBytes(sts, PAGE)).status).toBe(403);

  // One byte short: the storage takes it, and the comparison with the announced size finds it at
  // the callback.
  await putBytes(other, png.subarray(0, -1));
  expect((await teacher.callBack(other)).msg).toMatch(/Only a part/);
});

it('lists nothing half-made, and deletes it in the end', async () => {
  const { data: cut } = await teacher.ask('cut.mp3', 500_000);
  // Announces 500,000 bytes and breaks off after 100,000, so that a partial file exists for a
  // while and then has to go.
  const line = request(cut.preSignedUrl!, { method: 'PUT', headers: { 'content-length': 500_000 } });
  line.on('error', () => {}).write(Buffer.alloc(100_000));
  await expect.poll(() => filesIn(data.folder, ['storage']), PATIENCE).toHaveLength(1);
  line.destroy();
  await expect.poll(() => filesIn(data.folder, ['storage']), PATIENCE).toEqual([]);

  // The first 900 bytes still begin like a document, and documents have no check of their end. So
  // the upload passes and the conversion is what finds the damage.
  const broken = (await teacher.upload('broken.pptx', sampleDeck().subarray(0, 900))).data;
  const { reason } = await services.conversions.finished(broken.taskUuid!);
  expect(await record(teacher, 'broken.pptx', broken)).toMatchObject({
    code: ReplyCode.malformed,
    msg: reason,
  });

  // Three uploads in three states: stored but never reported, converted but never recorded, and
  // listed. The list may show the last one alone.
  await putBytes((await teacher.ask('untold.png', smallPng().length)).data, smallPng());
  await uploadDeck();
  await teacher.upload('kept.png', smallPng());
  expect(await teacher.list()).toMatchObject([{ resourceName: 'kept' }]);

  // Without fake timers this moves the date alone, so the polls below still run. The restart
  // brings a round of tidying at once instead of after ten minutes.
  vi.setSystemTime(Date.now() + 61 * 60_000);
  await restart();
  await expect.poll(() => filesIn(data.folder, ['convert']), PATIENCE).toEqual([]);
  // Age alone deletes nothing: what is listed stays until somebody removes it.
  expect(await teacher.list()).toMatchObject([{ resourceName: 'kept' }]);
  await teacher.remove('kept.png');
  await expect.poll(() => filesIn(data.folder), PATIENCE).toEqual([]);
});
